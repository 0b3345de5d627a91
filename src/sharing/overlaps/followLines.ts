/**
 * Whoever moves a branch takes along the callouts of its relationships and boundaries. But one stays behind when somebody else has just
 * added or moved it. Then it follows later.
 */
import type { Point } from '../../foundation/geometry/point.ts';
import { offsetClearOfTopics, offsetToFreePlace } from '../../model/live/clearance/offsetToFreePlace.ts';
import { isRelationship } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { moveBy } from '../../model/live/placement/placement.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';

/** Moves each callout as far as `ways` says, or to the nearest free place there. Returns all that have moved. */
export function followLines(ways: ReadonlyMap<Topic, Point>): ReadonlySet<Topic> {
  for (const [callout, way] of ways) {
    const branch = branchWithCallouts(callout);
    moveBy(branch, way);
    // Like their lines, callouts of relationships may run over those of the branches.
    const isOnLines = isRelationship(callout.parent);
    moveBy(branch, isOnLines ? offsetClearOfTopics(callout) : offsetToFreePlace(branch));
  }
  return new Set([...ways.keys()].flatMap(branchWithCallouts));
}
