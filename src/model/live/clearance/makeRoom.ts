/**
 * What is in the way makes room. Nothing arranges a map as a whole: people lay it out as they like. But what the
 * program places or enlarges must not cover its neighbours, so these go aside, each branch as one piece.
 */
import { Point } from '../../../foundation/point.ts';
import { RectF } from '../../../foundation/rect.ts';
import { type IBalloonable, isAlive, isBoundary, isRelationship, isTopic } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { branchesWithCallouts, hangsOn, isMapItem, rightBelow, rootsOf } from '../walks.ts';
import { boxOf } from './boxOf.ts';
import { Branches, type Gone, MARGIN, NOW } from './branches.ts';
import { middleOfColumn } from './column.ts';
import { Crowd } from './crowd.ts';
import { edgeOf } from './edgeOf.ts';
import { growsLeft, isLeftOf } from './growsLeft.ts';
import { heightOf, keepSteps, NOISE } from './keepSteps.ts';
import { Past } from './past.ts';
import { Change, Space } from './space.ts';

/** How near callouts stand to the subtopics beside them. */
const BESIDE_CALLOUT = 8;

/** Trees keep their column. Callouts of lines and boundaries also go aside, so that they stay near. */
const ROUND_TREES = ['down', 'up'] as const;
const ROUND_LINES = [...ROUND_TREES, 'left', 'right'] as const;

/** A tree that somebody works on keeps its place, unless it is so many times smaller than the other one. */
const HELD = 4;

/** So many trees that lie on others look for the nearest free place. Of a heap of thousands the rest goes below all. */
const MOST_SEEKERS = 100;

/**
 * The topics that are new, have grown or come to light. Those that were there before have their former boxes, which are
 * as large as they are now when they have only been hidden.
 */
export type Changed = ReadonlyMap<PTopic, RectF | undefined>;

/** Subtopics whose side was level with their topic before others have changed it, too. */
export type Level = ReadonlySet<PTopic>;

export interface Besides {
  /** What has been deleted or hangs elsewhere now, by the topic on which it hung. */
  readonly left: ReadonlyMap<PTopic, Gone>;
  /** They hang elsewhere than before, with all that hangs on them. */
  readonly arrived: ReadonlySet<PTopic>;
  readonly level: Level;
  /** Whether topics had a boundary before, as far as one has come or gone. */
  readonly bounded: ReadonlyMap<PTopic, boolean>;
}

/**
 * The ways that branches have to go for nothing to be covered by what has changed. Each goes along with the one on which it
 * hangs, and then this much further.
 */
export function makeRoom(
  map: PMapDocument,
  changed: Changed,
  { left = new Map(), level = new Set(), arrived = new Set(), bounded = new Map() }: Partial<Besides> = {},
): Map<PTopic, Point> {
  const starts = [...changed.keys(), ...left.keys(), ...bounded.keys()].filter(isAlive);
  if (starts.length === 0) return new Map();
  return new Arrangement(map, changed, new Past(changed, { left, level, arrived, bounded }), starts).moves();
}

class Arrangement {
  private readonly roots: readonly PTopic[];
  /** The topics that have changed, with all that they hang on. */
  private readonly concerned = new Set<PTopic>();
  private readonly before: Branches;
  private readonly now: Branches;

  constructor(
    map: PMapDocument,
    private readonly changed: Changed,
    private readonly past: Past,
    starts: readonly PTopic[],
  ) {
    const onLines = [...map.relationships, ...map.boundaries].flatMap(({ callouts }) => callouts);
    this.roots = [...rootsOf(map), ...onLines];
    this.before = new Branches(this.past, this.concerned);
    const { changeOf } = this.past;
    this.now = new Branches({ ...NOW, boxOf: this.boxNow, changeOf }, this.concerned);
    for (const topic of starts) {
      for (let each: PTopic | null = topic; each && !this.concerned.has(each); each = each.pTarent)
        this.concerned.add(each);
    }
  }

  moves(): Map<PTopic, Point> {
    const concerned = branchesWithCallouts(this.roots, (topic) => this.concerned.has(topic));
    // Branches first make room inside, and then for each other.
    for (const topic of concerned.toReversed()) this.arrange(topic);
    for (const root of this.roots) if (root.parent) this.now.of(root).moveBy(this.wayOfLine(root.parent));
    this.partTrees();

    // What has not changed moves as one piece.
    const moves = new Map<PTopic, Point>();
    for (const topic of [...this.roots, ...concerned.flatMap(rightBelow)]) {
      if (!this.now.known(topic)) continue;
      const { pTarent: host } = topic;
      // What a collapsed topic hides was put in order beside it, before it went aside itself.
      const isHidden = host?.isVisible && !topic.isVisible;
      const start = isHidden ? this.boxNow(host).LT.minus(host.box.position) : host && this.wayOf(host);
      const way = this.wayOf(topic).minus(start ?? new Point());
      if (Math.abs(way.x) + Math.abs(way.y) > NOISE) moves.set(topic, way);
    }
    return moves;
  }

  /** How far a topic has gone so far: by itself, or with the branch in which it stands. */
  private wayOf(topic: PTopic): Point {
    for (let each: PTopic | null = topic; each; each = each.pTarent) {
      const first = this.now.known(each)?.first;
      if (first) return first.LT.minus(each.box.position);
    }
    return new Point();
  }

  private readonly boxNow = (topic: PTopic): RectF => {
    const box = boxOf(topic);
    const before = this.changed.get(topic);
    // A topic grows away from its parent.
    if (before && growsLeft(topic, this.past.boxOf)) box.x += before.right - box.right;
    return box;
  };

  /** Makes room among all that hangs on a topic, and takes it into the topic's branch. */
  private arrange(topic: PTopic): void {
    const branch = this.now.of(topic);
    const callouts = this.now.calloutsOf(topic);
    // Most of a map has not changed, and is only in the way of others.
    const hasChanged = ({ change }: Space) => change !== Change.none;
    const isChanged = [branch, ...topic.children.map(this.now.of), ...callouts].some(hasChanged);
    const own = new Space(branch.first, branch.change);
    if (isChanged) this.partSubtopics(topic, own);
    if (isChanged) this.partSides(topic);
    const parts = this.now.partsOf(topic);
    if (isChanged) partCallouts(callouts, own, parts);
    this.now.takeIn(topic, branch, parts);
    this.before.takeIn(topic);
  }

  private partSubtopics(topic: PTopic, own: Space): void {
    const host = this.past.boxOf(topic);
    for (const isLeft of [true, false]) {
      const side = topic.children.filter((child) => isLeftOf(this.past.boxOf(child), host) === isLeft);
      const gone = this.past
        .goneFrom(topic)
        .subtopics.map(({ first }) => first)
        .filter((box) => isLeftOf(box, host) === isLeft);
      if (side.length === 0) continue;
      const level = this.past.levelOf(topic, side, gone);
      const standing = side.map((child) => ({
        height: heightOf(this.past.boxOf(child)),
        before: this.past.wasThere(child) ? this.before.of(child) : undefined,
        now: this.now.of(child),
        hasArrived: this.past.hasArrived(child),
      }));
      // Where a hand has arranged them, a gap stays.
      const gaps = level === undefined ? [] : gone.map(heightOf);
      // Each of two people has kept the steps that they knew.
      if (this.past.isByMany(side)) gaps.push(...standing.map(({ height }) => height));
      // Those beside it go aside when it gets wider.
      const { y, height } = own.first;
      const now = new Space(new RectF(host.x, y, host.width, height), own.change);
      keepSteps(topic, { before: new Space(host), now }, standing, gaps);
      this.keepBeside(topic, side, isLeft);
      if (level !== undefined) this.bringLevel(topic, own, side, level);
    }
  }

  /** A branch may reach round its parent to the other side. Where a hand has put it there onto others, it stays. */
  private partSides(topic: PTopic): void {
    const host = this.past.boxOf(topic);
    const [left, right] = [true, false].map((isLeft) =>
      topic.children.filter((child) => isLeftOf(this.past.boxOf(child), host) === isLeft),
    );
    if (!left?.length || !right?.length) return;
    const { before, now, past } = this;
    const stoodOn = (one: PTopic, other: PTopic) =>
      past.isThere(one) && past.isThere(other) && before.of(one).isNear(before.of(other));
    for (const [side, across] of [
      [left, right],
      [right, left],
    ] as const) {
      for (const child of side) {
        const branch = now.of(child);
        const isMet = (other: PTopic) => branch.isMetBy(now.of(other), true) && !stoodOn(child, other);
        if (branch.change === Change.none || !across.some(isMet)) continue;
        const others = [...side, ...across].filter((other) => other !== child).map(now.of);
        branch.moveBy(branch.nearestWayOut(others, ROUND_TREES));
      }
    }
  }

  /** Moves a side as a whole until its middle is level with the topic again, unless something is in the way there. */
  private bringLevel(topic: PTopic, own: Space, side: readonly PTopic[], level: number): void {
    const branches = side.map(this.now.of);
    const middle = middleOfColumn(
      topic,
      branches.map(({ first }) => first),
    );
    const way = heightOf(own.first) + level - middle;
    if (Math.abs(way) < NOISE) return;
    // Who is tried out counts as moved, so here the topic goes the other way.
    const { x, y, width, height } = own.first;
    const host = new Space(new RectF(x, y - way, width, height), Change.changed);
    if (branches.some((branch) => branch.isInTheWayOf(host))) return;
    for (const branch of branches) branch.moveBy(new Point(0, way));
  }

  /** Callouts of a boundary or relationship go along with the topics there, by the mean of their ways. */
  private wayOfLine(line: IBalloonable): Point {
    const ends = isMapItem(line) ? hangsOn(line).filter(isTopic) : [];
    return ends.reduce((way, end) => way.plus(this.wayOf(end).dividedBy(ends.length)), new Point());
  }

  /** Subtopics stay as far from the edge of their topic as they were. */
  private keepBeside(topic: PTopic, side: readonly PTopic[], isLeft: boolean): void {
    const [before, now] = [this.past.boxOf(topic), this.now.of(topic).first];
    const isBeside = ({ left, right }: RectF) => (isLeft ? right <= before.left : left >= before.right);
    const way = new Point(isLeft ? now.left - before.left : now.right - before.right, 0);
    for (const child of side) if (isBeside(this.past.boxOf(child))) this.now.of(child).moveBy(way);
  }

  /** The room of its boundary, where a callout stands beside that. Where somebody has put it into the boundary, it stays. */
  private edgeBeside(callout: PTopic | undefined, mustMove: boolean): Space | undefined {
    const boundary = callout?.parent;
    if (!callout || !isBoundary(boundary)) return undefined;
    const hasChanged = [callout, ...boundary.parents].some((topic) => this.concerned.has(topic));
    if (!hasChanged && !mustMove) return undefined;
    const before = this.past.boxOf(callout);
    const wasInside = !this.past.isNew(callout) && edgeOf(boundary, this.past.boxOf).isIntersecting(before);
    const now = (topic: PTopic) =>
      RectF.at(topic.box.position.plus(this.wayOf(topic)), boxOf(topic).getSize());
    return wasInside ? undefined : new Space(edgeOf(boundary, now), Change.changed);
  }

  /** How firmly a tree stands: the central one before all others, new ones last, and what has changed as if it were larger. */
  private weightOf(root: PTopic): number {
    if (root.isCentral) return Number.POSITIVE_INFINITY;
    if (this.past.isNew(root)) return 0;
    const { around, change } = this.now.of(root);
    return around.width * around.height * (change ? HELD : 1);
  }

  /** The lighter ones give way. */
  private partTrees(): void {
    const weights = new Map(
      this.roots.filter(({ isVisible }) => isVisible).map((root) => [root, this.weightOf(root)]),
    );
    const weight = (root: PTopic) => weights.get(root) ?? 0;
    const roots = [...weights.keys()].sort((a, b) => weight(b) - weight(a));
    const trees = roots.map(this.now.of);
    const standing = new Crowd<Space>();
    const isCovered = (tree: Space, root?: PTopic) => {
      const area = tree.around.grownBy(MARGIN.branch);
      const others = standing.where((run) => area.isIntersecting(run));
      // The callouts of a relationship often stand between the lines of a tree, and go along when their own line moves.
      const onlyTexts =
        root && isMapItem(root.parent) && isRelationship(root.parent) && !this.changed.has(root);
      return others.some((other) => tree.isMetBy(other, onlyTexts));
    };
    let seekers = 0;
    const heap: Space[] = [];
    for (const [index, tree] of trees.entries()) {
      const root = roots[index];
      const isOnOther = isCovered(tree, root);
      const edge = this.edgeBeside(root, isOnOther);
      const mustMove = isOnOther || edge?.first.isIntersecting(tree.first);
      if (mustMove && ++seekers > MOST_SEEKERS) {
        heap.push(tree);
        continue;
      }
      if (mustMove) {
        const others = trees.filter((other) => other !== tree);
        if (edge) others.push(edge);
        tree.moveBy(tree.nearestWayOut(others, root?.isCallout ? ROUND_LINES : ROUND_TREES));
      }
      standing.add(tree);
    }
    putBelow(heap, standing.bottom);
  }
}

/** One below the other. */
function putBelow(trees: readonly Space[], start: number): void {
  let bottom = start;
  for (const tree of trees) {
    tree.moveBy(new Point(0, bottom + MARGIN.branch - tree.around.top));
    bottom = tree.around.bottom;
  }
}

/** In the order of the callouts: the earlier ones stand nearer to their host. */
function partCallouts(callouts: readonly Space[], host: Space, subtopics: readonly Space[]): void {
  const standing = [host, ...subtopics];
  for (const callout of callouts) {
    if (standing.some((other) => callout.isInTheWayOf(other))) {
      callout.moveBy(callout.wayOut(standing, wayFrom(host, callout), BESIDE_CALLOUT));
    }
    standing.push(callout);
  }
}

const wayFrom = (middle: Space, { first }: Space) =>
  heightOf(first) < heightOf(middle.first) ? 'up' : 'down';
