/** Moves trees apart that meet. The heaviest is placed first, and the lighter ones give way. */
import { isThroughOrAround } from '../../../foundation/geometry/hull.ts';
import { Point } from '../../../foundation/geometry/point.ts';
import { passesThrough } from '../../../foundation/geometry/polyline.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import type { Guid } from '../../../foundation/guid.ts';
import type { Topic } from '../items/topic.ts';
import { boxOf } from '../measures/boxOf.ts';
import { PlaceIndex } from '../measures/placeIndex.ts';
import { tieLine } from '../measures/tieBox.ts';
import { branchWithCallouts, withDependencies } from '../walks.ts';
import { MARGIN } from './branches.ts';
import type { ChangedMap } from './changedMap.ts';
import { Change, type Footprint, isSamePlace } from './footprint.ts';
import type { Past } from './past.ts';
import { type Aside, SingleSubtopic, singleSubtopicOf } from './singleSubtopic.ts';

/** How many earlier places of a tree are remembered. It returns to the first one that is free. */
export const MAX_SPOTS = 8;

/** Where two trees meet, the smaller one moves. A tree that was just changed counts as this many times larger. */
const JUST_CHANGED_WEIGHT = 4;

/** At most this many overlapping trees search for the nearest free place, which is slow. The rest go below all others. */
const MAX_SEARCHES = 100;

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

export function separateTrees(changed: ChangedMap, spotsByTree: SpotsByTree): void {
  const shown = changed.roots.filter(({ isVisible, isCallout }) => isVisible && !isCallout);
  const trees = new Trees(changed, shown.map(changed.branches.footprintOf));
  for (const root of shown.sort((a, b) => weightOf(b, changed) - weightOf(a, changed)))
    spotsByTree.set(root.id, trees.place(root, spotsOf(root, changed.past, spotsByTree)));
}

/** Of two trees that meet, the lighter one moves. New ones weigh nothing, the central one weighs most, others by their area. */
function weightOf(root: Topic, { past, branches }: ChangedMap): number {
  if (root.isCentral) return Number.POSITIVE_INFINITY;
  if (past.isNewHere(root)) return 0;
  const { bounds, change } = branches.footprintOf(root);
  return bounds.width * bounds.height * (change ? JUST_CHANGED_WEIGHT : 1);
}

/** A tree that is at none of its remembered places was moved by a user, so it starts with a new original place. */
function spotsOf(root: Topic, past: Past, spotsByTree: SpotsByTree): TreeSpots {
  const { position: topLeft } = root.box;
  const known = spotsByTree.get(root.id);
  if (known?.spots.some((spot) => isSamePlace(spot, topLeft))) return known;
  return { spots: [topLeft], isPlacedByUser: !past.isPlacedByProgram(root), aside: known?.aside };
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

  /** Finds a place for a tree that is clear of those before it, and returns what to remember of it. */
  place(root: Topic, { spots, aside, ...known }: TreeSpots): TreeSpots {
    const tree = this.changed.branches.footprintOf(root);
    // Only trees that the program has placed give way to lines. So one that a new line crosses counts as placed by the program.
    const isPlacedByUser = known.isPlacedByUser && !this.#isNewlyCrossed(root);
    tree.mayStandOnLines = isPlacedByUser;
    const inBoundary = this.#startedInBoundary(root);
    tree.isInBoundary = inBoundary.includes(root);
    tree.reachesIntoBoundary = inBoundary.length > 0;
    const subtopic = isPlacedByUser ? changedSubtopic(root, aside, this.changed) : undefined;
    if (!this.#returnToSpot(tree, spots) && this.#isInTheWay(tree, subtopic)) this.#giveWay(tree, subtopic);
    this.#placed.add(tree);
    const { topLeft } = tree.mainBox;
    const isKnown = spots.some((spot) => isSamePlace(spot, topLeft));
    return {
      isPlacedByUser,
      aside: subtopic ? subtopic.aside : aside,
      spots: isKnown ? spots : [...spots.slice(0, MAX_SPOTS), topLeft],
    };
  }

  /** A tree that has gone aside comes back when there is room again. */
  #returnToSpot(tree: Footprint, spots: readonly Point[]): boolean {
    if (spots.length < 2) return false;
    const { topLeft } = tree.mainBox;
    for (const spot of spots) {
      tree.moveTo(spot);
      if (!this.all.some((other) => other !== tree && tree.partsCollideWith(other))) return true;
    }
    tree.moveTo(topLeft);
    return false;
  }

  #isInTheWay(tree: Footprint, subtopic: SingleSubtopic | undefined): boolean {
    const area = tree.bounds.grownBy(MARGIN.branch);
    const near = this.#placed.candidates((run) => area.isIntersecting(run));
    return near.some((other) => tree.partsCollideWith(other)) || (subtopic?.hasLostPlace(this.all) ?? false);
  }

  #giveWay(tree: Footprint, subtopic: SingleSubtopic | undefined): void {
    this.#searches++;
    const others = this.all.filter((other) => other !== tree);
    if (this.#searches > MAX_SEARCHES)
      tree.moveBy(new Point(0, this.#placed.bottom + MARGIN.branch - tree.bounds.top));
    else if (!subtopic?.goAside(others))
      tree.moveBy(
        tree.shortestOffsetToClear(
          others,
          tree.mayStandOnLines ? ['down', 'up', 'right', 'left'] : ['down', 'up'],
        ),
      );
  }
}

/** The only subtopic of a root, if it has changed, or stands aside and its topic has changed. */
function changedSubtopic(
  root: Topic,
  aside: Aside | undefined,
  { past, affected, branches, former }: ChangedMap,
): SingleSubtopic | undefined {
  const topic = singleSubtopicOf(root);
  const hasChanged = topic && past.changeOf(topic) === Change.changed;
  if (!topic || !(hasChanged || (aside && affected.has(root)))) return undefined;
  const isCentered = !former.offCenter.has(topic);
  const before = { host: past.boxOf(root), box: past.boxOf(topic), isCentered };
  return new SingleSubtopic(root, topic, branches, before, aside, hasChanged ?? false);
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
      if (past.isNewHere(topic)) return false;
      const box = past.boxOf(topic);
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
function crossedByNewLine({ past, affected, treeNow, branches }: ChangedMap): (root: Topic) => boolean {
  const { boxOf: boxNow, footprintOf } = branches;
  const hasMoved = (child: Topic) => child.isVisible && footprintOf(child).ownChange === Change.changed;
  const lines = [...affected.keys()].flatMap((host) =>
    treeNow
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
