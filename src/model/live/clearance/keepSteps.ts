import { Point } from '../../../foundation/point.ts';
import type { RectF } from '../../../foundation/rect.ts';
import type { PTopic } from '../items/topic.ts';
import { MARGIN } from './branches.ts';
import { STEP, stepBetween } from './column.ts';
import { Crowd } from './crowd.ts';
import { Change, type Space } from './space.ts';

/** Places are stored in whole numbers, so what stands as typed may be off by this. */
const AS_TYPED = 3;

/** Calculating leaves what stays at most so far from its place. */
export const NOISE = 0.001;

type Direction = 'up' | 'down';

/** A branch on one side of its parent. */
interface Standing {
  /** Where its middle stood. */
  readonly height: number;
  /** Nothing for what is new there. */
  readonly before: Space | undefined;
  readonly now: Space;
}

/** The branches that have their places already, from the one in the middle outwards. */
class Column {
  private readonly branches = new Crowd<Space>();
  /** The outermost ones. */
  private readonly last: Partial<Record<Direction, Space>> = {};

  constructor(
    private readonly parent: PTopic,
    host: Space,
  ) {
    this.branches.add(host);
  }

  /** `change` is what has happened to it in the end, also where the column shows how it stood before. */
  add(branch: Space, change: Change, ...directions: readonly Direction[]): void {
    branch.change = change;
    this.branches.add(branch);
    for (const direction of directions) this.last[direction] = branch;
  }

  /** Whether one follows from the other: they stand as near as typed ones, and something there has changed. */
  isBeside(branch: Space, direction: Direction): boolean {
    const counts = (other: Space) => branch.change !== Change.none || other.change !== Change.none;
    const last = this.last[direction];
    if (last && counts(last) && this.step(branch, direction) > -AS_TYPED) return true;
    return this.isNear(branch, (other) => counts(other) && branch.roomTo(other) + AS_TYPED);
  }

  /** Up and down, others may count from another distance on, or not at all. */
  isNear(branch: Space, near: (other: Space) => number | false = (other) => branch.roomTo(other)): boolean {
    const { top, bottom } = branch.around.grownBy(MARGIN.branch + AS_TYPED);
    return this.branches
      .where((area) => area.top < bottom && area.bottom > top)
      .some((other) => {
        const distance = near(other);
        return distance !== false && branch.isNear(other, distance);
      });
  }

  /** How far out the branch had to go to be a step from the last one. */
  private step({ first }: Space, direction: Direction, typed?: number): number {
    const last = this.last[direction]?.first;
    if (!last) return Number.NEGATIVE_INFINITY;
    const way = heightOf(first) - heightOf(last);
    const step = typed ?? stepBetween(this.parent, last.height, first.height);
    return step + (direction === 'up' ? way : -way);
  }

  /** How far out it had to go to stand as if typed; less than nothing for who stands further out. */
  wayTo(branch: Space, direction: Direction): number {
    return this.wayBeyond(branch, direction, this.step(branch, direction));
  }

  /** Those that come together have been placed for each other, and only go out where they are too near. */
  wayFromNew(branch: Space, direction: Direction): number {
    if (!this.isNear(branch)) return 0;
    const way = this.wayBeyond(branch, direction, this.step(branch, direction, STEP.sub));
    return way > AS_TYPED ? way : 0;
  }

  /** The same for who only needs room. */
  wayBeyond(branch: Space, direction: Direction, start?: number): number {
    return branch.wayBeyond(
      this.branches.where(() => true),
      direction,
      start,
    );
  }
}

const heightOf = (box: RectF) => box.getCenter().y;

const moveOut = (branch: Space, direction: Direction, way: number) =>
  branch.moveBy(new Point(0, direction === 'up' ? -way : way));

/** How far out a branch has to go that is the next one in its column. */
function wayOf(
  { before: stood, now: stands }: Standing,
  before: Column,
  now: Column,
  direction: Direction,
  isGap: boolean,
): number {
  const way = now.wayTo(stands, direction);
  if (isGap) return way;
  if (!stood) return now.isNear(stands) ? way : 0;
  const nearer = before.wayTo(stood, direction);
  // On others it lies by chance.
  if (Math.abs(nearer) <= AS_TYPED || before.isNear(stood, () => 0)) return way;
  // What stood further out than that has been put there by a hand.
  if (nearer < 0) return now.isNear(stands) ? Math.max(way, 0) : 0;
  // As near as a hand has put it, but what had room has room again.
  const hadRoom = before.wayBeyond(stood, direction) <= 0;
  return Math.max(way - nearer, hadRoom ? now.wayBeyond(stands, direction) : Number.NEGATIVE_INFINITY);
}

/**
 * However the sizes in a column change, and whatever comes there: what stood as if typed stands so again, seen from the
 * branch nearest to the height of its parent, which stays. What a hand has put further out stays there as long as it has
 * room. What has gone, from these heights, leaves none.
 */
export function keepSteps(
  parent: PTopic,
  host: { readonly before: Space; readonly now: Space },
  side: readonly Standing[],
  gone: readonly number[],
): void {
  const [before, now] = [new Column(parent, host.before), new Column(parent, host.now)];
  const middle = heightOf(host.before.first);
  const off = ({ height }: Standing) => Math.abs(height - middle);
  const [nearest, ...others] = side.toSorted((a, b) => off(a) - off(b));
  if (!nearest) return;
  const away = nearest.height < middle ? 'up' : 'down';
  if (now.isNear(nearest.now) && !(nearest.before && before.isNear(nearest.before)))
    moveOut(nearest.now, away, now.wayBeyond(nearest.now, away));
  now.add(nearest.now, nearest.now.change, 'up', 'down');
  if (nearest.before) before.add(nearest.before, nearest.now.change, 'up', 'down');
  const last = { up: nearest, down: nearest };
  for (const each of others) {
    const { height } = each;
    const direction = height < nearest.height ? 'up' : 'down';
    const former = last[direction];
    const [top, bottom] = [Math.min(former.height, height), Math.max(former.height, height)];
    const isGap = gone.some((left) => top <= left && left <= bottom);
    last[direction] = each;
    const isBeside = [
      each.before && before.isBeside(each.before, direction),
      now.isBeside(each.now, direction),
    ];
    const areNew = !isGap && !each.before && !former.before;
    const wayOut = () =>
      areNew ? now.wayFromNew(each.now, direction) : wayOf(each, before, now, direction, isGap);
    const way = isGap || isBeside.some(Boolean) ? wayOut() : 0;
    if (Math.abs(way) > NOISE) moveOut(each.now, direction, way);
    now.add(each.now, each.now.change, direction);
    if (each.before) before.add(each.before, each.now.change, direction);
  }
}
