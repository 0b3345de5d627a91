/**
 * Moves neighbours aside where a change would make topics cover each other, each branch as one piece. The map is never laid out
 * as a whole, since users arrange it as they like. "As typed" means: where the editor places a topic that was just typed.
 */
import { GRID } from '../../../foundation/geometry/coordinates.ts';
import { Point } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import type { Guid } from '../../../foundation/guid.ts';
import { isAlive, isTopic } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { boxOf } from '../measures/boxOf.ts';
import { growsLeft, isLeftOf } from '../measures/growsLeft.ts';
import { PlaceIndex } from '../measures/placeIndex.ts';
import {
  ancestorsOf,
  branchesWithCallouts,
  concat,
  directlyBelow,
  preOrder,
  rootsOf,
  withDependencies,
} from '../walks.ts';
import { Branches, MARGIN, NOW, type TreeState } from './branches.ts';
import { isRoot, isSideLevel, STEP, sideOffset } from './column.ts';
import {
  keepSteps,
  middleY,
  NOISE,
  type Others,
  type Step,
  stepsOf,
  TYPED,
  TYPED_TOLERANCE,
} from './keepSteps.ts';
import type { Past } from './past.ts';
import { Change, isStillAt, Space } from './space.ts';
import { SubtopicsAcross } from './subtopicsAcross.ts';

/** How near callouts stand to the subtopics beside them. */
const BESIDE_CALLOUT = 8;

/** How many earlier places of a tree are remembered. It returns to the first one that is free. */
export const MOST_SPOTS = 8;

/** Where two trees meet, the smaller one moves. A tree that was just changed counts as this many times larger. */
const HELD = 4;

/** At most this many overlapping trees search for the nearest free place, which is slow. The rest go below all others. */
const MOST_SEEKERS = 100;

/** A new side that is at most this far from being level with its topic stays where it was placed. */
const PLACED = 12;

/** Subtopics in columns that several users have changed at the same time, and that were level with their topic before. */
export type LevelTopics = ReadonlySet<Topic>;

/**
 * Returns how far branches have to move so that changed topics cover nothing. A branch also moves along with that of its parent;
 * its own distance comes on top of that.
 */
export function makeRoom(
  map: MindMap,
  past: Past,
  { level = new Set(), spotsByTree = new Map() }: { level?: LevelTopics; spotsByTree?: SpotsByTree } = {},
): Map<Topic, Point> {
  const takesRoom = ([topic, change]: readonly [Topic, Change]) => change !== Change.none && isAlive(topic);
  if (![...past.changes].some(takesRoom)) return new Map();
  return new Arrangement(map, past, level, spotsByTree).moves();
}

/** Remembered places of trees, by the identifier of the root. */
export type SpotsByTree = Map<Guid, TreeSpots>;

interface TreeSpots {
  /** Top left corners of the root so far, its original place first. */
  readonly spots: readonly Point[];
  /** The original place was chosen by a user, not by the program. */
  readonly isPlacedByUser: boolean;
}

class Arrangement {
  private readonly roots: readonly Topic[];
  /** The changed topics with all their present and former ancestors. */
  private readonly concerned: Map<Topic, Change>;
  private readonly before: Branches;
  private readonly stood = new Map<Topic, Step>();
  /** Subtopics whose side was not level with their topic. */
  private readonly leaning = new Set<Topic>();
  /** Callouts that stood as typed, with the small distance by which they were off. */
  private readonly typedCallouts = new Map<Topic, number>();
  private readonly now: Branches;
  private readonly across: SubtopicsAcross;
  /** The map before and after the change. */
  private readonly former: TreeState;
  private readonly present: TreeState;

  constructor(
    private readonly map: MindMap,
    private readonly past: Past,
    private readonly level: LevelTopics,
    private readonly spotsByTree: SpotsByTree,
  ) {
    const onLines = [...map.relationships, ...map.boundaries].flatMap(({ callouts }) => callouts);
    this.roots = [...rootsOf(map), ...onLines];
    this.concerned = new Map(past.changes);
    // The loop also reaches the topics that it adds, and so all ancestors.
    for (const topic of this.concerned.keys())
      for (const host of [topic.parent, past.parentOf(topic)])
        if (host && isTopic(host)) this.concerned.set(host, past.changeOf(host));
    // Reversed, so that the ancestors that were just added come first.
    this.across = new SubtopicsAcross([...this.concerned.keys()].reverse(), past.boxBeforeGrowth);
    for (const topic of this.across.topics)
      for (const host of ancestorsOf(topic)) this.concerned.set(host, past.changeOf(host));
    this.former = this.across.asCallouts(past);
    this.present = this.across.asCallouts({ ...NOW, boxOf: this.boxNow });
    this.now = new Branches(this.present, this.concerned);
    this.before = new Branches(this.former, this.concerned, this.now);
    this.lookBack();
  }

  /** Finds out how subtopics stood before the change. Goes from the leaves up, since a branch includes those below it. */
  private lookBack(): void {
    const { past, former, concerned, before } = this;
    const roots = [...concerned.keys()].filter((topic) => !isTopic(past.parentOf(topic)));
    const below = (topic: Topic) => concat(former.childrenOf(topic), former.calloutsOf(topic));
    const downwards = preOrder(roots, below, (topic) => concerned.has(topic));
    // Most topics have nothing below them.
    for (const topic of downwards.reverse().filter((each) => below(each).length > 0)) {
      const branch = before.spaceOf(topic);
      for (const [side, across] of sidesOf(former.childrenOf(topic), branch.first, before.boxOf)) {
        const isLevel = isSideLevel(topic, side, before.boxOf);
        // Where the user has arranged the side, topics that have left it are ignored, so that their gap stays.
        const column = isLevel ? side : side.filter(({ parent }) => parent === topic);
        const others = before.othersAt(new Space(branch.first), across);
        const steps = stepsOf(topic, others, column, before.spaceOf);
        for (const [child, step] of steps) this.stood.set(child, step);
        if (!isLevel) for (const child of column) this.leaning.add(child);
      }
      const parts = before.partsOf(topic, branch);
      this.noteCallouts(topic, [new Space(branch.first), ...parts]);
      before.assemble(topic, branch, parts);
    }
  }

  /**
   * Finds the callouts that stand as typed. None when the topic was just folded or unfolded: its subtopics and callouts were
   * placed for each other before.
   */
  private noteCallouts(topic: Topic, standing: Space[]): void {
    if (this.past.isFolded(topic) !== NOW.isFolded(topic)) return;
    for (const callout of this.former.calloutsOf(topic)) {
      const space = this.before.spaceOf(callout);
      const way = wayToTyped(space, standing);
      if (Math.abs(way) <= TYPED_TOLERANCE) this.typedCallouts.set(callout, way);
      standing.push(space);
    }
  }

  moves(): Map<Topic, Point> {
    const concerned = branchesWithCallouts(this.roots, (topic) => this.concerned.has(topic));
    // From the leaves up: each branch first makes room inside, then its neighbours make room for it.
    for (const topic of concerned.toReversed())
      if (directlyBelow(topic).length > 0 || !topic.parentTopic) this.arrange(topic);
    this.separateTrees();

    // Branches without changes move as one piece, so only their topmost topics are listed.
    const moves = new Map<Topic, Point>();
    for (const topic of [...this.roots, ...concerned.flatMap(directlyBelow)]) {
      if (!this.now.known(topic)) continue;
      const { parentTopic: host } = topic;
      // Hidden subtopics are no part of their collapsed topic's space: they were arranged beside it before it moved.
      const isHidden = host?.isVisible && !topic.isVisible;
      const start = isHidden ? this.boxNow(host).LT.minus(host.box.position) : host && this.wayOf(host);
      const way = this.wayOf(topic).minus(start ?? new Point());
      if (Math.abs(way.x) + Math.abs(way.y) > NOISE) moves.set(topic, way);
    }
    return moves;
  }

  /** How far a topic has gone so far: by itself, or with the branch in which it stands. */
  private wayOf(topic: Topic): Point {
    for (let each: Topic | null = topic; each; each = each.parentTopic) {
      const first = this.now.known(each)?.first;
      if (first) return first.LT.minus(each.box.position);
    }
    return new Point();
  }

  private readonly boxNow = (topic: Topic): Rect => {
    const box = boxOf(topic);
    // A topic grows away from its parent.
    if (this.past.changeOf(topic) === Change.changed && growsLeft(topic, this.past.boxBeforeGrowth))
      box.x += this.past.boxBeforeGrowth(topic).right - box.right;
    return box;
  };

  /** Makes room among all that hangs on a topic, and takes it into the topic's branch. */
  private arrange(topic: Topic): void {
    const branch = this.now.spaceOf(topic);
    const own = new Space(branch.first, branch.change);
    this.separateSubtopics(topic, own);
    const parts = this.now.partsOf(topic);
    this.separateCallouts(this.present.calloutsOf(topic), [own, ...parts]);
    this.now.assemble(topic, branch, parts);
  }

  private separateSubtopics(topic: Topic, own: Space): void {
    const { first: box } = own;
    const { width } = this.past.boxOf(topic);
    const isLeft = growsLeft(topic, this.past.boxBeforeGrowth);
    const host = new Rect(isLeft ? box.right - width : box.x, box.y, width, box.height);
    const subtopics = this.present.childrenOf(topic);
    const sides = sidesOf(subtopics, host, this.now.boxOf);
    // Branches that were beside the topic before it grew move along with its edge.
    const way = new Point(isLeft ? box.left - host.left : box.right - host.right, 0);
    for (const branch of concat(subtopics, this.across.besideHost(topic)).map(this.now.spaceOf))
      if (isLeft ? branch.first.right <= host.left : branch.first.left >= host.right) branch.moveBy(way);
    for (const [side, across] of sides) this.keepColumn(topic, this.now.othersAt(own, across), side);
  }

  /** Earlier callouts are nearer to their host, and get their places first. `standing` begins with the host. */
  private separateCallouts(callouts: readonly Topic[], standing: Space[]): void {
    const [host] = standing;
    for (const callout of callouts) {
      const space = this.now.spaceOf(callout);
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

  /** Topics that stood as typed do so again. */
  private keepColumn(topic: Topic, others: Others, side: readonly Topic[]): void {
    const { past, now } = this;
    const [own] = others;
    const isByMany = side.some((child) => this.level.has(child));
    const level = this.levelOf(topic, side, isByMany);
    const stoodOf = (child: Topic) => (past.wasThere(child) ? this.stood.get(child) : undefined);
    const hasOld = side.some(stoodOf);
    // Two kinds of topics are set as typed anyway: those that several users have moved at once, as each kept only the steps they
    // knew, and those from elsewhere on the map, as they were placed before the gap that they left was closed.
    const mustStep = (child: Topic) => isByMany || (hasOld && past.hasArrived(child));
    const column = side.map((child) => ({
      branch: now.spaceOf(child),
      step: mustStep(child) ? TYPED : stoodOf(child),
    }));
    keepSteps(topic, others, column);
    if (level !== undefined)
      this.bringLevel(own, side.map(now.spaceOf), level - sideOffset(topic, side, now.boxOf));
  }

  /** The offset that the side should have, as measured by `sideOffset`; undefined where a user has arranged the side. */
  private levelOf(topic: Topic, side: readonly Topic[], isByMany: boolean): number | undefined {
    // Topics that were moved within the side count, too.
    const hungHere = side.filter((child) => this.past.parentOf(child) === topic);
    const known = hungHere.find((child) => this.stood.has(child));
    if (known) return !this.leaning.has(known) || (isByMany && !isRoot(topic)) ? 0 : undefined;
    // The command that made a new side has placed it, unless its topics came one by one and have left it off-centre.
    const placed = sideOffset(topic, side, this.now.boxOf);
    return isRoot(topic) || Math.abs(placed) <= PLACED ? placed : 0;
  }

  /** Moves a side as a whole until it is level with the topic again, unless it would then cover the topic. */
  private bringLevel(own: Space, branches: readonly Space[], offset: number): void {
    const way = Math.trunc(offset / GRID) * GRID;
    if (way === 0) return;
    // Moving a space marks it as changed. So the way is tried out by moving a copy of the topic the other way.
    const host = new Space(own.first.getCopy());
    host.moveBy(new Point(0, -way));
    if (branches.some((branch) => branch.isInTheWayOf(host))) return;
    for (const branch of branches) branch.moveBy(new Point(0, way));
  }

  /** Of two trees that meet, the lighter one moves. New ones weigh nothing, the central one weighs most, others by their area. */
  private weightOf(root: Topic): number {
    if (root.isCentral) return Number.POSITIVE_INFINITY;
    if (this.past.isNew(root)) return 0;
    const { around, change } = this.now.spaceOf(root);
    return around.width * around.height * (change ? HELD : 1);
  }

  /** A tree that is at none of its remembered places was moved by a user, so it starts with a new original place. */
  private spotsOf(root: Topic): TreeSpots {
    const { position: LT } = root.box;
    const known = this.spotsByTree.get(root.id);
    if (known?.spots.some((spot) => isStillAt(spot, LT))) return known;
    return { spots: [LT], isPlacedByUser: !this.past.isPlaced(root) };
  }

  /** Returns a test for roots that were in a visible boundary of another tree before anything has grown. */
  private boundaryTest(): (root: Topic) => boolean {
    const shown = this.map.boundaries.filter(
      ({ isVisible, outline }) => isVisible && outline.outer.length > 0,
    );
    const areas = shown.map((boundary) => ({ boundary, area: Rect.around(...boundary.outline.outer) }));
    return (root) => {
      const box = this.past.boxOf(root);
      return areas.some(
        ({ boundary, area }) => area.isIntersecting(box) && !withDependencies([boundary]).has(root),
      );
    };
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

  /** Moves trees apart that meet. The heaviest is placed first, and the lighter ones give way. */
  private separateTrees(): void {
    const shown = this.roots.filter(({ isVisible, isCallout }) => isVisible && !isCallout);
    const trees = shown.map(this.now.spaceOf);
    const isInBoundary = this.boundaryTest();
    const standing = new PlaceIndex<Space>();
    let seekers = 0;
    for (const root of shown.sort((a, b) => this.weightOf(b) - this.weightOf(a))) {
      const tree = this.now.spaceOf(root);
      const { spots, isPlacedByUser } = this.spotsOf(root);
      tree.isPlacedByUser = isPlacedByUser;
      tree.isInBoundary = isInBoundary(root);
      const isBack = this.goBack(tree, spots, trees);
      const area = tree.around.grownBy(MARGIN.branch);
      const near = standing.candidates((run) => area.isIntersecting(run));
      if (!isBack && near.some((other) => tree.isMetBy(other))) {
        seekers++;
        const others = trees.filter((other) => other !== tree);
        tree.moveBy(
          seekers > MOST_SEEKERS
            ? new Point(0, standing.bottom + MARGIN.branch - tree.around.top)
            : tree.nearestWayOut(others, isPlacedByUser ? ['down', 'up', 'right', 'left'] : ['down', 'up']),
        );
      }
      const { LT } = tree.first;
      const isKnown = spots.some((spot) => isStillAt(spot, LT));
      this.spotsByTree.set(root.id, {
        isPlacedByUser,
        spots: isKnown ? spots : [...spots.slice(0, MOST_SPOTS), LT],
      });
      standing.add(tree);
    }
  }
}

/** The sides of a topic that have subtopics, each with the subtopics on the opposite side. */
function sidesOf(children: readonly Topic[], host: Rect, boxAt: (child: Topic) => Rect) {
  const [left, right]: [Topic[], Topic[]] = [[], []];
  for (const child of children) (isLeftOf(boxAt(child), host) ? left : right).push(child);
  return [[left, right] as const, [right, left] as const].filter(([side]) => side.length > 0);
}

/** How much further out a callout would be as typed: clear of its host, which is the first in `standing`, and of the rest. */
function wayToTyped(callout: Space, standing: readonly Space[]): number {
  const [host = callout] = standing;
  const start = STEP.callout - Math.abs(middleY(callout.first) - middleY(host.first));
  return callout.wayBeyond(standing, wayFrom(host, callout), start, BESIDE_CALLOUT);
}

const wayFrom = (middle: Space, { first }: Space) => (middleY(first) < middleY(middle.first) ? 'up' : 'down');
