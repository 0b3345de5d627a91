/** Callouts above and below their parent. Earlier ones are nearer to it, and get their places first. */
import { Point } from '../../../foundation/geometry/point.ts';
import type { Topic } from '../items/topic.ts';
import type { Branches } from './branches.ts';
import type { ChangedMap } from './changedMap.ts';
import { middleY, SPACING } from './column.ts';
import type { Footprint } from './footprint.ts';
import { DEFAULT_TOLERANCE, NOISE } from './keepSpacing.ts';

/** How near callouts stand to the subtopics beside them. */
const CALLOUT_GAP = 8;

/** Returns the callouts at their default places, with the small distance by which they are off. `placed` begins with the parent. */
export function calloutsAtDefault(
  callouts: readonly Topic[],
  placed: Footprint[],
  { footprintOf }: Branches,
): Map<Topic, number> {
  const found = new Map<Topic, number>();
  for (const callout of callouts) {
    const footprint = footprintOf(callout);
    const offset = distanceToDefault(footprint, placed);
    if (Math.abs(offset) <= DEFAULT_TOLERANCE) found.set(callout, offset);
    placed.push(footprint);
  }
  return found;
}

/** Callouts that were at their default places return there, and others make way. `placed` begins with the parent. */
export function separateCallouts(
  callouts: readonly Topic[],
  placed: Footprint[],
  { past, branches, former }: ChangedMap,
): void {
  const [parent] = placed;
  for (const callout of callouts) {
    const footprint = branches.footprintOf(callout);
    const offBefore = past.hasStayed(callout) ? former.defaultCallouts.get(callout) : undefined;
    if (parent && offBefore !== undefined) {
      const offset = distanceToDefault(footprint, placed) - offBefore;
      if (Math.abs(offset) > NOISE)
        footprint.moveBy(new Point(0, directionFrom(parent, footprint) === 'up' ? -offset : offset));
    } else if (parent && placed.some((other) => footprint.collidesWith(other))) {
      footprint.moveBy(footprint.offsetToClear(placed, directionFrom(parent, footprint), CALLOUT_GAP));
    }
    placed.push(footprint);
  }
}

/** How much further out the default place of a callout is: clear of its parent, which is the first in `placed`, and of the rest. */
function distanceToDefault(callout: Footprint, placed: readonly Footprint[]): number {
  const [parent = callout] = placed;
  const start = SPACING.callout - Math.abs(middleY(callout.mainBox) - middleY(parent.mainBox));
  return callout.distanceBeyond(placed, directionFrom(parent, callout), start, CALLOUT_GAP);
}

const directionFrom = (middle: Footprint, { mainBox }: Footprint) =>
  middleY(mainBox) < middleY(middle.mainBox) ? 'up' : 'down';
