import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { PlaceIndex } from '../measures/placeIndex.ts';
import type { Branches } from './branches.ts';
import { MARGIN, middleY, SPACING, spacingBetween } from './column.ts';
import { boxesWithoutTies, Change, Footprint, overlapInX } from './footprint.ts';

/** No further than this from where the editor would put it, a topic is at its default place: stored places are rounded. */
export const DEFAULT_TOLERANCE = 1.5;

/** Columns of imported maps are as even as typed ones, but this much wider at most. */
const EVEN_TOLERANCE = 5;

/** Smaller distances are rounding errors. */
export const NOISE = 0.001;

/** How a branch stood in its column. */
export interface ColumnSpacing {
  /** Beyond the rows of its neighbour, or beside those of another branch. What has moved comes from elsewhere, or leaves the column. */
  readonly kind: 'beyond' | 'beside' | 'moved';
  /** How much further from the middle branch than its default place, in map units; negative if nearer. The middle one has ∞. */
  readonly outBy: number;
  /** A branch has left the column between this one and the middle. */
  readonly closesUp?: boolean;
}

export const DEFAULT_SPACING: ColumnSpacing = { kind: 'beyond', outBy: 0 };
export const MOVED: ColumnSpacing = { kind: 'moved', outBy: 0 };

/** A branch on one side of its parent. */
interface ColumnEntry {
  readonly topic: Topic;
  readonly branch: Footprint;
  /** Undefined for a branch that is new, or has just come in line with others. */
  readonly spacing: ColumnSpacing | undefined;
}

/** It is there before and after the change. */
const hasStayed = ({ spacing }: ColumnEntry) => spacing !== undefined && spacing.kind !== 'moved';

const isSingle = ({ branch }: ColumnEntry) => branch.bounds === branch.mainBox;

/** What comes here without visible subtopics stays near, also beside the rows of a large branch. */
const staysNear = (entry: ColumnEntry) => entry.spacing?.kind === 'moved' && isSingle(entry);

/** One side of a topic. The branches on both halves go from the middle outwards. */
interface Column {
  readonly parent: Topic;
  readonly own: Rect;
  /** It stays, and the others are measured from it. Undefined where all are above or below the parent: then that is between them. */
  readonly middle: ColumnEntry | undefined;
  readonly up: readonly ColumnEntry[];
  readonly down: readonly ColumnEntry[];
}

/** Gives the branches of one half their places, from the middle outwards. */
class HalfColumn {
  constructor(
    private readonly column: Column,
    private readonly direction: 'up' | 'down',
    /** What has its place already, also on the other half. */
    private readonly placed: PlaceIndex<Footprint>,
    private last = column.middle,
  ) {}

  #add(entry: ColumnEntry): void {
    this.placed.add(entry.branch);
    this.last = entry;
  }

  /** How the branches stand that stay. The gaps beside those that leave count for the next ones, which close up. */
  *spacings(): Iterable<readonly [Topic, ColumnSpacing]> {
    /** How far out this branch stood, and those that leave between it and the last one that stays. */
    let distances: number[] = [];
    for (const entry of this.column[this.direction]) {
      // A branch that covered others was not put there on purpose, so it counts as being at its default place. While one was
      // folded, it may also have come between the lines of others.
      const covers = this.#overlaps(entry.branch, this.#wasFolded(entry) ? undefined : boxesWithoutTies);
      distances.push(covers ? 0 : -this.#distanceToDefault(entry));
      if (hasStayed(entry)) {
        const closesUp = distances.length > 1 && Math.min(...distances) <= EVEN_TOLERANCE;
        const outBy = Math.max(...distances);
        if (outBy >= -NOISE) yield [entry.topic, { kind: 'beyond', outBy, closesUp }];
        else yield [entry.topic, { kind: 'beside', outBy: -this.#distanceToDefault(entry, true), closesUp }];
        distances = [];
      }
      this.#add(entry);
    }
  }

  /** Branches that were at their default places return there. Those that a user has put further out stay as long as they have room. */
  keep(): void {
    /** How far the outer branches come nearer, since one has left. */
    let closing = 0;
    for (const entry of this.column[this.direction].filter(hasStayed)) {
      const { kind, outBy, closesUp } = entry.spacing ?? DEFAULT_SPACING;
      const isBeside = kind === 'beside';
      const toDefault = this.#distanceToDefault(entry, isBeside);
      let distance = toDefault + outBy;
      if (closesUp) closing = Math.min(closing, distance);
      if (outBy > DEFAULT_TOLERANCE) {
        const needed = this.#distanceBeyond(entry, closing, isBeside);
        // Where it has no room any more, it goes to its default place.
        distance = needed > closing + NOISE ? toDefault : needed;
      }
      this.#place(entry, distance);
    }
  }

  /** New branches get their places between their neighbours, which make room if there is none. */
  insert(): void {
    /** How far the last branch has gone out. */
    let pushed = 0;
    const entries = this.column[this.direction];
    for (const [index, entry] of entries.entries()) {
      const isBeside = entry.spacing?.kind === 'moved' || (this.last && staysNear(this.last));
      const toInner = this.#distanceToDefault(entry, isBeside);
      const distance = hasStayed(entry)
        ? this.#distanceToMakeRoom(entry, toInner, pushed)
        : this.#distanceIntoGap(entry, toInner, entries[index + 1], pushed);
      pushed = Math.max(0, this.#place(entry, distance));
    }
  }

  /** What was there goes out no further than it has to. Beside the rows of others, it goes as far as these. */
  #distanceToMakeRoom({ spacing }: ColumnEntry, toInner: number, pushed: number): number {
    return spacing?.kind === 'beside' ? pushed : Math.max(0, toInner);
  }

  /** A new branch stays where it was placed, if that is between its neighbours. One that was moved here goes beside the nearer of them. */
  #distanceIntoGap(
    entry: ColumnEntry,
    toInner: number,
    next: ColumnEntry | undefined,
    pushed: number,
  ): number {
    // New neighbours were placed together, and keep their distance.
    const isAlsoNew = (other: ColumnEntry | undefined) => !entry.spacing && other && !other.spacing;
    const toOuter = next && !isAlsoNew(next) ? -this.#distancePast(next, entry) : Number.POSITIVE_INFINITY;
    // There is too little room between them, so the outer one will go out.
    if (toOuter < toInner) return toInner;
    if (!entry.spacing) return Math.min(Math.max(isAlsoNew(this.last) ? pushed : 0, toInner), toOuter);
    return Math.abs(toOuter) < Math.abs(toInner) ? toOuter : toInner;
  }

  /** Moves a branch out. One that stood beside rows goes further if it would cover others there. Returns how far. */
  #place(entry: ColumnEntry, distance: number): number {
    const { branch } = entry;
    const { top } = branch.bounds;
    const sign = this.direction === 'up' ? -1 : 1;
    const moveOut = (out: number) => branch.moveBy(new Point(0, sign * out));
    if (Math.abs(distance) > NOISE && Number.isFinite(distance)) moveOut(distance);
    if (entry.spacing?.kind === 'beside' && this.#overlaps(branch, boxesWithoutTies))
      moveOut(this.#distanceBeyond(entry, 0, true));
    this.#add(entry);
    return sign * (branch.bounds.top - top);
  }

  /** Whether this branch or its inner neighbour was folded until now. */
  #wasFolded({ branch }: ColumnEntry): boolean {
    return branch.change === Change.shown || this.last?.branch.change === Change.shown;
  }

  #overlaps(branch: Footprint, boxesOf?: typeof boxesWithoutTies): boolean {
    const { top, bottom } = branch.bounds;
    const beside = this.placed.candidates((area) => area.top <= bottom && area.bottom >= top);
    return beside.some((other) => branch.isNear(other, 0, boxesOf));
  }

  /** How far out the branch has to go to its default place; negative when it is further out. */
  #distanceToDefault(entry: ColumnEntry, isBeside = false): number {
    const spacing = this.last ? this.#missingSpacing(this.last, entry) : Number.NEGATIVE_INFINITY;
    return this.#distanceBeyond(entry, spacing, isBeside || !this.last);
  }

  /** How far out it has to go to be beyond the rows of the others, at least by `start`. With `isBeside`, it may stand beside rows. */
  #distanceBeyond({ branch }: ColumnEntry, start: number, isBeside = false): number {
    const near = this.placed.candidates((area) => this.#reach(branch.bounds, area) + MARGIN.branch > start);
    if (isBeside) return branch.distanceBeyond(near, this.direction, start);
    return near.reduce(
      (distance, other) => Math.max(distance, this.#distanceBeyondRows(branch, other)),
      start,
    );
  }

  #distanceBeyondRows(outer: Footprint, inner: Footprint): number {
    if (!overlapInX(outer.bounds, inner.bounds)) return Number.NEGATIVE_INFINITY;
    return this.#reach(outer.bounds, inner.bounds) + Math.max(outer.margin, inner.margin);
  }

  #reach(outer: Rect, inner: Rect): number {
    return this.direction === 'up' ? outer.bottom - inner.top : inner.bottom - outer.top;
  }

  /** How far out a branch has to go to be past its inner neighbour. */
  #distancePast(outer: ColumnEntry, inner: ColumnEntry): number {
    const spacing = this.#missingSpacing(inner, outer);
    if (staysNear(inner)) return outer.branch.distanceBeyond([inner.branch], this.direction, spacing);
    return Math.max(spacing, this.#distanceBeyondRows(outer.branch, inner.branch));
  }

  #missingSpacing(inner: ColumnEntry, outer: ColumnEntry): number {
    const [box, other] = [outer.branch.mainBox, inner.branch.mainBox];
    // A new branch may be placed beside others. Then it only keeps off their rows.
    if (!(inner.spacing && outer.spacing) && !overlapInX(box, other)) return Number.NEGATIVE_INFINITY;
    const down = middleY(box) - middleY(other);
    // Two new neighbours were placed together by one command, so they only keep the smallest spacing.
    const isNew = !inner.spacing && !outer.spacing;
    const spacing = isNew ? SPACING.sub : spacingBetween(this.column.parent, other.height, box.height);
    return spacing - (this.direction === 'down' ? down : -down);
  }
}

export function columnOf(
  parent: Topic,
  side: readonly Topic[],
  { movedBox, footprintOf }: Pick<Branches, 'movedBox' | 'footprintOf'>,
  spacingOf: (topic: Topic) => ColumnSpacing | undefined,
  /** Tells their order, which a topic keeps when it grows. */
  boxBefore = movedBox,
): Column {
  const own = movedBox(parent);
  const column = side
    .map((topic) => ({ topic, branch: footprintOf(topic), spacing: spacingOf(topic) }))
    .sort((a, b) => boxBefore(a.topic).top - boxBefore(b.topic).top);
  const canBeMiddle = column.some(hasStayed) ? hasStayed : () => true;
  const inMiddle = column.filter((each) => canBeMiddle(each) && !overlapInX(each.branch.mainBox, own));
  const middle = inMiddle[(inMiddle.length - 1) >> 1];
  const above = middle
    ? column.indexOf(middle)
    : column.filter(({ branch }) => branch.mainBox.top < own.top).length;
  const [up, down] = [column.slice(0, above).reverse(), column.slice(middle ? above + 1 : above)];
  return { parent, own, middle, up, down };
}

function halvesOf(column: Column): HalfColumn[] {
  const placed = new PlaceIndex([new Footprint(column.own)]);
  if (column.middle) placed.add(column.middle.branch);
  return (['up', 'down'] as const).map((direction) => new HalfColumn(column, direction, placed));
}

/** How the branches of a side stand, but for those that leave it. */
export function spacingsOf(
  parent: Topic,
  side: readonly Topic[],
  branches: Pick<Branches, 'movedBox' | 'boundsOf' | 'footprintOf'>,
  remains: (topic: Topic) => boolean,
): Map<Topic, ColumnSpacing> {
  const column = columnOf(parent, side, branches, (topic) => (remains(topic) ? DEFAULT_SPACING : MOVED));
  const spacings = new Map(halvesOf(column).flatMap((half) => [...half.spacings()]));
  if (column.middle) spacings.set(column.middle.topic, { kind: 'beyond', outBy: Number.POSITIVE_INFINITY });
  return spacings;
}

/** Moves the branches of a column after a change: first those that were there before, then new ones get their places between them. */
export function keepSpacing(column: Column): void {
  for (const half of halvesOf(column)) half.keep();
  if (![...column.up, ...column.down].every(hasStayed)) for (const half of halvesOf(column)) half.insert();
}
