/**
 * Moves trees apart that meet. What somebody has put somewhere stays there. Only where it would be covered, it makes room, just as much
 * as needed: floating topics below a text go down in their order, and come back when there is room again.
 */
import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { PlaceIndex } from '../measures/placeIndex.ts';
import type { ChangedMap } from './changedMap.ts';
import { MARGIN, middleY } from './column.ts';
import { Change, type Footprint, isSameHeight, isSamePlace, MIN_GAP, overlapInX } from './footprint.ts';
import { moveIfFree } from './homes.ts';
import { SingleSubtopic, singleSubtopicOf } from './singleSubtopic.ts';

/** At most this many overlapping trees search for the nearest free place, which is slow. The rest go below all others. */
const MAX_SEARCHES = 100;

export function separateTrees(changed: ChangedMap): void {
  const { shownTrees } = changed;
  const trees = new Trees(changed, shownTrees.map(changed.branches.footprintOf));
  const ranks = ranksOf(shownTrees, changed);
  const rank = (root: Topic) => ranks.get(root) ?? 0;
  trees.comeBackInRows(shownTrees);
  for (const root of shownTrees.toSorted((a, b) => rank(a) - rank(b))) trees.place(root);
}

/**
 * Trees give way to those with a lower rank: mostly to those above them. One that has grown also comes before those beside it, and one that
 * was dropped on two others between them. What the program has placed gives way to all.
 */
function rankOf(root: Topic, { past, branches }: ChangedMap): number {
  if (root.isCentral) return -Number.MAX_VALUE;
  const arrival = past.arrivalOf(root);
  if (past.isPlacedByProgram(root)) return Number.MAX_VALUE;
  const { mainBox, change } = branches.footprintOf(root);
  // One that has gone up may have passed others, which still belong above it.
  const wayDown = arrival ? 0 : Math.max(0, root.map.homes.wayHome(root).y);
  return wayDown + (change === Change.none || arrival ? middleY(mainBox) : mainBox.top);
}

/**
 * What has grown or was put among the subtopics of another tree comes after that, so that a few words there don't move all of it. So does
 * what stands where subtopics are unfolded.
 */
function ranksOf(roots: readonly Topic[], changed: ChangedMap): ReadonlyMap<Topic, number> {
  const { footprintOf } = changed.branches;
  const branches = roots.filter(({ children }) => children.length > 0);
  const unfolded = branches.filter((root) => footprintOf(root).change === Change.shown);
  const rankAmong = (root: Topic) => {
    const { mainBox, change } = footprintOf(root);
    const around = (change === Change.none ? unfolded : branches).filter((other) => {
      const tree = footprintOf(other);
      return tree.bounds.isIntersecting(mainBox) && !overlapInX(tree.mainBox, mainBox);
    });
    return Math.max(rankOf(root, changed), ...around.map((other) => rankOf(other, changed) + 1));
  };
  return new Map(roots.map((root) => [root, root.isCentral ? rankOf(root, changed) : rankAmong(root)]));
}

class Trees {
  /** The trees that have their places already. */
  readonly #placed = new PlaceIndex<Footprint>();
  readonly #roots = new Map<Footprint, Topic>();
  #searches = 0;

  constructor(
    private readonly changed: ChangedMap,
    private readonly all: readonly Footprint[],
  ) {}

  /** What has gone to the side comes back before all others, in the order in which it stands there. */
  comeBackInRows(roots: readonly Topic[]): void {
    const aside = roots.flatMap((root) => {
      const tree = this.changed.branches.footprintOf(root);
      const home = root.map.homes.of(root)?.place;
      const now = tree.mainBox.topLeft;
      if (!home || !isSameHeight(home, now)) return [];
      return { tree, home, order: home.x < now.x ? now.x : -now.x };
    });
    aside.sort((one, other) => one.order - other.order);
    for (const { tree, home } of aside) this.#comeBack(tree, home, home);
  }

  /** Finds a place for a tree that is clear of those before it. */
  place(root: Topic): void {
    const { past, branches } = this.changed;
    const { homes } = root.map;
    const tree = branches.footprintOf(root);
    const arrival = past.arrivalOf(root);
    const isPlacedByProgram = past.isPlacedByProgram(root);
    // Others in its row may have pushed it aside already.
    const place = homes.of(root)?.place ?? this.changed.treeNow.boxAt(root).topLeft;
    const isFree = () => !this.all.some((other) => other !== tree && tree.partsCollideWith(other));
    // An unchanged tree moves as one piece.
    const canMoveSubtopic = tree.mayStandOnLines && this.changed.affected.has(root);
    const topic = canMoveSubtopic ? singleSubtopicOf(root) : undefined;
    const hasChanged = topic !== undefined && past.changeOf(topic) === Change.changed;
    const subtopic = topic && new SingleSubtopic(root, topic, branches, hasChanged);
    const above = isPlacedByProgram ? [] : this.#placedAbove(root, tree, place.y);
    const bottom = Math.max(...above.map(({ mainBox }) => mainBox.bottom));
    // At home, or below those that stood above it.
    const start = new Point(place.x, Math.max(place.y, bottom + MIN_GAP));
    const hasComeBack =
      subtopic?.comeBack(isFree) || (!isPlacedByProgram && this.#comeBack(tree, place, start));
    // It also goes below those that stood above it where nothing is in its way, so that they keep their order.
    if (!hasComeBack && (bottom > tree.mainBox.top || this.#inTheWayOf(tree).length > 0)) {
      if (!subtopic?.goAside(this.#othersThan(tree), isFree)) {
        tree.moveTo(start);
        if (isPlacedByProgram) this.#goToFreePlace(tree);
        else this.#goAside(root, tree, above, isFree);
      }
    }
    this.#placed.add(tree);
    this.#roots.set(tree, root);
    // Whoever has just put it here has seen where it came to stand, and expects it there from now on.
    const home = arrival ? tree.mainBox.topLeft : place;
    homes.set(root, { place: home, isClearOfLines: !tree.mayStandOnLines }, branches.movedBox);
    subtopic?.noteHome();
  }

  #othersThan(tree: Footprint): Footprint[] {
    return this.all.filter((other) => other !== tree);
  }

  /** Floating trees that stood above this one, in its column and not beside it, and reach further down than `top`. */
  #placedAbove(root: Topic, { mainBox, bounds, ownChange }: Footprint, top: number): Footprint[] {
    const { boxBeforeGrowth } = this.changed.past;
    const before = boxBeforeGrowth(root);
    // Its subtopics may stand higher than its text.
    const branchTop = top + bounds.top - mainBox.top;
    const areInLine = (one: Rect, other: Rect) => one.left < other.right && other.left < one.right;
    // Somebody has put one on the other, and nothing has happened to them since.
    const overlapAsBefore = (other: Footprint) =>
      ownChange === Change.none && other.ownChange === Change.none && other.mainBox.isIntersecting(mainBox);
    return this.#placed
      .candidates(({ bottom }) => bottom + MIN_GAP > branchTop)
      .filter((tree) => {
        const other = this.#roots.get(tree);
        // A tree whose text stands beside the subtopics of this one is above it only if it reaches down to its text.
        const end = tree.mainBox.bottom <= branchTop ? branchTop : top;
        if (!other?.isFloating || tree.bounds.bottom + MIN_GAP <= end || overlapAsBefore(tree)) return false;
        const otherBefore = boxBeforeGrowth(other);
        const stoodInLine = areInLine(otherBefore, before) && otherBefore.top < before.bottom;
        return stoodInLine && areInLine(tree.mainBox, mainBox);
      });
  }

  #inTheWayOf(tree: Footprint): Footprint[] {
    const area = tree.bounds.grownBy(MARGIN.branch);
    const near = this.#placed.candidates((run) => area.isIntersecting(run));
    return near.filter((other) => tree.partsCollideWith(other));
  }

  /** Goes as near to its home as nobody has to move. Returns false if it stays. */
  #comeBack(tree: Footprint, home: Point, start: Point): boolean {
    const now = tree.mainBox.topLeft;
    if (isSamePlace(now, start) || now.distanceTo(home) <= start.distanceTo(home)) return false;
    tree.moveTo(start);
    // It only goes to places that are nearer than the present one.
    const area = tree.bounds.grownBy(now.distanceTo(home) + MARGIN.branch);
    const others = this.#othersThan(tree).filter(({ bounds }) => area.isIntersecting(bounds));
    // Where a user has put it, it may stand closer to others than what goes aside.
    if (!others.some((other) => tree.partsCollideWith(other))) return true;
    // By the way by which it has gone.
    const aside = now.x > home.x ? 'right' : 'left';
    tree.moveBy(
      isSameHeight(now, home)
        ? tree.offsetToClear(others, aside)
        : tree.offsetToClear(others, 'down', MIN_GAP),
    );
    if (tree.mainBox.topLeft.distanceTo(home) < now.distanceTo(home)) return true;
    tree.moveTo(now);
    return false;
  }

  /** Below others, it goes down, and those below it make room. Else it may go to any side where it is free, if that is nearer. */
  #goAside(root: Topic, tree: Footprint, above: readonly Footprint[], isFree: () => boolean): void {
    const inTheWay = this.#inTheWayOf(tree);
    if (inTheWay.length === 0) return;
    const down = tree.offsetToClear([...this.#roots.keys()], 'down', MIN_GAP);
    const isPushedDown = inTheWay.some((other) => above.includes(other));
    const others = this.#othersThan(tree);
    // Right beside what is in the way, or beyond others that stand there.
    const aside = (isPushedDown ? [] : directionsAwayFrom(inTheWay, tree))
      .flatMap((to) => [tree.offsetToClear(inTheWay, to), tree.offsetToClear(others, to)])
      .filter(({ length }) => length < down.length)
      .sort((a, b) => a.length - b.length);
    if (aside.some((offset) => moveIfFree(tree, offset, isFree))) return;
    // Where a topic was taken off its parent, its siblings have come together. Below them may be the rest of a large tree.
    const { past } = this.changed;
    const isDetached = past.parentOf(root) !== null;
    tree.moveBy(isDetached ? tree.shortestOffsetToClear(others, ['down', 'up'], MIN_GAP) : down);
  }

  #goToFreePlace(tree: Footprint): void {
    this.#searches++;
    // Trees that are pasted together stay below each other.
    if (this.#searches <= MAX_SEARCHES)
      tree.moveBy(tree.shortestOffsetToClear(this.#othersThan(tree), ['down', 'up']));
    else tree.moveBy(new Point(0, this.#placed.bottom + MARGIN.branch - tree.bounds.top));
  }
}

/** Without those that lead through the others: there may be room between their topics. */
function directionsAwayFrom(others: readonly Footprint[], { bounds, mainBox }: Footprint) {
  const { x } = bounds.getCenter();
  const centers = others.map((other) => other.bounds.getCenter());
  const directions = [
    ['right', centers.every((center) => center.x <= x)],
    ['left', centers.every((center) => center.x >= x)],
    // Texts grow downwards, so the middle of a long one may be below what stood beneath it.
    ['up', others.every((other) => other.mainBox.top > mainBox.top)],
  ] as const;
  return directions.flatMap(([to, isAway]) => (isAway ? [to] : []));
}
