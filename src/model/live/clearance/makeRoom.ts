/**
 * What is in the way makes room. Nothing arranges a map as a whole: people lay it out as they like. But what the
 * program places or enlarges must not cover its neighbours, so these go aside, each branch as one piece.
 */
import { fuzzyCompare } from '../../../foundation/coordinates.ts';
import { Point } from '../../../foundation/point.ts';
import type { RectF } from '../../../foundation/rect.ts';
import { type IBalloonable, isBoundary, isRelationship, isTopic } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { branchesWithCallouts, hangsOn, isMapItem, rootsOf } from '../walks.ts';
import { boxOf } from './boxOf.ts';
import { closeGaps } from './closeGaps.ts';
import { isRoot, middleOfColumn, STEP } from './column.ts';
import { Crowd } from './crowd.ts';
import { edgeOf } from './edgeOf.ts';
import { growsLeft, isLeftOf } from './growsLeft.ts';
import { INSIDE, lineBetween } from './lineBetween.ts';
import { Past } from './past.ts';
import { Change, MARGIN, marginOf, Space } from './space.ts';

/** How near callouts stand to the subtopics beside them, and how near a topic may grow to its own subtopics. */
const APART = { callouts: 8, subtopics: 30 };

/** Subtopics that are farther from the edge of their topic have been put there by somebody. */
const MOST_APART = 45;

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

/** Where subtopics stood that have been deleted or hang elsewhere now, by their former parents. */
export type Left = ReadonlyMap<PTopic, readonly RectF[]>;

/** Subtopics whose side was level with their topic before others have changed it, too. */
export type Level = ReadonlySet<PTopic>;

/** Topics that have lost their picture. */
export type Bared = ReadonlySet<PTopic>;

interface Besides {
  readonly left?: Left;
  readonly level?: Level;
  readonly bared?: Bared;
}

/** The way that each topic has to go, in whole units, for nothing to be covered by what has changed. */
export const makeRoom = (
  map: PMapDocument,
  changed: Changed,
  { left = new Map(), level = new Set(), bared = new Set() }: Besides = {},
): Map<PTopic, Point> => new Arrangement(map, changed, left, level, bared).moves();

class Arrangement {
  private readonly roots: readonly PTopic[];
  /** The topics that have changed, with all that they hang on. */
  private readonly concerned = new Set<PTopic>();
  /** Of the other topics only those that somebody has asked for. */
  private readonly branches = new Map<PTopic, Space>();
  private readonly past: Past;

  constructor(
    map: PMapDocument,
    private readonly changed: Changed,
    private readonly left: Left,
    level: Level,
    private readonly bared: Bared,
  ) {
    const onLines = [...map.relationships, ...map.boundaries].flatMap(({ callouts }) => callouts);
    this.roots = [...rootsOf(map), ...onLines];
    this.past = new Past(changed, level);
    for (const topic of [...changed.keys(), ...left.keys()]) {
      for (let each: PTopic | null = topic; each && !this.concerned.has(each); each = each.pTarent)
        this.concerned.add(each);
    }
  }

  moves(): Map<PTopic, Point> {
    const concerned = branchesWithCallouts(this.roots, (topic) => this.concerned.has(topic));
    // Branches first make room inside, and then for each other.
    for (const topic of concerned.toReversed()) this.arrange(topic, this.branchOf(topic));
    for (const root of this.roots) if (root.parent) this.branchOf(root).moveBy(this.wayOfLine(root.parent));
    this.partTrees();

    const moves = new Map<PTopic, Point>();
    /** Where collapsed topics have gone, for all that they hide. */
    const carried = new Map<PTopic, Point>();
    branchesWithCallouts(this.roots, (topic) => {
      const { pTarent: host, isVisible, box } = topic;
      const first = this.branches.get(topic)?.first;
      const along = isVisible || !host ? undefined : (host.isVisible ? moves : carried).get(host);
      // Whatever has moved was asked for before.
      if (!first && !along) return false;
      let [x, y] = first ? [first.x - box.rect.x, first.y - box.rect.y] : [0, 0];
      if (along) {
        carried.set(topic, along);
        x += along.x;
        y += along.y;
      }
      if (Math.round(x) !== 0 || Math.round(y) !== 0)
        moves.set(topic, new Point(Math.round(x), Math.round(y)));
      // What has not changed moves as one piece.
      return this.concerned.has(topic) || x !== 0 || y !== 0;
    });
    return moves;
  }

  /** What has not changed is opened only when something comes near. */
  private unchanged(topic: PTopic): Space {
    const first = boxOf(topic);
    if (topic.children.length + topic.callouts.length === 0)
      return new Space(first, Change.none, marginOf(topic));
    const open = (space: Space) => this.takeInParts(topic, space);
    const around = topic.box.branchArea(boxOf).grownBy(INSIDE);
    return new Space(first, Change.none, marginOf(topic), { around, open });
  }

  private spaceOf(topic: PTopic): Space {
    const box = boxOf(topic);
    const before = this.changed.get(topic);
    // A topic grows away from its parent.
    if (before && growsLeft(topic, this.past.boxOf)) box.x += Math.round(before.right - box.right);
    // What stands above its parent had gone up for its picture.
    if (before && this.bared.has(topic) && this.stoodAbove(topic))
      box.y += Math.round(before.getCenter().y - box.getCenter().y);
    return new Space(box, this.changeOf(topic), marginOf(topic));
  }

  private stoodAbove(topic: PTopic): boolean {
    const { pTarent: parent, isNormalTopic } = topic;
    if (!parent || !isNormalTopic) return false;
    return this.past.boxOf(topic).getCenter().y < this.past.boxOf(parent).getCenter().y;
  }

  private changeOf(topic: PTopic): Change {
    if (!this.changed.has(topic)) return Change.none;
    const before = this.changed.get(topic);
    return before && isAsLarge(before, boxOf(topic)) ? Change.shown : Change.changed;
  }

  /** Makes room among all that hangs on a topic, and takes it into the topic's branch. */
  private arrange(topic: PTopic, branch: Space): void {
    if (topic.children.length + topic.callouts.length === 0) return;
    const children = topic.children.map((child) => this.branchOf(child));
    const callouts = topic.callouts.map((callout) => this.branchOf(callout));
    // Most of a map has not changed, and is only in the way of others.
    const hasChanged = ({ change }: Space) => change !== Change.none;
    const isChanged = [branch, ...children, ...callouts].some(hasChanged) || this.left.has(topic);
    const own = isChanged ? new Space(branch.first, branch.change) : undefined;
    if (own) this.partSubtopics(topic, own);
    this.takeInParts(topic, branch, own);
  }

  /** The callouts make room where the topic's own box is given, too. */
  private takeInParts(topic: PTopic, branch: Space, own?: Space): void {
    const parts = this.partsOf(topic, branch);
    const callouts = topic.callouts.map((callout) => this.branchOf(callout));
    if (own) partCallouts(callouts, own, parts);
    for (const part of parts) branch.takeIn(part);
    for (const callout of callouts) branch.takeIn(callout);
    // What stands in a corner of it would be crossed by the boundary.
    if (parts.length > 0 && topic.boundaries.length > 0) branch.fill();
  }

  /** The branches of the subtopics with the lines to them. What a collapsed topic hides is kept in order, but takes no room. */
  private partsOf(topic: PTopic, branch: Space): Space[] {
    if (topic.isVisible && topic.isFolded) return [];
    const parts = topic.children.map((child) => this.branchOf(child));
    for (const part of parts) part.add(lineBetween(topic, branch.first, part.first));
    return parts;
  }

  private partSubtopics(topic: PTopic, own: Space): void {
    const host = this.past.boxOf(topic);
    for (const isLeft of [true, false]) {
      const side = topic.children.filter((child) => isLeftOf(this.past.boxOf(child), host) === isLeft);
      const gone = (this.left.get(topic) ?? []).filter((box) => isLeftOf(box, host) === isLeft);
      if (side.length === 0) continue;
      const level = this.past.levelOf(topic, side, gone);
      if (this.bared.has(topic)) this.comeBack(topic, side, isLeft);
      else this.keepBeside(topic, side, isLeft);
      if (level !== undefined) {
        const standing = side.map((child) => ({
          before: this.past.boxOf(child),
          branch: this.branchOf(child),
        }));
        closeGaps(topic, standing, gone);
      }
      this.spread(topic, own, side);
      if (level !== undefined) this.bringLevel(topic, own, side, level);
    }
  }

  /** Moves a side as a whole until its middle is level with the topic again, unless something is in the way there. */
  private bringLevel(topic: PTopic, own: Space, side: readonly PTopic[], level: number): void {
    const branches = side.map((child) => this.branchOf(child));
    const middle = middleOfColumn(
      topic,
      branches.map(({ first }) => first),
    );
    const way = Math.round(own.first.getCenter().y + level - middle);
    // Half units would go to and fro.
    if (Math.abs(way) <= 1) return;
    for (const branch of branches) branch.moveBy(new Point(0, way));
    if (!branches.some((branch) => branch.isInTheWayOf(own))) return;
    for (const branch of branches) branch.moveBy(new Point(0, -way));
  }

  private branchOf(topic: PTopic): Space {
    const known = this.branches.get(topic);
    if (known) return known;
    const branch = this.concerned.has(topic) ? this.spaceOf(topic) : this.unchanged(topic);
    this.branches.set(topic, branch);
    return branch;
  }

  /** Callouts of a boundary or relationship go along with the topics there, by the mean of their ways. */
  private wayOfLine(line: IBalloonable): Point {
    const ends = isMapItem(line) ? hangsOn(line).filter(isTopic) : [];
    const way = new Point();
    for (const end of ends) {
      const first = this.branches.get(end)?.first;
      if (!first) continue;
      way.x += (first.x - end.box.position.x) / ends.length;
      way.y += (first.y - end.box.position.y) / ends.length;
    }
    return new Point(Math.round(way.x), Math.round(way.y));
  }

  /** Subtopics go aside when their topic grows towards them, all on that side by the same. */
  private keepBeside(topic: PTopic, side: readonly PTopic[], isLeft: boolean): void {
    const gap = isLeft ? gapAtLeft : gapAtRight;
    const host = this.branchOf(topic).first;
    let missing = 0;
    const beside: Space[] = [];
    for (const child of side) {
      const former =
        this.past.isNew(topic) || this.past.isNew(child)
          ? APART.subtopics
          : gap(this.past.boxOf(topic), this.past.boxOf(child));
      if (former < 0) continue;
      const branch = this.branchOf(child);
      beside.push(branch);
      missing = Math.max(missing, Math.min(former, APART.subtopics) - gap(host, branch.first));
    }
    const way = new Point((isLeft ? -1 : 1) * Math.ceil(missing), 0);
    for (const branch of beside) branch.moveBy(way);
  }

  /** Subtopics that stood beside the picture of their topic come nearer when that has gone. */
  private comeBack(topic: PTopic, side: readonly PTopic[], isLeft: boolean): void {
    const gap = isLeft ? gapAtLeft : gapAtRight;
    const [before, host] = [this.past.boxOf(topic), this.branchOf(topic).first];
    const nearest = Math.min(...side.map((child) => gap(before, this.past.boxOf(child))));
    if (nearest < 0 || nearest > MOST_APART) return;
    const way = new Point(isLeft ? host.left - before.left : host.right - before.right, 0);
    for (const child of side) this.branchOf(child).moveBy(way);
  }

  /**
   * The branches on one side of a topic: the one nearest to its middle stays, the others go up and down from there. How
   * they stood before they grew counts: the middle of a large topic may come to lie below the next one.
   */
  private spread(topic: PTopic, own: Space, side: readonly PTopic[]): void {
    const heights = new Map([topic, ...side].map((each) => [each, this.past.boxOf(each).getCenter().y]));
    const height = (each: PTopic) => heights.get(each) ?? 0;
    const middle = height(topic);
    const fromMiddle = side.toSorted((a, b) => Math.abs(height(a) - middle) - Math.abs(height(b) - middle));
    const standing = { up: new Crowd<Space>(), down: new Crowd<Space>() };
    /** Those of them that what has not changed can be in the way of. */
    const changed = new Crowd<Space>();
    const add = (space: Space, direction: 'up' | 'down') => {
      standing[direction].add(space);
      if (space.change !== Change.none) changed.add(space);
    };
    add(own, 'up');
    const siblings = new Map<Space, PTopic>();
    const [nearest = topic] = fromMiddle;
    const last = { up: nearest, down: nearest };
    for (const child of fromMiddle) {
      const branch = this.branchOf(child);
      const direction = height(child) < height(child === nearest ? topic : nearest) ? 'up' : 'down';
      const isTooNear = (other: Space) =>
        branch.crowds(other) &&
        (branch.isInTheWayOf(other) || this.hasComeNearer(child, siblings.get(other)));
      // What lies wholly behind it, on the way from the middle, is in nobody's way.
      const { top, bottom } = branch.around.grownBy(MARGIN.branch);
      const isAhead = (area: RectF) => (direction === 'up' ? area.top < bottom : area.bottom > top);
      const standingAhead = () => [...standing.up.where(isAhead), ...standing.down.where(isAhead)];
      const inTheWay = branch.change === Change.none ? changed.where(isAhead) : standingAhead();
      if (inTheWay.some(isTooNear)) {
        const from = branch.first.getCopy();
        from.height = this.past.boxOf(child).height;
        branch.moveBy(branch.wayOut(standingAhead(), direction));
        this.keepStep(child, last[direction]);
        // What it has passed goes on before it, so that their order stays.
        from.union(branch.first);
        add(new Space(from, Change.changed), direction);
      }
      add(branch, direction);
      siblings.set(branch, child);
      last[direction] = child;
    }
  }

  /** What goes aside for another one keeps its step to it, or takes that of typed ones, so that columns stay even. */
  private keepStep(child: PTopic, last: PTopic): void {
    if (child === last) return;
    const step = (at: (topic: PTopic) => RectF) => at(child).getCenter().y - at(last).getCenter().y;
    const former = step(this.past.boxOf);
    const now = step((topic) => this.branchOf(topic).first);
    const news = [child, last].filter((topic) => this.past.isNew(topic)).length;
    const typed = child.pTarent && isRoot(child.pTarent) ? STEP.main : STEP.sub;
    // Those that come together have been placed for each other.
    const even = [Math.min(Math.abs(former), typed), typed, STEP.sub][news] ?? typed;
    const missing = Math.floor(even - Math.abs(now));
    if (missing > 0) this.branchOf(child).moveBy(new Point(0, former < 0 ? -missing : missing));
  }

  /** Branches that somebody has put near to each other stay so. */
  private hasComeNearer(child: PTopic, other: PTopic | undefined): boolean {
    if (!other) return false;
    if (this.past.isNew(child) || this.past.isNew(other)) return true;
    const room = this.branchOf(child).roomTo(this.branchOf(other));
    const [former, its] = [this.past.branchOf(child), this.past.branchOf(other)];
    return former.roomTo(its) < room || !former.isNear(its, room);
  }

  /** The room of its boundary, where a callout stands beside that. Where somebody has put it into the boundary, it stays. */
  private edgeBeside(callout: PTopic | undefined, mustMove: boolean): Space | undefined {
    const boundary = callout?.parent;
    if (!callout || !isBoundary(boundary)) return undefined;
    const hasChanged = [callout, ...boundary.parents].some((topic) => this.concerned.has(topic));
    if (!hasChanged && !mustMove) return undefined;
    const before = this.past.boxOf(callout);
    const wasInside = !this.past.isNew(callout) && edgeOf(boundary, this.past.boxOf).isIntersecting(before);
    const now = (topic: PTopic) => this.branches.get(topic)?.first ?? boxOf(topic);
    return wasInside ? undefined : new Space(edgeOf(boundary, now), Change.changed);
  }

  /** How firmly a tree stands: the central one before all others, new ones last, and what has changed as if it were larger. */
  private weightOf(root: PTopic): number {
    if (root.isCentral) return Number.POSITIVE_INFINITY;
    if (this.past.isNew(root)) return 0;
    const { around, change } = this.branchOf(root);
    return around.width * around.height * (change ? HELD : 1);
  }

  /** The lighter ones give way. */
  private partTrees(): void {
    const weights = new Map(
      this.roots.filter(({ isVisible }) => isVisible).map((root) => [root, this.weightOf(root)]),
    );
    const weight = (root: PTopic) => weights.get(root) ?? 0;
    const roots = [...weights.keys()].sort((a, b) => weight(b) - weight(a));
    const trees = roots.map((root) => this.branchOf(root));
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
        const ways = (root?.isCallout ? ROUND_LINES : ROUND_TREES).map((to) => tree.wayOut(others, to));
        tree.moveBy(ways.reduce((nearest, way) => (way.length < nearest.length ? way : nearest)));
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
    tree.moveBy(new Point(0, Math.ceil(bottom + MARGIN.branch - tree.around.top)));
    bottom = tree.around.bottom;
  }
}

/** In the order of the callouts: the earlier ones stand nearer to their host. */
function partCallouts(callouts: readonly Space[], host: Space, subtopics: readonly Space[]): void {
  const standing = [host, ...subtopics];
  for (const callout of callouts) {
    if (standing.some((other) => callout.isInTheWayOf(other))) {
      callout.moveBy(callout.wayOut(standing, wayFrom(host, callout), APART.callouts));
    }
    standing.push(callout);
  }
}

const gapAtLeft = (host: RectF, child: RectF) => host.left - child.right;
const gapAtRight = (host: RectF, child: RectF) => child.left - host.right;

const middleOf = (box: RectF) => box.getCenter();
const wayFrom = (middle: Space, { first }: Space) =>
  middleOf(first).y < middleOf(middle.first).y ? 'up' : 'down';

export const isAsLarge = (a: RectF, b: RectF): boolean =>
  fuzzyCompare(a.width, b.width) && fuzzyCompare(a.height, b.height);
