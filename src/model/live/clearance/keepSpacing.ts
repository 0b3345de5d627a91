import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { PlaceIndex } from '../measures/placeIndex.ts';
import { MARGIN } from './branches.ts';
import { middleY, SPACING, spacingBetween } from './column.ts';
import { type Footprint, overlapInX } from './footprint.ts';

/**
 * A topic is at its default place when it is no further than this from where the editor would put it. Stored places are rounded.
 */
export const DEFAULT_TOLERANCE = 3;

/** Smaller distances are rounding errors. */
export const NOISE = 0.001;

type ColumnDirection = 'up' | 'down';

/** How a branch stood in its column. */
export interface ColumnSpacing {
  /** By how many map units it was nearer to the middle branch than its default place; negative if it was further out. */
  readonly nearer: number;
  /** It was the middle branch, and had nothing above or below that decided on its place. */
  readonly isMiddle: boolean;
  /** It kept its distance to the others. */
  readonly hadRoom: boolean;
}

export const DEFAULT_SPACING: ColumnSpacing = { nearer: 0, isMiddle: false, hadRoom: true };

/** For a branch that has come from elsewhere on the map. */
export const MOVED_HERE: ColumnSpacing = { ...DEFAULT_SPACING };

/** A branch on one side of its parent. */
interface ColumnEntry {
  readonly branch: Footprint;
  /** Undefined for a branch that is new there. */
  readonly spacing: ColumnSpacing | undefined;
}

/** What else stands there: the parent itself, and branches that reach round it from its other side. */
export type Others = readonly [Footprint, ...Footprint[]];

/** The branches that have their places already, from the one in the middle outwards. */
class Column {
  readonly #branches: PlaceIndex<Footprint>;
  /** The branch in the middle, from which both directions start. */
  #first: ColumnEntry | undefined;
  readonly #last: Partial<Record<ColumnDirection, ColumnEntry>> = {};

  constructor(
    private readonly parent: Topic,
    others: Others,
  ) {
    this.#branches = new PlaceIndex(others);
  }

  add(entry: ColumnEntry, direction: ColumnDirection): void {
    this.#branches.add(entry.branch);
    this.#first ??= entry;
    this.#last[direction] = entry;
  }

  overlaps(branch: Footprint): boolean {
    const { top, bottom } = branch.bounds;
    const beside = this.#branches.candidates((area) => area.top <= bottom && area.bottom >= top);
    return beside.some((other) => branch.isNear(other, 0));
  }

  /** How far out the branch has to go to its default place after the last one there; negative when it is further out. The first one is right anywhere. */
  distanceToDefault({ branch, spacing }: ColumnEntry, direction: ColumnDirection): number {
    const last = this.#last[direction] ?? this.#first;
    if (!last) return Number.NEGATIVE_INFINITY;
    const [box, inner] = [branch.mainBox, last.branch.mainBox];
    const down = middleY(box) - middleY(inner);
    // Two new neighbours were placed together by one command, so they only keep the smallest spacing.
    const distance =
      spacing || last.spacing ? spacingBetween(this.parent, inner.height, box.height) : SPACING.sub;
    return distance - (direction === 'down' ? down : -down);
  }

  /** How far out it has to go to have room: at least as far as `start`. */
  distanceBeyond(branch: Footprint, direction: ColumnDirection, start = 0): number {
    const { top, bottom } = branch.bounds;
    const reach = (area: Rect) => (direction === 'up' ? bottom - area.top : area.bottom - top);
    const ahead = this.#branches.candidates((area) => reach(area) + MARGIN.branch > start);
    return branch.distanceBeyond(ahead, direction, start);
  }
}

/** From the middle branch outwards, each with its direction from there. */
function outwards<T extends ColumnEntry>(
  side: readonly T[],
  [{ mainBox: parent }]: Others,
): (readonly [T, ColumnDirection])[] {
  const column = side.toSorted((a, b) => a.branch.mainBox.top - b.branch.mainBox.top);
  const before = column.findIndex(({ spacing }) => spacing?.isMiddle);
  const near = before < 0 ? (column.length - 1) >> 1 : before;
  // A branch right above or below its parent is never in the middle. Where all are, their parent is, between two of them.
  const [middle = column.filter(({ branch }) => branch.mainBox.top < parent.top).length - 0.5] = column
    .flatMap(({ branch }, index) => (overlapInX(branch.mainBox, parent) ? [] : [index]))
    .sort((a, b) => Math.abs(a - near) - Math.abs(b - near));
  return column
    .map((each, index) => ({ each, out: index - middle }))
    .sort((a, b) => Math.abs(a.out) - Math.abs(b.out))
    .map(({ each, out }) => [each, out < 0 ? 'up' : 'down']);
}

/** How the branches of a side stand. */
export function spacingsOf(
  parent: Topic,
  others: Others,
  side: readonly Topic[],
  branchOf: (topic: Topic) => Footprint,
): Map<Topic, ColumnSpacing> {
  const column = new Column(parent, others);
  const entries = side.map((topic) => ({ topic, branch: branchOf(topic), spacing: DEFAULT_SPACING }));
  const spacings = new Map<Topic, ColumnSpacing>();
  for (const [each, direction] of outwards(entries, others)) {
    const { topic, branch } = each;
    const distance = column.distanceToDefault(each, direction);
    // It only matters whether it had room, not how much, so the search needs to start only just below zero.
    const missingRoom = column.distanceBeyond(
      branch,
      direction,
      Number.isFinite(distance) ? -2 * DEFAULT_TOLERANCE : distance,
    );
    const hadRoom = missingRoom <= NOISE;
    // A branch that covered others was not put there on purpose, so it counts as being at its default place.
    const nearer = !hadRoom && column.overlaps(branch) ? 0 : Math.max(distance, missingRoom);
    spacings.set(topic, { nearer, hadRoom, isMiddle: !Number.isFinite(nearer) });
    column.add(each, direction);
  }
  return spacings;
}

/** How far out a branch has to go to stand as it did before the change. */
function distanceBack(now: Column, entry: ColumnEntry, direction: ColumnDirection): number {
  const { branch, spacing } = entry;
  // New branches were placed by a command, and those further out than their default places by a user.
  const isPlaced = !spacing || spacing.nearer < -DEFAULT_TOLERANCE;
  if (isPlaced && now.distanceBeyond(branch, direction) <= NOISE) return 0;
  const distance = now.distanceBeyond(branch, direction, now.distanceToDefault(entry, direction));
  // Nothing is above or below it.
  if (!Number.isFinite(distance)) return 0;
  if (isPlaced) return distance;
  // It follows the others when they close the gap that it left, but not across one that a user has made.
  if (spacing === MOVED_HERE && -distance > branch.bounds.height + SPACING.main) return 0;
  // What stood nearer does so again, unless it would lose the room that it had.
  const restored = distance - spacing.nearer;
  return spacing.hadRoom && spacing.nearer > NOISE
    ? now.distanceBeyond(branch, direction, restored)
    : restored;
}

/**
 * Moves the branches of a column after a change. Those that were at their default places return there, counted from the middle
 * branch, which stays. Those that a user has put further out stay there as long as they have room.
 */
export function keepSpacing(parent: Topic, others: Others, side: readonly ColumnEntry[]): void {
  const column = new Column(parent, others);
  for (const [entry, direction] of outwards(side, others)) {
    const distance = distanceBack(column, entry, direction);
    if (Math.abs(distance) > NOISE)
      entry.branch.moveBy(new Point(0, direction === 'up' ? -distance : distance));
    column.add(entry, direction);
  }
}
