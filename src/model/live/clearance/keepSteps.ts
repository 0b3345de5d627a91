import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { PlaceIndex } from '../measures/placeIndex.ts';
import { MARGIN } from './branches.ts';
import { STEP, stepBetween } from './column.ts';
import type { Space } from './space.ts';

/** A topic stands as typed when it is no further than this from where the editor would place it. Stored places are rounded. */
export const TYPED_TOLERANCE = 3;

/** Smaller distances are rounding errors. */
export const NOISE = 0.001;

type Direction = 'up' | 'down';

/** How a branch stood in its column. */
export interface Step {
  /** Map units by which it stood nearer to the middle branch than as typed; negative if it stood further out. */
  readonly nearer: number;
  /** It kept its distance to the others. */
  readonly hadRoom: boolean;
}

export const TYPED: Step = { nearer: 0, hadRoom: true };

/** A branch on one side of its parent. */
interface Standing {
  readonly branch: Space;
  /** Undefined for a branch that is new there. */
  readonly step: Step | undefined;
}

/** What else stands there: the parent itself, and branches that reach round it from its other side. */
export type Others = readonly [Space, ...Space[]];

/** The branches that have their places already, from the one in the middle outwards. */
class Column {
  private readonly branches: PlaceIndex<Space>;
  /** The branch in the middle, from which both directions start. */
  private first: Standing | undefined;
  private readonly last: Partial<Record<Direction, Standing>> = {};

  constructor(
    private readonly parent: Topic,
    others: Others,
  ) {
    this.branches = new PlaceIndex(others);
  }

  add(standing: Standing, direction: Direction): void {
    this.branches.add(standing.branch);
    this.first ??= standing;
    this.last[direction] = standing;
  }

  isUnder(branch: Space): boolean {
    const { top, bottom } = branch.around;
    const beside = this.branches.candidates((area) => area.top <= bottom && area.bottom >= top);
    return beside.some((other) => branch.isNear(other, 0));
  }

  /** How far out the branch has to go to stand as typed after the last one there; negative when it stands further out. */
  wayToTyped({ branch, step }: Standing, direction: Direction): number {
    const last = this.last[direction] ?? this.first;
    if (!last) return Number.NEGATIVE_INFINITY;
    const [box, inner] = [branch.first, last.branch.first];
    const down = middleY(box) - middleY(inner);
    // Two new neighbours were placed together by one command, so they only keep the smallest step.
    const apart = step || last.step ? stepBetween(this.parent, inner.height, box.height) : STEP.sub;
    return apart - (direction === 'down' ? down : -down);
  }

  /** How far out it has to go to have room: at least as far as `start`. */
  wayBeyond(branch: Space, direction: Direction, start = 0): number {
    const { top, bottom } = branch.around;
    const reach = (area: Rect) => (direction === 'up' ? bottom - area.top : area.bottom - top);
    const ahead = this.branches.candidates((area) => reach(area) + MARGIN.branch > start);
    return branch.wayBeyond(ahead, direction, start);
  }
}

export const middleY = (box: Rect) => box.getCenter().y;

/** From the middle branch outwards, each with its direction from there. */
function outwards<T extends Standing>(side: readonly T[]): (readonly [T, Direction])[] {
  const column = side.toSorted((a, b) => a.branch.first.top - b.branch.first.top);
  // Only the branch that was the middle one before has this value, as it had no neighbour towards the middle.
  const before = column.findIndex(({ step }) => step?.nearer === Number.NEGATIVE_INFINITY);
  const middle = before < 0 ? (column.length - 1) >> 1 : before;
  return column
    .map((each, place) => ({ each, out: place - middle }))
    .sort((a, b) => Math.abs(a.out) - Math.abs(b.out))
    .map(({ each, out }) => [each, out < 0 ? 'up' : 'down']);
}

/** How the branches of a side stand. */
export function stepsOf(
  parent: Topic,
  others: Others,
  side: readonly Topic[],
  branchOf: (topic: Topic) => Space,
): Map<Topic, Step> {
  const column = new Column(parent, others);
  const standing = side.map((topic) => ({ topic, branch: branchOf(topic), step: TYPED }));
  const steps = new Map<Topic, Step>();
  for (const [each, direction] of outwards(standing)) {
    const { topic, branch } = each;
    const way = column.wayToTyped(each, direction);
    // It only matters whether it had room, not how much, so the search needs to start only just below zero.
    const room = column.wayBeyond(branch, direction, Number.isFinite(way) ? -2 * TYPED_TOLERANCE : way);
    const hadRoom = room <= NOISE;
    // A branch that covered others was not put there on purpose, so it counts as standing as typed.
    const nearer = !hadRoom && column.isUnder(branch) ? 0 : Math.max(way, room);
    steps.set(topic, { nearer, hadRoom });
    column.add(each, direction);
  }
  return steps;
}

/** How far out a branch has to go to stand as it did before the change. */
function wayBack(now: Column, standing: Standing, direction: Direction): number {
  const { branch, step } = standing;
  // New branches were placed by a command, and those further out than as typed by a user.
  const isPlaced = !step || step.nearer < -TYPED_TOLERANCE;
  if (isPlaced && now.wayBeyond(branch, direction) <= NOISE) return 0;
  const way = now.wayBeyond(branch, direction, now.wayToTyped(standing, direction));
  // Nothing is above or below it.
  if (!Number.isFinite(way)) return 0;
  if (isPlaced) return way;
  // What stood nearer does so again, unless it would lose the room that it had.
  const back = way - step.nearer;
  return step.hadRoom && step.nearer > NOISE ? now.wayBeyond(branch, direction, back) : back;
}

/**
 * Moves the branches of a column after a change. Those that stood as typed do so again, counted from the middle branch, which
 * stays. Those that a user has put further out stay there as long as they have room.
 */
export function keepSteps(parent: Topic, others: Others, side: readonly Standing[]): void {
  const column = new Column(parent, others);
  for (const [standing, direction] of outwards(side)) {
    const way = wayBack(column, standing, direction);
    if (Math.abs(way) > NOISE) standing.branch.moveBy(new Point(0, direction === 'up' ? -way : way));
    column.add(standing, direction);
  }
}
