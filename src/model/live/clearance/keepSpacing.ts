import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { PlaceIndex } from '../measures/placeIndex.ts';
import { MARGIN } from './branches.ts';
import { middleY, SPACING, spacingBetween } from './column.ts';
import { Change, Footprint, overlapInX } from './footprint.ts';

/**
 * A topic is at its default place when it is no further than this from where the editor would put it. Stored places are rounded.
 */
export const DEFAULT_TOLERANCE = 1.5;

/** Smaller distances are rounding errors. */
export const NOISE = 0.001;

type ColumnDirection = 'up' | 'down';

/** How a branch stood in its column. */
export interface ColumnSpacing {
  /**
   * By how many map units it was nearer to the middle branch than its default place; negative if a user has put it further out, and
   * infinitely so if nothing was there to measure from.
   */
  readonly nearer: number;
  /** It is the middle branch, from which the others are measured. */
  readonly isMiddle: boolean;
  /** A branch has left the column between this one and the middle. */
  readonly closesUp: boolean;
}

export const DEFAULT_SPACING: ColumnSpacing = { nearer: 0, isMiddle: false, closesUp: false };

/** For a branch that has come from elsewhere on the map. It is told apart by identity. */
export const MOVED_HERE: ColumnSpacing = { ...DEFAULT_SPACING };

/** A branch on one side of its parent. */
interface ColumnEntry {
  readonly branch: Footprint;
  /** Undefined for a branch that is new there. */
  readonly spacing: ColumnSpacing | undefined;
}

const isOld = ({ spacing }: ColumnEntry) => spacing !== undefined && spacing !== MOVED_HERE;

/** The rows of a branch, from its top to its bottom, with all that stands beside them. */
const rowsOf = ({ bounds, margin }: Footprint) => new Footprint(bounds, Change.none, margin);

/** The branches that have their places already, from the one in the middle outwards. */
class Column {
  readonly #branches: PlaceIndex<Footprint>;
  readonly #rows: PlaceIndex<Footprint>;
  /** The branch in the middle, from which both directions start. */
  #first: ColumnEntry | undefined;
  readonly #last: Partial<Record<ColumnDirection, ColumnEntry>> = {};

  constructor(
    private readonly parent: Topic,
    own: Footprint,
  ) {
    this.#branches = new PlaceIndex([own]);
    this.#rows = new PlaceIndex([own]);
  }

  add(entry: ColumnEntry, direction: ColumnDirection): void {
    this.#branches.add(entry.branch);
    this.#rows.add(rowsOf(entry.branch));
    this.#first ??= entry;
    this.#last[direction] = entry;
  }

  /** Adds a branch that has to go out so far. One that stood beside rows goes further if it would cover others there. Returns how far. */
  place(entry: ColumnEntry, distance: number, direction: ColumnDirection): number {
    const { branch, spacing } = entry;
    const { top } = branch.bounds;
    const sign = direction === 'up' ? -1 : 1;
    const moveOut = (out: number) => branch.moveBy(new Point(0, sign * out));
    if (Math.abs(distance) > NOISE && Number.isFinite(distance)) moveOut(distance);
    if (spacing && spacing.nearer > NOISE && this.overlaps(branch))
      moveOut(beyond(this.#branches, branch, direction, 0));
    this.add(entry, direction);
    return sign * (branch.bounds.top - top);
  }

  overlaps(branch: Footprint): boolean {
    const { top, bottom } = branch.bounds;
    const beside = this.#branches.candidates((area) => area.top <= bottom && area.bottom >= top);
    return beside.some((other) => branch.isNear(other, 0));
  }

  /**
   * How far out the branch has to go to its default place, which is beyond the rows of the others; negative when it is further out.
   * The first one is right anywhere. With `isBeside`, it may also stand beside rows.
   */
  distanceToDefault(entry: ColumnEntry, direction: ColumnDirection, isBeside = false): number {
    const last = this.#last[direction] ?? this.#first;
    const spacing = last ? this.#missingSpacing(last, entry, direction) : Number.NEGATIVE_INFINITY;
    if (last && !isBeside) return this.distanceBeyondRows(entry, direction, spacing);
    return beyond(this.#branches, entry.branch, direction, spacing);
  }

  /** How far out it has to go to be beyond the rows of the others: at least as far as `start`. */
  distanceBeyondRows({ branch }: ColumnEntry, direction: ColumnDirection, start: number): number {
    return beyond(this.#rows, rowsOf(branch), direction, start);
  }

  /** How far out it may go, or has to come back, to its default place before the next branch. */
  distanceBefore(entry: ColumnEntry, next: ColumnEntry, direction: ColumnDirection): number {
    const spacing = this.#missingSpacing(entry, next, direction);
    return -rowsOf(next.branch).distanceBeyond([rowsOf(entry.branch)], direction, spacing);
  }

  #missingSpacing(inner: ColumnEntry, outer: ColumnEntry, direction: ColumnDirection): number {
    const [box, other] = [outer.branch.mainBox, inner.branch.mainBox];
    // A new branch may be placed beside others. Then it only keeps off their rows.
    if (!(inner.spacing && outer.spacing) && !overlapInX(box, other)) return Number.NEGATIVE_INFINITY;
    const down = middleY(box) - middleY(other);
    // Two new neighbours were placed together by one command, so they only keep the smallest spacing.
    const isNew = !inner.spacing && !outer.spacing;
    const spacing = isNew ? SPACING.sub : spacingBetween(this.parent, other.height, box.height);
    return spacing - (direction === 'down' ? down : -down);
  }
}

/** How far out a branch has to go to be beyond all the others: at least as far as `start`. */
function beyond(others: PlaceIndex<Footprint>, branch: Footprint, direction: ColumnDirection, start: number) {
  const { top, bottom } = branch.bounds;
  const reach = (area: Rect) => (direction === 'up' ? bottom - area.top : area.bottom - top);
  const ahead = others.candidates((area) => reach(area) + MARGIN.branch > start);
  return branch.distanceBeyond(ahead, direction, start);
}

/** From the middle branch outwards, each with its direction from there. */
function outwards<T extends ColumnEntry>(
  side: readonly T[],
  { mainBox: parent }: Footprint,
  canBeMiddle: (entry: T) => boolean,
): (readonly [T, ColumnDirection])[] {
  const column = side.toSorted((a, b) => a.branch.mainBox.top - b.branch.mainBox.top);
  const before = column.findIndex(({ spacing }) => spacing?.isMiddle);
  const near = before < 0 ? (column.length - 1) >> 1 : before;
  // A branch right above or below its parent is never in the middle. Where all are, their parent is, between two of them.
  const [middle = column.filter(({ branch }) => branch.mainBox.top < parent.top).length - 0.5] = column
    .flatMap((entry, index) =>
      overlapInX(entry.branch.mainBox, parent) || !canBeMiddle(entry) ? [] : [index],
    )
    .sort((a, b) => Math.abs(a - near) - Math.abs(b - near));
  return column
    .map((each, index) => ({ each, out: index - middle }))
    .sort((a, b) => Math.abs(a.out) - Math.abs(b.out))
    .map(({ each, out }) => [each, out < 0 ? 'up' : 'down']);
}

/** How the branches of a side stand. Those that leave it have none, but the gaps beside them count for those that close up. */
export function spacingsOf(
  parent: Topic,
  own: Footprint,
  side: readonly Topic[],
  branchOf: (topic: Topic) => Footprint,
  remains: (topic: Topic) => boolean,
): Map<Topic, ColumnSpacing> {
  const column = new Column(parent, own);
  const entries = side.map((topic) => ({ topic, branch: branchOf(topic), spacing: DEFAULT_SPACING }));
  const spacings = new Map<Topic, ColumnSpacing>();
  /** In each direction, how the branches stood that have left since the last one that stays. */
  const left: Record<ColumnDirection, number[]> = { up: [], down: [] };
  for (const [each, direction] of outwards(entries, own, ({ topic }) => remains(topic))) {
    const { topic, branch } = each;
    const distance = column.distanceToDefault(each, direction);
    // A branch that covered others was not put there on purpose, so it counts as being at its default place.
    left[direction].push(column.overlaps(branch) ? 0 : distance);
    if (remains(topic)) {
      const passed = left[direction].splice(0);
      // Where there was more room on both sides of a branch that has left, nothing has to close up.
      const closesUp = passed.length > 1 && Math.max(...passed) >= -DEFAULT_TOLERANCE;
      spacings.set(topic, { nearer: Math.min(...passed), isMiddle: spacings.size === 0, closesUp });
    }
    column.add(each, direction);
  }
  return spacings;
}

/**
 * Moves the branches of a column after a change. Those that were at their default places return there, counted from the middle
 * branch, which stays. Those that a user has put further out stay there as long as they have room. Then, new branches get their
 * places between them.
 */
export function keepSpacing(parent: Topic, own: Footprint, side: readonly ColumnEntry[]): void {
  const hasOld = side.some(isOld);
  const order = outwards(side, own, (entry) => !hasOld || isOld(entry));
  const old = order.filter(([entry]) => isOld(entry));
  closeUp(new Column(parent, own), old);
  if (old.length < order.length) insertNew(new Column(parent, own), order);
}

type Outwards = readonly (readonly [ColumnEntry, ColumnDirection])[];

/** Old branches stand as before, also where others have left. */
function closeUp(column: Column, order: Outwards): void {
  /** How far the outer branches come nearer, since a branch has left. */
  const closing = { up: 0, down: 0 };
  for (const [entry, direction] of order) {
    const { spacing = DEFAULT_SPACING } = entry;
    const toDefault = column.distanceToDefault(entry, direction);
    let distance = toDefault - spacing.nearer;
    if (spacing.closesUp && Number.isFinite(distance))
      closing[direction] = Math.min(closing[direction], distance);
    if (spacing.nearer < -DEFAULT_TOLERANCE) {
      // A user has put it further out.
      const room = column.distanceBeyondRows(entry, direction, closing[direction]);
      distance = room > closing[direction] + NOISE ? toDefault : room;
    }
    column.place(entry, distance, direction);
  }
}

/** New branches get their places between their neighbours, which make room if there is none. */
function insertNew(column: Column, order: Outwards): void {
  /** How far the last branch has gone out. */
  const pushed = { up: 0, down: 0 };
  for (const [index, [entry, direction]] of order.entries()) {
    const { spacing } = entry;
    const toInner = column.distanceToDefault(entry, direction, spacing === MOVED_HERE);
    let distance = spacing && spacing.nearer > NOISE ? pushed[direction] : Math.max(0, toInner);
    if (!isOld(entry)) {
      const next = order.slice(index + 1, index + 3).find(([, to]) => to === direction)?.[0];
      const toOuter = next ? column.distanceBefore(entry, next, direction) : Number.POSITIVE_INFINITY;
      // What was moved here goes beside the nearer neighbour.
      const isNearOuter = Math.abs(toOuter) < Math.abs(toInner);
      if (toOuter < toInner) distance = toInner;
      else if (spacing) distance = isNearOuter ? toOuter : toInner;
      else distance = Math.min(distance, toOuter);
    }
    pushed[direction] = Math.max(0, column.place(entry, distance, direction));
  }
}
