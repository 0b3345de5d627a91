/** Moves trees apart that meet. The heaviest is placed first, and the lighter ones give way. */
import { isThroughOrAround } from '../../../foundation/geometry/hull.ts';
import { Point } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { PlaceIndex } from '../measures/placeIndex.ts';
import { branchWithCallouts, withDependencies } from '../walks.ts';
import { newlyCrossedBy } from './alignCrossing.ts';
import type { ChangedMap } from './changedMap.ts';
import { MARGIN } from './column.ts';
import { Change, type Footprint } from './footprint.ts';
import { moveIfFree } from './homes.ts';
import { SingleSubtopic, singleSubtopicOf } from './singleSubtopic.ts';

/** Where two trees meet, the smaller one moves. A tree that was just changed counts as this many times larger. */
const JUST_CHANGED_WEIGHT = 4;

/** At most this many overlapping trees search for the nearest free place, which is slow. The rest go below all others. */
const MAX_SEARCHES = 100;

export function separateTrees(changed: ChangedMap): void {
  const shown = changed.roots.filter(({ isVisible, isCallout }) => isVisible && !isCallout);
  const trees = new Trees(changed, shown.map(changed.branches.footprintOf));
  for (const root of shown.sort((a, b) => weightOf(b, changed) - weightOf(a, changed))) trees.place(root);
}

/** Of two trees that meet, the lighter one moves. New ones weigh nothing, the central one weighs most, others by their area. */
function weightOf(root: Topic, { past, branches }: ChangedMap): number {
  if (root.isCentral) return Number.POSITIVE_INFINITY;
  if (past.arrivalOf(root) === 'new') return 0;
  const { bounds, change } = branches.footprintOf(root);
  return bounds.width * bounds.height * (change ? JUST_CHANGED_WEIGHT : 1);
}

class Trees {
  /** The trees that have their places already. */
  readonly #placed = new PlaceIndex<Footprint>();
  #searches = 0;
  readonly #startedInBoundary: (root: Topic) => readonly Topic[];
  readonly #isNewlyCrossed: (root: Topic) => boolean;

  constructor(
    private readonly changed: ChangedMap,
    private readonly all: readonly Footprint[],
  ) {
    this.#startedInBoundary = startedInBoundary(changed);
    this.#isNewlyCrossed = crossedByNewLine(changed);
  }

  /** Finds a place for a tree that is clear of those before it. */
  place(root: Topic): void {
    const { past, branches } = this.changed;
    const { homes } = root.map;
    const tree = branches.footprintOf(root);
    const arrival = past.arrivalOf(root);
    const isByProgram = arrival === 'new' || arrival === 'pasted';
    const { place, isClearOfLines } = homes.of(root) ?? {
      place: tree.mainBox.topLeft,
      isClearOfLines: isByProgram,
    };
    // A tree that a new line crosses counts as placed by the program from then on.
    tree.mayStandOnLines = !isClearOfLines && !this.#isNewlyCrossed(root);
    const inBoundary = this.#startedInBoundary(root);
    tree.isInBoundary = inBoundary.includes(root);
    tree.reachesIntoBoundary = inBoundary.length > 0;

    const isFree = () => !this.all.some((other) => other !== tree && tree.partsCollideWith(other));
    const topic = tree.mayStandOnLines ? singleSubtopicOf(root) : undefined;
    const hasChanged = topic !== undefined && past.changeOf(topic) === Change.changed;
    const subtopic = topic && new SingleSubtopic(root, topic, branches, hasChanged);
    const hasComeBack =
      subtopic?.comeBack(isFree) || moveIfFree(tree, place.minus(tree.mainBox.topLeft), isFree);
    if (!hasComeBack && this.#isInTheWay(tree)) {
      const others = this.all.filter((other) => other !== tree);
      if (!subtopic?.goAside(others, isFree)) {
        // As near to its home as there is room.
        tree.moveTo(place);
        tree.moveBy(this.#offsetAside(tree, others, isByProgram));
      }
    }
    this.#placed.add(tree);
    homes.set(root, { place, isClearOfLines: !tree.mayStandOnLines }, branches.movedBox);
    subtopic?.noteHome();
  }

  #isInTheWay(tree: Footprint): boolean {
    const area = tree.bounds.grownBy(MARGIN.branch);
    const near = this.#placed.candidates((run) => area.isIntersecting(run));
    return near.some((other) => tree.partsCollideWith(other));
  }

  #offsetAside(tree: Footprint, others: readonly Footprint[], isByProgram: boolean): Point {
    this.#searches++;
    if (this.#searches > MAX_SEARCHES)
      return new Point(0, this.#placed.bottom + MARGIN.branch - tree.bounds.top);
    // Trees that are pasted together stay below each other.
    return tree.shortestOffsetToClear(others, isByProgram ? ['down', 'up'] : undefined);
  }
}

/** Returns a function that finds the topics of a tree that were in a visible boundary of another tree, or on its line. */
function startedInBoundary({ map, past, branches }: ChangedMap): (root: Topic) => readonly Topic[] {
  const shown = map.boundaries.filter(
    (each) => each.isVisible && each.outline.outer.length > 0 && past.hadBoundary(each),
  );
  const areas = shown.map((boundary) => ({ boundary, area: Rect.around(...boundary.outline.outer) }));
  return (root) => {
    const { bounds } = branches.footprintOf(root);
    const near = areas.filter(
      ({ boundary, area }) => area.isIntersecting(bounds) && !withDependencies([boundary]).has(root),
    );
    // Most trees are far from any boundary.
    if (near.length === 0) return [];
    return branchWithCallouts(root).filter((topic) => {
      const arrival = past.arrivalOf(topic);
      // It stands here for the first time.
      if (arrival === 'new' || arrival === 'moved') return false;
      const box = past.formerBox(topic);
      return near.some(
        ({ boundary, area }) => area.isIntersecting(box) && isThroughOrAround(boundary.outline.outer, box),
      );
    });
  };
}

/**
 * Returns a test for roots that look attached to another tree, as the line to a new or moved subtopic there runs through them.
 * Lines on which they stood before don't count.
 */
function crossedByNewLine(changed: ChangedMap): (root: Topic) => boolean {
  const { footprintOf } = changed.branches;
  const hasMoved = (child: Topic) => child.isVisible && footprintOf(child).ownChange === Change.changed;
  const lines = [...changed.affected.keys()].flatMap((parent) =>
    changed.treeNow
      .childrenOf(parent)
      .filter(hasMoved)
      .map((child) => ({ parent, isCrossed: newlyCrossedBy(child, parent, changed) })),
  );
  return (root) => lines.some(({ parent, isCrossed }) => parent !== root && isCrossed(root));
}
