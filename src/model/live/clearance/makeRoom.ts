/**
 * What is in the way makes room. Nothing arranges a map as a whole: people lay it out as they like. But what the
 * program places or enlarges must not cover its neighbours, so these go aside, each branch as one piece.
 */
import { GRID } from '../../../foundation/coordinates.ts';
import type { GuidD } from '../../../foundation/guid.ts';
import { Point } from '../../../foundation/point.ts';
import { RectF } from '../../../foundation/rect.ts';
import { isAlive, isTopic } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { Crowd } from '../measures/crowd.ts';
import { growsLeft, isLeftOf } from '../measures/growsLeft.ts';
import { branchesWithCallouts, joined, rightBelow, rootsOf, topicsAbove, walkDown } from '../walks.ts';
import { Across } from './across.ts';
import { boxOf } from './boxOf.ts';
import { Branches, type Look, MARGIN, NOW } from './branches.ts';
import { isRoot, isSideLevel, offsetOf, STEP } from './column.ts';
import { AS_TYPED, heightOf, keepSteps, NOISE, type Others, type Step, stepsOf, TYPED } from './keepSteps.ts';
import type { Past } from './past.ts';
import { Change, isStillAt, Space } from './space.ts';

/** How near callouts stand to the subtopics beside them. */
const BESIDE_CALLOUT = 8;

/** So many places are remembered where something has stood. It goes back to the first one that is free. */
export const MOST_SPOTS = 8;

/** A tree that somebody works on keeps its place, unless it is so many times smaller than the other one. */
const HELD = 4;

/** So many trees that lie on others look for the nearest free place. Of a heap of thousands the rest goes below all. */
const MOST_SEEKERS = 100;

/** How far from the middle of its topic a new side is left where it was placed. */
const PLACED = 12;

/** Subtopics whose side was level with their topic before others have changed it, too. */
export type Level = ReadonlySet<PTopic>;

/**
 * How far branches have to move so that what has changed covers nothing. Each also goes along with the one on which it hangs, which
 * is not counted here.
 */
export function makeRoom(
  map: PMapDocument,
  past: Past,
  { level = new Set(), stands = new Map() }: { level?: Level; stands?: Stands } = {},
): Map<PTopic, Point> {
  const takesRoom = ([topic, change]: readonly [PTopic, Change]) => change !== Change.none && isAlive(topic);
  if (![...past.changes].some(takesRoom)) return new Map();
  return new Arrangement(map, past, level, stands).moves();
}

/** How trees stand. */
export type Stands = Map<GuidD, Stand>;

interface Stand {
  /** Where it has stood so far, from its own place on. */
  readonly spots: readonly Point[];
  /** That place is somebody's choice, not the program's. */
  readonly isPut: boolean;
}

class Arrangement {
  private readonly roots: readonly PTopic[];
  /** The topics that have changed, with all that they hang on or have hung on. */
  private readonly concerned: Map<PTopic, Change>;
  private readonly before: Branches;
  private readonly stood = new Map<PTopic, Step>();
  /** Subtopics whose side was not level with their topic. */
  private readonly leaning = new Set<PTopic>();
  /** Callouts that stood as if typed, and how far from there. */
  private readonly typedCallouts = new Map<PTopic, number>();
  private readonly now: Branches;
  private readonly across: Across;
  /** How the map was, and how it is. */
  private readonly former: Look;
  private readonly present: Look;

  constructor(
    map: PMapDocument,
    private readonly past: Past,
    private readonly level: Level,
    private readonly stands: Stands,
  ) {
    const onLines = [...map.relationships, ...map.boundaries].flatMap(({ callouts }) => callouts);
    this.roots = [...rootsOf(map), ...onLines];
    this.concerned = new Map(past.changes);
    // Goes on to what is added on the way.
    for (const topic of this.concerned.keys())
      for (const host of [topic.parent, past.parentOf(topic)])
        if (host && isTopic(host)) this.concerned.set(host, past.changeOf(host));
    // Whatever others hang on comes later, and goes first.
    this.across = new Across([...this.concerned.keys()].reverse(), past.ungrown);
    for (const topic of this.across.topics)
      for (const host of topicsAbove(topic)) this.concerned.set(host, past.changeOf(host));
    this.former = this.across.asCallouts(past);
    this.present = this.across.asCallouts({ ...NOW, boxOf: this.boxNow });
    this.now = new Branches(this.present, this.concerned);
    this.before = new Branches(this.former, this.concerned, this.now);
    this.lookBack();
  }

  /** Finds how subtopics stood. Each branch is complete before the one on which it hung. */
  private lookBack(): void {
    const { past, former, concerned, before } = this;
    const roots = [...concerned.keys()].filter((topic) => !isTopic(past.parentOf(topic)));
    const below = (topic: PTopic) => joined(former.childrenOf(topic), former.calloutsOf(topic));
    const downwards = walkDown(roots, below, (topic) => concerned.has(topic));
    // On most topics hangs nothing.
    for (const topic of downwards.reverse().filter((each) => below(each).length > 0)) {
      const branch = before.of(topic);
      for (const [side, across] of sidesOf(former.childrenOf(topic), branch.first, before.boxOf)) {
        const isLevel = isSideLevel(topic, side, before.boxOf);
        // Where a hand has arranged them, a gap stays.
        const column = isLevel ? side : side.filter(({ parent }) => parent === topic);
        const others = before.besides(new Space(branch.first), across);
        const steps = stepsOf(topic, others, column, before.of);
        for (const [child, step] of steps) this.stood.set(child, step);
        if (!isLevel) for (const child of column) this.leaning.add(child);
      }
      const parts = before.partsOf(topic, branch);
      this.noteCallouts(topic, [new Space(branch.first), ...parts]);
      before.takeIn(topic, branch, parts);
    }
  }

  /** Finds which callouts stand as if typed. What only comes to light beside them was placed for them. */
  private noteCallouts(topic: PTopic, standing: Space[]): void {
    if (this.past.isFolded(topic) !== NOW.isFolded(topic)) return;
    for (const callout of this.former.calloutsOf(topic)) {
      const space = this.before.of(callout);
      const way = wayToTyped(space, standing);
      if (Math.abs(way) <= AS_TYPED) this.typedCallouts.set(callout, way);
      standing.push(space);
    }
  }

  moves(): Map<PTopic, Point> {
    const concerned = branchesWithCallouts(this.roots, (topic) => this.concerned.has(topic));
    // Branches first make room inside, and then for each other.
    for (const topic of concerned.toReversed())
      if (rightBelow(topic).length > 0 || !topic.pTarent) this.arrange(topic);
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
    // A topic grows away from its parent.
    if (this.past.changeOf(topic) === Change.changed && growsLeft(topic, this.past.ungrown))
      box.x += this.past.ungrown(topic).right - box.right;
    return box;
  };

  /** Makes room among all that hangs on a topic, and takes it into the topic's branch. */
  private arrange(topic: PTopic): void {
    const branch = this.now.of(topic);
    const own = new Space(branch.first, branch.change);
    this.partSubtopics(topic, own);
    const parts = this.now.partsOf(topic);
    this.partCallouts(this.present.calloutsOf(topic), [own, ...parts]);
    this.now.takeIn(topic, branch, parts);
  }

  private partSubtopics(topic: PTopic, own: Space): void {
    const { first: box } = own;
    const { width } = this.past.boxOf(topic);
    const isLeft = growsLeft(topic, this.past.ungrown);
    const host = new RectF(isLeft ? box.right - width : box.x, box.y, width, box.height);
    const subtopics = this.present.childrenOf(topic);
    const sides = sidesOf(subtopics, host, this.now.boxOf);
    // What stood beside the topic before it has grown goes along with its edge.
    const way = new Point(isLeft ? box.left - host.left : box.right - host.right, 0);
    for (const branch of joined(subtopics, this.across.besides(topic)).map(this.now.of))
      if (isLeft ? branch.first.right <= host.left : branch.first.left >= host.right) branch.moveBy(way);
    for (const [side, across] of sides) this.keepColumn(topic, this.now.besides(own, across), side);
  }

  /** Earlier callouts are nearer to their host, and get their places first. `standing` begins with the host. */
  private partCallouts(callouts: readonly PTopic[], standing: Space[]): void {
    const [host] = standing;
    for (const callout of callouts) {
      const space = this.now.of(callout);
      const typed = this.past.wasThere(callout) ? this.typedCallouts.get(callout) : undefined;
      if (host && typed !== undefined) {
        const way = wayToTyped(space, standing) - typed;
        if (Math.abs(way) > NOISE) space.moveBy(new Point(0, wayFrom(host, space) === 'up' ? -way : way));
      } else if (host && standing.some((other) => space.isInTheWayOf(other))) {
        space.moveBy(space.wayOut(standing, wayFrom(host, space), BESIDE_CALLOUT));
      }
      standing.push(space);
    }
  }

  /** What stood as if typed stands so again. */
  private keepColumn(topic: PTopic, others: Others, side: readonly PTopic[]): void {
    const { past, now } = this;
    const [own] = others;
    const isByMany = side.some((child) => this.level.has(child));
    const level = this.levelOf(topic, side, isByMany);
    const stoodOf = (child: PTopic) => (past.wasThere(child) ? this.stood.get(child) : undefined);
    const hasOld = side.some(stoodOf);
    // Two people have each kept only the steps that they knew. And what comes from elsewhere was placed before the others have
    // closed the gap that it left.
    const mustStep = (child: PTopic) => isByMany || (hasOld && past.hasArrived(child));
    const column = side.map((child) => ({
      branch: now.of(child),
      step: mustStep(child) ? TYPED : stoodOf(child),
    }));
    keepSteps(topic, others, column);
    if (level !== undefined) this.bringLevel(own, side.map(now.of), level - offsetOf(topic, side, now.boxOf));
  }

  /** How far below its topic's middle a side belongs that has been placed there; nothing where a hand has arranged it. */
  private levelOf(topic: PTopic, side: readonly PTopic[], isByMany: boolean): number | undefined {
    // Those count, too, that have another place in it now.
    const hungHere = side.filter((child) => this.past.parentOf(child) === topic);
    const known = hungHere.find((child) => this.stood.has(child));
    if (known) return !this.leaning.has(known) || (isByMany && !isRoot(topic)) ? 0 : undefined;
    // Whoever has placed a new side knows better, unless that was done one by one.
    const placed = offsetOf(topic, side, this.now.boxOf);
    return isRoot(topic) || Math.abs(placed) <= PLACED ? placed : 0;
  }

  /** Moves a side as a whole until its middle is level with the topic again, unless something is in the way there. */
  private bringLevel(own: Space, branches: readonly Space[], offset: number): void {
    const way = Math.trunc(offset / GRID) * GRID;
    if (way === 0) return;
    // What moves counts as changed. So to try it out, a copy of the topic goes the other way.
    const host = new Space(own.first.getCopy());
    host.moveBy(new Point(0, -way));
    if (branches.some((branch) => branch.isInTheWayOf(host))) return;
    for (const branch of branches) branch.moveBy(new Point(0, way));
  }

  /** How firmly a tree stands: the central one before all others, new ones last, and what has changed as if it were larger. */
  private weightOf(root: PTopic): number {
    if (root.isCentral) return Number.POSITIVE_INFINITY;
    if (this.past.isNew(root)) return 0;
    const { around, change } = this.now.of(root);
    return around.width * around.height * (change ? HELD : 1);
  }

  /** Anywhere else somebody has put it. */
  private standOf(root: PTopic): Stand {
    const { position: LT } = root.box;
    const known = this.stands.get(root.guID);
    if (known?.spots.some((spot) => isStillAt(spot, LT))) return known;
    return { spots: [LT], isPut: !this.past.isNew(root) };
  }

  /** Before anything has grown. */
  private isInBoundary(root: PTopic): boolean {
    const box = this.past.boxOf(root);
    return root.map.boundaries.some(({ outline: { outer } }) => {
      const [first, ...others] = outer;
      return first !== undefined && RectF.around(first, ...others).isIntersecting(box);
    });
  }

  /** A tree that has gone aside comes back when there is room again. */
  private goBack(tree: Space, spots: readonly Point[], trees: readonly Space[]): boolean {
    if (spots.length < 2) return false;
    const { LT } = tree.first;
    const isBack = spots.some((spot) => {
      tree.moveTo(spot);
      return !trees.some((other) => other !== tree && tree.isMetBy(other));
    });
    if (!isBack) tree.moveTo(LT);
    return isBack;
  }

  /** The lighter ones give way. */
  private partTrees(): void {
    const shown = this.roots.filter(({ isVisible, isCallout }) => isVisible && !isCallout);
    const trees = shown.map(this.now.of);
    const standing = new Crowd<Space>();
    let seekers = 0;
    for (const root of shown.sort((a, b) => this.weightOf(b) - this.weightOf(a))) {
      const tree = this.now.of(root);
      const { spots, isPut } = this.standOf(root);
      tree.isPut = isPut;
      tree.isInBoundary = this.isInBoundary(root);
      const isBack = this.goBack(tree, spots, trees);
      const area = tree.around.grownBy(MARGIN.branch);
      const near = standing.where((run) => area.isIntersecting(run));
      if (!isBack && near.some((other) => tree.isMetBy(other))) {
        seekers++;
        const others = trees.filter((other) => other !== tree);
        tree.moveBy(
          seekers > MOST_SEEKERS
            ? new Point(0, standing.bottom + MARGIN.branch - tree.around.top)
            : tree.nearestWayOut(others, isPut ? ['down', 'up', 'right', 'left'] : ['down', 'up']),
        );
      }
      const { LT } = tree.first;
      const isKnown = spots.some((spot) => isStillAt(spot, LT));
      this.stands.set(root.guID, { isPut, spots: isKnown ? spots : [...spots.slice(0, MOST_SPOTS), LT] });
      standing.add(tree);
    }
  }
}

/** The subtopics on the left and on the right of their topic, each with those across. */
function sidesOf(children: readonly PTopic[], host: RectF, boxAt: (child: PTopic) => RectF) {
  const [left, right]: [PTopic[], PTopic[]] = [[], []];
  for (const child of children) (isLeftOf(boxAt(child), host) ? left : right).push(child);
  return [[left, right] as const, [right, left] as const].filter(([side]) => side.length > 0);
}

/** How much further out a callout would stand if typed: off its host, which comes first, and off all that stands there. */
function wayToTyped(callout: Space, standing: readonly Space[]): number {
  const [host = callout] = standing;
  const start = STEP.callout - Math.abs(heightOf(callout.first) - heightOf(host.first));
  return callout.wayBeyond(standing, wayFrom(host, callout), start, BESIDE_CALLOUT);
}

const wayFrom = (middle: Space, { first }: Space) =>
  heightOf(first) < heightOf(middle.first) ? 'up' : 'down';
