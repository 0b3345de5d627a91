import type { RectF } from '../../../foundation/rect.ts';
import { boxOf } from '../clearance/boxOf.ts';
import type { PTopic } from '../items/topic.ts';

/**
 * A branch goes on in the direction in which it stands from the topic before it, and callouts grow as their host does.
 * So subtopics and longer texts go away from what is there already. Other boxes than those of now may be asked about.
 */
export function growsLeft(topic: PTopic, boxAt: (topic: PTopic) => RectF = boxOf): boolean {
  let from = topic;
  while (from.isCallout && from.pTarent) from = from.pTarent;
  const { central, floats } = topic.map;
  const before = from.isCallout ? (central ?? floats[0]) : from.pTarent;
  return before ? isLeftOf(boxAt(from), boxAt(before)) : false;
}

export const isLeftOf = (box: RectF, other: RectF): boolean => box.getCenter().x <= other.getCenter().x;
