import { Point } from '../../../foundation/point.ts';
import type { RectF } from '../../../foundation/rect.ts';
import type { PTopic } from '../items/topic.ts';
import { Crowd } from '../measures/crowd.ts';
import { MARGIN } from './branches.ts';
import { STEP, stepBetween } from './column.ts';
import { Space } from './space.ts';

/** Places are stored in whole numbers, so what stands as typed may be off by this. */
export const AS_TYPED = 3;

/** Calculating leaves what stays at most so far from its place. */
export const NOISE = 0.001;

type Direction = 'up' | 'down';

/** How a branch stood in its column. */
export interface Step {
  /** Than if it had been typed there; less than nothing for who stood further out. */
  readonly nearer: number;
  readonly hadRoom: boolean;
}

export const TYPED: Step = { nearer: 0, hadRoom: true };

/** A branch on one side of its parent. */
interface Standing {
  /** Of its middle below that of the parent, before anything has changed. */
  readonly height: number;
  readonly branch: Space;
  /** Nothing for what is new there. */
  readonly step: Step | undefined;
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

  isUnder(branch: Space): boolean {
    const { top, bottom } = branch.around;
    const beside = this.branches.where((area) => area.top <= bottom && area.bottom >= top);
    return beside.some((other) => branch.isNear(other, 0));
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

/** From the one nearest to the height of the parent, with the directions in which the others stand from it. */
function outwards<T extends { readonly height: number }>(side: readonly T[]): (readonly [T, Direction])[] {
  const ordered = side.toSorted((a, b) => Math.abs(a.height) - Math.abs(b.height));
  const middle = ordered[0]?.height ?? 0;
  return ordered.map((each, place) => [each, each.height < (place === 0 ? 0 : middle) ? 'up' : 'down']);
}

/** How the branches of a side stand. */
export function stepsOf(
  parent: PTopic,
  host: RectF,
  side: readonly PTopic[],
  branchOf: (topic: PTopic) => Space,
): Map<PTopic, Step> {
  const column = new Column(parent, new Space(host));
  const standing = side.map((topic) => {
    const branch = branchOf(topic);
    return { topic, branch, height: branch.first.top - host.top };
  });
  const steps = new Map<PTopic, Step>();
  for (const [{ topic, branch }, direction] of outwards(standing)) {
    const way = column.wayTo(branch, direction);
    // On others it lies by chance.
    const nearer = way > AS_TYPED && column.isUnder(branch) ? 0 : way;
    const hadRoom = nearer <= AS_TYPED || column.wayBeyond(branch, direction) <= NOISE;
    steps.set(topic, { nearer, hadRoom });
    column.add(branch, direction);
  }
  return steps;
}

/** How far out a branch has to go that was there before. */
function wayBack(now: Column, branch: Space, direction: Direction, { nearer, hadRoom }: Step): number {
  const way = now.wayTo(branch, direction);
  // Nothing is above or below it.
  if (!Number.isFinite(way)) return 0;
  // What stood further out than as typed has been put there by a hand.
  if (nearer < -AS_TYPED) return now.wayBeyond(branch, direction) > NOISE ? Math.max(way, 0) : 0;
  // So has what stood nearer, but what had room has room again.
  const needsRoom = hadRoom && nearer > NOISE;
  return needsRoom ? Math.max(way - nearer, now.wayBeyond(branch, direction)) : way - nearer;
}

/**
 * However the sizes in a column change, and whatever comes there or goes: what stood as if typed stands so again, seen from
 * the branch nearest to the height of its parent, which stays. What a hand has put further out stays there as long as it has
 * room.
 */
export function keepSteps(parent: PTopic, host: Space, side: readonly Standing[]): void {
  const column = new Column(parent, host);
  const last: Partial<Record<Direction, Standing>> = {};
  const ordered = outwards(side);
  const nearest = ordered[0]?.[0];
  for (const [each, direction] of ordered) {
    const { branch, step } = each;
    const inner = each === nearest ? undefined : (last[direction] ?? nearest);
    last[direction] = each;
    const wayOut = () => {
      if (step) return wayBack(column, branch, direction, step);
      const mustStep = (each.hasArrived && inner?.step) || column.wayBeyond(branch, direction) > NOISE;
      // Those that come together have been placed for each other.
      return mustStep ? column.wayTo(branch, direction, inner && !inner.step ? STEP.sub : undefined) : 0;
    };
    const way = wayOut();
    if (Math.abs(way) > NOISE) branch.moveBy(new Point(0, direction === 'up' ? -way : way));
    column.add(branch, direction);
  }
}
