import { Point } from '../../../foundation/point.ts';
import type { RectF } from '../../../foundation/rect.ts';
import type { PTopic } from '../items/topic.ts';
import { MARGIN } from './branches.ts';
import { STEP, stepBetween } from './column.ts';
import { Crowd } from './crowd.ts';
import type { Space } from './space.ts';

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
  /** It was placed below the others when it came from elsewhere, before they closed the gap that it left there. */
  readonly hasArrived?: boolean;
}

/** The branches that have their places already, from the one in the middle outwards. */
class Column {
  private readonly branches = new Crowd<Space>();
  /** The one in the middle is the first one in both directions. */
  private first: Space | undefined;
  private readonly last: Partial<Record<Direction, Space>> = {};

  constructor(
    private readonly parent: PTopic,
    host: Space,
  ) {
    this.branches.add(host);
  }

  add(branch: Space, direction: Direction): void {
    this.branches.add(branch);
    this.first ??= branch;
    this.last[direction] = branch;
  }

  private beside({ around }: Space): Space[] {
    const { top, bottom } = around.grownBy(MARGIN.branch);
    return this.branches.where((area) => area.top < bottom && area.bottom > top);
  }

  isUnder(branch: Space): boolean {
    return this.beside(branch).some((other) => branch.isNear(other, 0));
  }

  /**
   * How far out the branch has to go to stand as if typed, or a given step from the last one; less than nothing for who
   * stands further out.
   */
  wayTo(branch: Space, direction: Direction, given?: number): number {
    const last = (this.last[direction] ?? this.first)?.first;
    if (!last) return this.wayBeyond(branch, direction);
    const down = heightOf(branch.first) - heightOf(last);
    const step = given ?? stepBetween(this.parent, last.height, branch.first.height);
    return this.wayBeyond(branch, direction, step - (direction === 'down' ? down : -down));
  }

  /** The same for who only needs room. */
  wayBeyond(branch: Space, direction: Direction, start = Number.NEGATIVE_INFINITY): number {
    const { top, bottom } = branch.around;
    const reach = (area: RectF) => (direction === 'up' ? bottom - area.top : area.bottom - top);
    const ahead = this.branches.where((area) => reach(area) + MARGIN.branch > start);
    return branch.wayBeyond(ahead, direction, start);
  }
}

export const heightOf = (box: RectF) => box.getCenter().y;

interface Columns {
  readonly before: Column;
  readonly now: Column;
}

/** How far out a branch has to go that was there before. */
function wayBack({ before, now }: Columns, stood: Space, stands: Space, direction: Direction): number {
  const way = now.wayTo(stands, direction);
  // Nothing is above or below it.
  if (!Number.isFinite(way)) return 0;
  const nearer = before.wayTo(stood, direction);
  // On others it lies by chance.
  if (Math.abs(nearer) <= AS_TYPED || before.isUnder(stood)) return Math.abs(way - nearer) <= NOISE ? 0 : way;
  // What stood further out than that has been put there by a hand.
  if (nearer < 0) return now.wayBeyond(stands, direction) > NOISE ? Math.max(way, 0) : 0;
  // As near as a hand has put it, but what had room has room again.
  const hadRoom = before.wayBeyond(stood, direction) <= NOISE;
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
  const columns = { before: new Column(parent, host.before), now: new Column(parent, host.now) };
  const { before, now } = columns;
  const middle = heightOf(host.before.first);
  const off = ({ height }: Standing) => Math.abs(height - middle);
  const ordered = side.toSorted((a, b) => off(a) - off(b));
  const [nearest] = ordered;
  const last: Partial<Record<Direction, Standing>> = {};
  for (const each of ordered) {
    const { height } = each;
    const isFirst = each === nearest;
    const direction = height < (isFirst ? middle : (nearest?.height ?? middle)) ? 'up' : 'down';
    const inner = isFirst ? undefined : (last[direction] ?? nearest);
    last[direction] = each;
    const isBetween = (left: number) => inner && (left - inner.height) * (left - height) <= 0;
    const wayOut = () => {
      if (gone.some(isBetween)) return now.wayTo(each.now, direction);
      if (each.before) return wayBack(columns, each.before, each.now, direction);
      // Those that come together have been placed for each other.
      const step = inner && !inner.before ? STEP.sub : undefined;
      const mustStep = (each.hasArrived && inner) || now.wayBeyond(each.now, direction) > NOISE;
      return mustStep ? now.wayTo(each.now, direction, step) : 0;
    };
    const way = wayOut();
    if (Math.abs(way) > NOISE) each.now.moveBy(new Point(0, direction === 'up' ? -way : way));
    now.add(each.now, direction);
    if (each.before) before.add(each.before, direction);
  }
}
