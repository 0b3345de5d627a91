/**
 * Moves neighbours aside where a change would make topics cover each other, each branch as one piece. The map is never laid out
 * as a whole, since users arrange it as they like. A "default place" is where the editor puts a new topic.
 */
import { GRID } from '../../../foundation/geometry/coordinates.ts';
import { isThroughOrAround } from '../../../foundation/geometry/hull.ts';
import { Point } from '../../../foundation/geometry/point.ts';
import { passesThrough } from '../../../foundation/geometry/polyline.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import type { Guid } from '../../../foundation/guid.ts';
import { isAlive, isTopic } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { boxOf } from '../measures/boxOf.ts';
import { growsLeft, isLeftOf } from '../measures/growsLeft.ts';
import { PlaceIndex } from '../measures/placeIndex.ts';
import { tieLine } from '../measures/tieBox.ts';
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
import { isRoot, isSideCentered, STEP, sideOffset } from './column.ts';
import { Change, Footprint, isStillAt } from './footprint.ts';
import {
  DEFAULT_STEP,
  DEFAULT_TOLERANCE,
  keepSteps,
  middleY,
  NOISE,
  type Others,
  type Step,
  stepsOf,
} from './keepSteps.ts';
import type { Past } from './past.ts';
import { type Aside, SingleSubtopic, singleSubtopicOf } from './singleSubtopic.ts';
import { SubtopicsAcross } from './subtopicsAcross.ts';

/** How near callouts stand to the subtopics beside them. */
const CALLOUT_GAP = 8;

/** How many earlier places of a tree are remembered. It returns to the first one that is free. */
export const MAX_SPOTS = 8;

/** Where two trees meet, the smaller one moves. A tree that was just changed counts as this many times larger. */
const JUST_CHANGED_WEIGHT = 4;

/** At most this many overlapping trees search for the nearest free place, which is slow. The rest go below all others. */
const MAX_SEARCHES = 100;

/** A new side that is at most this far from being centred on its topic stays where it was placed. */
const OFF_CENTER_ALLOWED = 12;

/** The subtopics of columns that several users have changed at the same time, and that were centred on their topic before. */
type ChangedByMany = ReadonlySet<Topic>;

/**
 * Returns how far branches have to move so that changed topics cover nothing. A branch also moves along with that of its parent;
 * its own distance comes on top of that.
 */
export function makeRoom(
  map: MindMap,
  past: Past,
  {
    changedByMany = new Set(),
    spotsByTree = new Map(),
  }: { changedByMany?: ChangedByMany; spotsByTree?: SpotsByTree } = {},
): Map<Topic, Point> {
  const takesRoom = ([topic, change]: readonly [Topic, Change]) => change !== Change.none && isAlive(topic);
  if (![...past.changes].some(takesRoom)) return new Map();
  return new RoomMaker(map, past, changedByMany, spotsByTree).moves();
}

/** Remembered places of trees, by the identifier of the root. */
export type SpotsByTree = Map<Guid, TreeSpots>;

interface TreeSpots {
  /** Top left corners of the root so far, its original place first. */
  readonly spots: readonly Point[];
  /** The original place was chosen by a user, not by the program, and no line has come since that runs through it. */
  readonly isPlacedByUser: boolean;
  /** Set while the only subtopic stands aside. */
  readonly aside?: Aside | undefined;
}

class RoomMaker {
  readonly #roots: readonly Topic[];
  /** The changed topics with all their present and former ancestors. */
  readonly #affected: Map<Topic, Change>;
  readonly #branchesBefore: Branches;
  readonly #stepsBefore = new Map<Topic, Step>();
  /** Subtopics whose side was not centred on their topic. */
  readonly #offCenter = new Set<Topic>();
  /** Callouts that were at their default places, with the small distance by which they were off. */
  readonly #defaultCallouts = new Map<Topic, number>();
  readonly #branchesNow: Branches;
  readonly #across: SubtopicsAcross;
  /** The map before and after the change. */
  readonly #treeBefore: TreeState;
  readonly #treeNow: TreeState;

  constructor(
    private readonly map: MindMap,
    private readonly past: Past,
    private readonly changedByMany: ChangedByMany,
    private readonly spotsByTree: SpotsByTree,
  ) {
    const onLines = [...map.relationships, ...map.boundaries].flatMap(({ callouts }) => callouts);
    this.#roots = [...rootsOf(map), ...onLines];
    this.#affected = new Map(past.changes);
    // The loop also reaches the topics that it adds, and so all ancestors.
    for (const topic of this.#affected.keys())
      for (const host of [topic.parent, past.parentOf(topic)])
        if (host && isTopic(host)) this.#affected.set(host, past.changeOf(host));
    // Reversed, so that the ancestors that were just added come first.
    this.#across = new SubtopicsAcross([...this.#affected.keys()].reverse(), past.boxBeforeGrowth);
    for (const topic of this.#across.topics)
      for (const host of ancestorsOf(topic)) this.#affected.set(host, past.changeOf(host));
    this.#treeBefore = this.#across.asCallouts(past);
    this.#treeNow = this.#across.asCallouts({ ...NOW, boxOf: this.#boxNow });
    this.#branchesNow = new Branches(this.#treeNow, this.#affected);
    this.#branchesBefore = new Branches(this.#treeBefore, this.#affected, this.#branchesNow);
    this.#readFormerSteps();
  }

  /** Finds out how subtopics stood before the change. Goes from the leaves up, since a branch includes those below it. */
  #readFormerSteps(): void {
    const { past } = this;
    const treeBefore = this.#treeBefore;
    const affected = this.#affected;
    const branchesBefore = this.#branchesBefore;
    const roots = [...affected.keys()].filter((topic) => !isTopic(past.parentOf(topic)));
    const below = (topic: Topic) => concat(treeBefore.childrenOf(topic), treeBefore.calloutsOf(topic));
    const downwards = preOrder(roots, below, (topic) => affected.has(topic));
    // Most topics have nothing below them.
    for (const topic of downwards.reverse().filter((each) => below(each).length > 0)) {
      const branch = branchesBefore.footprintOf(topic);
      for (const [side, opposite] of sidesOf(
        treeBefore.childrenOf(topic),
        branch.mainBox,
        branchesBefore.boxOf,
      )) {
        const isCentered = isSideCentered(topic, side, branchesBefore.boxOf);
        // Where the user has arranged the side, topics that have left it are ignored, so that their gap stays.
        const column = isCentered ? side : side.filter(({ parent }) => parent === topic);
        const others = branchesBefore.othersAt(new Footprint(branch.mainBox), opposite);
        const steps = stepsOf(topic, others, column, branchesBefore.footprintOf);
        for (const [child, step] of steps) this.#stepsBefore.set(child, step);
        if (!isCentered) for (const child of column) this.#offCenter.add(child);
      }
      const parts = branchesBefore.partsOf(topic, branch);
      this.#noteCallouts(topic, [new Footprint(branch.mainBox), ...parts]);
      branchesBefore.assemble(topic, branch, parts);
    }
  }

  /**
   * Finds the callouts that were at their default places. None when the topic was just folded or unfolded: its subtopics and
   * callouts were placed for each other before.
   */
  #noteCallouts(topic: Topic, placed: Footprint[]): void {
    if (this.past.isFolded(topic) !== NOW.isFolded(topic)) return;
    for (const callout of this.#treeBefore.calloutsOf(topic)) {
      const footprint = this.#branchesBefore.footprintOf(callout);
      const offset = distanceToDefault(footprint, placed);
      if (Math.abs(offset) <= DEFAULT_TOLERANCE) this.#defaultCallouts.set(callout, offset);
      placed.push(footprint);
    }
  }

  moves(): Map<Topic, Point> {
    const affected = branchesWithCallouts(this.#roots, (topic) => this.#affected.has(topic));
    // From the leaves up: each branch first makes room inside, then its neighbours make room for it.
    for (const topic of affected.toReversed())
      if (directlyBelow(topic).length > 0 || !topic.parentTopic) this.#arrange(topic);
    this.#separateTrees();

    // Branches without changes move as one piece, so only their topmost topics are listed.
    const moves = new Map<Topic, Point>();
    for (const topic of [...this.#roots, ...affected.flatMap(directlyBelow)]) {
      if (!this.#branchesNow.knownFootprintOf(topic)) continue;
      const { parentTopic: host } = topic;
      // Hidden subtopics are no part of their collapsed topic's footprint: they were arranged beside it before it moved.
      const isHidden = host?.isVisible && !topic.isVisible;
      const hostOffset = isHidden
        ? this.#boxNow(host).topLeft.minus(host.box.position)
        : host && this.#offsetOf(host);
      const offset = this.#offsetOf(topic).minus(hostOffset ?? new Point());
      if (Math.abs(offset.x) + Math.abs(offset.y) > NOISE) moves.set(topic, offset);
    }
    return moves;
  }

  /** How far a topic has gone so far: by itself, or with the branch in which it stands. */
  #offsetOf(topic: Topic): Point {
    for (let each: Topic | null = topic; each; each = each.parentTopic) {
      const mainBox = this.#branchesNow.knownFootprintOf(each)?.mainBox;
      if (mainBox) return mainBox.topLeft.minus(each.box.position);
    }
    return new Point();
  }

  readonly #boxNow = (topic: Topic): Rect => {
    const box = boxOf(topic);
    // A topic grows away from its parent.
    if (this.past.changeOf(topic) === Change.changed && growsLeft(topic, this.past.boxBeforeGrowth))
      box.x += this.past.boxBeforeGrowth(topic).right - box.right;
    return box;
  };

  /** Makes room among all that hangs on a topic, and takes it into the topic's branch. */
  #arrange(topic: Topic): void {
    const branch = this.#branchesNow.footprintOf(topic);
    const own = new Footprint(branch.mainBox, branch.change);
    this.#separateSubtopics(topic, own);
    const parts = this.#branchesNow.partsOf(topic);
    this.#separateCallouts(this.#treeNow.calloutsOf(topic), [own, ...parts]);
    this.#branchesNow.assemble(topic, branch, parts);
  }

  #separateSubtopics(topic: Topic, own: Footprint): void {
    const { mainBox: box } = own;
    const { width } = this.past.boxOf(topic);
    const isLeft = growsLeft(topic, this.past.boxBeforeGrowth);
    const before = new Rect(isLeft ? box.right - width : box.x, box.y, width, box.height);
    const subtopics = this.#treeNow.childrenOf(topic);
    const sides = sidesOf(subtopics, before, this.#branchesNow.boxOf);
    // Branches that were beside the topic before it grew move along with its edge.
    const offset = new Point(isLeft ? box.left - before.left : box.right - before.right, 0);
    for (const branch of concat(subtopics, this.#across.besideHost(topic)).map(this.#branchesNow.footprintOf))
      if (isLeft ? branch.mainBox.right <= before.left : branch.mainBox.left >= before.right)
        branch.moveBy(offset);
    for (const [side, opposite] of sides)
      this.#keepColumn(topic, this.#branchesNow.othersAt(own, opposite), side);
  }

  /** Earlier callouts are nearer to their host, and get their places first. `placed` begins with the host. */
  #separateCallouts(callouts: readonly Topic[], placed: Footprint[]): void {
    const [host] = placed;
    for (const callout of callouts) {
      const footprint = this.#branchesNow.footprintOf(callout);
      const offBefore = this.past.hadSameParent(callout) ? this.#defaultCallouts.get(callout) : undefined;
      if (host && offBefore !== undefined) {
        const offset = distanceToDefault(footprint, placed) - offBefore;
        if (Math.abs(offset) > NOISE)
          footprint.moveBy(new Point(0, directionFrom(host, footprint) === 'up' ? -offset : offset));
      } else if (host && placed.some((other) => footprint.collidesWith(other))) {
        footprint.moveBy(footprint.offsetToClear(placed, directionFrom(host, footprint), CALLOUT_GAP));
      }
      placed.push(footprint);
    }
  }

  /** Topics that were at their default places return there. */
  #keepColumn(topic: Topic, others: Others, side: readonly Topic[]): void {
    const { past } = this;
    const branchesNow = this.#branchesNow;
    const [own] = others;
    const isByManyUsers = side.some((child) => this.changedByMany.has(child));
    const wanted = this.#wantedOffset(topic, side, isByManyUsers);
    const stepBefore = (child: Topic) =>
      past.hadSameParent(child) ? this.#stepsBefore.get(child) : undefined;
    const isOldSide = side.some(stepBefore);
    // Two kinds of topics go to their default places anyway: those that several users have moved at once, as each kept only the
    // steps they knew, and those from elsewhere on the map, as they were placed before the gap that they left was closed.
    const takesDefaultStep = (child: Topic) => isByManyUsers || (isOldSide && past.hasMovedHere(child));
    const column = side.map((child) => ({
      branch: branchesNow.footprintOf(child),
      step: takesDefaultStep(child) ? DEFAULT_STEP : stepBefore(child),
    }));
    keepSteps(topic, others, column);
    if (wanted !== undefined)
      this.#recenter(
        own,
        side.map(branchesNow.footprintOf),
        wanted - sideOffset(topic, side, branchesNow.boxOf),
      );
  }

  /** The offset that the side should have, as measured by `sideOffset`; undefined where a user has arranged the side. */
  #wantedOffset(topic: Topic, side: readonly Topic[], isByManyUsers: boolean): number | undefined {
    // Topics that were moved within the side count, too.
    const keptHere = side.filter((child) => this.past.parentOf(child) === topic);
    const known = keptHere.find((child) => this.#stepsBefore.has(child));
    if (known) return !this.#offCenter.has(known) || (isByManyUsers && !isRoot(topic)) ? 0 : undefined;
    // The command that made a new side has placed it, unless its topics came one by one and have left it off-centre.
    const placed = sideOffset(topic, side, this.#branchesNow.boxOf);
    return isRoot(topic) || Math.abs(placed) <= OFF_CENTER_ALLOWED ? placed : 0;
  }

  /** Moves a side as a whole until it is centred on the topic again, unless it would then cover the topic. */
  #recenter(own: Footprint, branches: readonly Footprint[], offset: number): void {
    const shift = Math.trunc(offset / GRID) * GRID;
    if (shift === 0) return;
    // Moving a footprint marks it as changed. So the move is tried out by moving a copy of the topic in the other direction.
    const host = new Footprint(own.mainBox.getCopy());
    host.moveBy(new Point(0, -shift));
    if (branches.some((branch) => branch.collidesWith(host))) return;
    for (const branch of branches) branch.moveBy(new Point(0, shift));
  }

  /** Of two trees that meet, the lighter one moves. New ones weigh nothing, the central one weighs most, others by their area. */
  #weightOf(root: Topic): number {
    if (root.isCentral) return Number.POSITIVE_INFINITY;
    if (this.past.isNew(root)) return 0;
    const { bounds, change } = this.#branchesNow.footprintOf(root);
    return bounds.width * bounds.height * (change ? JUST_CHANGED_WEIGHT : 1);
  }

  /** A tree that is at none of its remembered places was moved by a user, so it starts with a new original place. */
  #spotsOf(root: Topic): TreeSpots {
    const { position: topLeft } = root.box;
    const known = this.spotsByTree.get(root.id);
    if (known?.spots.some((spot) => isStillAt(spot, topLeft))) return known;
    return { spots: [topLeft], isPlacedByUser: !this.past.isPlacedByProgram(root), aside: known?.aside };
  }

  /** Returns a test for roots that were in a visible boundary of another tree before the change, or on its line. */
  #startedInBoundary(): (root: Topic) => boolean {
    const shown = this.map.boundaries.filter(
      (each) => each.isVisible && each.outline.outer.length > 0 && this.past.hadBoundary(each),
    );
    const areas = shown.map((boundary) => ({ boundary, area: Rect.around(...boundary.outline.outer) }));
    return (root) => {
      const box = this.past.boxOf(root);
      return areas.some(
        ({ boundary, area }) =>
          area.isIntersecting(box) &&
          isThroughOrAround(boundary.outline.outer, box) &&
          !withDependencies([boundary]).has(root),
      );
    };
  }

  /**
   * Returns a test for roots that look attached to another tree, as the line to a new or moved subtopic there runs through them.
   * Lines on which they stood before don't count.
   */
  #crossedByNewLine(): (root: Topic) => boolean {
    const { past } = this;
    const { boxOf: boxNow, footprintOf } = this.#branchesNow;
    const hasMoved = (child: Topic) => child.isVisible && footprintOf(child).ownChange === Change.changed;
    const lines = [...this.#affected.keys()].flatMap((host) =>
      this.#treeNow
        .childrenOf(host)
        .filter(hasMoved)
        .map((child) => ({
          host,
          now: tieLine(host, boxNow(host), boxNow(child)),
          before: past.hadSameParent(child) ? tieLine(host, past.boxOf(host), past.boxOf(child)) : [],
        })),
    );
    return (root) => {
      const box = boxOf(root);
      return lines.some(
        ({ host, now, before }) => host !== root && passesThrough(now, box) && !passesThrough(before, box),
      );
    };
  }

  /** A tree that has gone aside comes back when there is room again. */
  #returnToSpot(tree: Footprint, spots: readonly Point[], trees: readonly Footprint[]): boolean {
    if (spots.length < 2) return false;
    const { topLeft } = tree.mainBox;
    const hasReturned = spots.some((spot) => {
      tree.moveTo(spot);
      return !trees.some((other) => other !== tree && tree.partsCollideWith(other));
    });
    if (!hasReturned) tree.moveTo(topLeft);
    return hasReturned;
  }

  /** The only subtopic of a root, if it has changed, or stands aside and its topic has changed. */
  #changedSubtopic(root: Topic, aside: Aside | undefined): SingleSubtopic | undefined {
    const { past } = this;
    const topic = singleSubtopicOf(root);
    const hasChanged = topic && past.changeOf(topic) === Change.changed;
    if (!topic || !(hasChanged || (aside && this.#affected.has(root)))) return undefined;
    const isCentered = !this.#offCenter.has(topic);
    const before = { host: past.boxOf(root), box: past.boxOf(topic), isCentered };
    return new SingleSubtopic(root, topic, this.#branchesNow, before, aside, hasChanged ?? false);
  }

  /** Moves trees apart that meet. The heaviest is placed first, and the lighter ones give way. */
  #separateTrees(): void {
    const shown = this.#roots.filter(({ isVisible, isCallout }) => isVisible && !isCallout);
    const trees = shown.map(this.#branchesNow.footprintOf);
    const isInBoundary = this.#startedInBoundary();
    const isNewlyCrossed = this.#crossedByNewLine();
    const placed = new PlaceIndex<Footprint>();
    let searches = 0;
    for (const root of shown.sort((a, b) => this.#weightOf(b) - this.#weightOf(a))) {
      const tree = this.#branchesNow.footprintOf(root);
      const { spots, aside, ...known } = this.#spotsOf(root);
      // Only what the program has placed gives way to lines, so such a tree counts as that from now on.
      const isPlacedByUser = known.isPlacedByUser && !isNewlyCrossed(root);
      tree.isPlacedByUser = isPlacedByUser;
      tree.isInBoundary = isInBoundary(root);
      const subtopic = isPlacedByUser ? this.#changedSubtopic(root, aside) : undefined;
      const hasReturned = this.#returnToSpot(tree, spots, trees);
      const area = tree.bounds.grownBy(MARGIN.branch);
      const near = placed.candidates((run) => area.isIntersecting(run));
      const isInTheWay = () =>
        near.some((other) => tree.partsCollideWith(other)) || subtopic?.hasLostPlace(trees);
      if (!hasReturned && isInTheWay()) {
        searches++;
        const others = trees.filter((other) => other !== tree);
        if (searches > MAX_SEARCHES)
          tree.moveBy(new Point(0, placed.bottom + MARGIN.branch - tree.bounds.top));
        else if (!subtopic?.goAside(others))
          tree.moveBy(
            tree.shortestOffsetToClear(
              others,
              isPlacedByUser ? ['down', 'up', 'right', 'left'] : ['down', 'up'],
            ),
          );
      }
      const { topLeft } = tree.mainBox;
      const isKnown = spots.some((spot) => isStillAt(spot, topLeft));
      this.spotsByTree.set(root.id, {
        isPlacedByUser,
        aside: subtopic ? subtopic.aside : aside,
        spots: isKnown ? spots : [...spots.slice(0, MAX_SPOTS), topLeft],
      });
      placed.add(tree);
    }
  }
}

/** The sides of a topic that have subtopics, each with the subtopics on the opposite side. */
function sidesOf(children: readonly Topic[], host: Rect, boxAt: (child: Topic) => Rect) {
  const [left, right]: [Topic[], Topic[]] = [[], []];
  for (const child of children) (isLeftOf(boxAt(child), host) ? left : right).push(child);
  return [[left, right] as const, [right, left] as const].filter(([side]) => side.length > 0);
}

/** How much further out the default place of a callout is: clear of its host, which is the first in `placed`, and of the rest. */
function distanceToDefault(callout: Footprint, placed: readonly Footprint[]): number {
  const [host = callout] = placed;
  const start = STEP.callout - Math.abs(middleY(callout.mainBox) - middleY(host.mainBox));
  return callout.distanceBeyond(placed, directionFrom(host, callout), start, CALLOUT_GAP);
}

const directionFrom = (middle: Footprint, { mainBox }: Footprint) =>
  middleY(mainBox) < middleY(middle.mainBox) ? 'up' : 'down';
