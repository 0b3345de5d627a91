import { Point } from '../../../foundation/geometry/point.ts';
import { marginOf } from '../clearance/branches.ts';
import { isRoot } from '../clearance/column.ts';
import { overlapInX } from '../clearance/footprint.ts';
import type { Topic } from '../items/topic.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { isLeftOf } from '../measures/growsLeft.ts';
import { putInOrder } from './siblingOrder.ts';

/**
 * Whether more subtopics follow. A new topic after the last one is placed as in `placement.ts`. Main topics that others have added
 * while this one was selected don't count: otherwise, most of what several people type at the same time would go to one side.
 */
export function hasNextSibling(topic: Topic): boolean {
  const { isSubtopic, parentTopic: parent, map } = topic;
  if (!isSubtopic || !parent) return false;
  const isCounted = (sibling: Topic) => !isRoot(parent) || !map.userState.addedByOthers.has(sibling);
  return parent.children.findLast(isCounted) !== topic;
}

/** Places a new topic right below the one from which it was created. All others make room. */
export const placeBelow = (topic: Topic, above: Topic): void => placeNextTo(topic, above, false);

/** Places a new floating topic below another one with all that hangs on it, but above the next one. Those below make room. */
export function placeFloatingBelow(topic: Topic, above: Topic): void {
  const { rect } = above.box;
  const tops = topic.map.floats
    .filter((other) => other !== topic && other.isVisible && overlapInX(other.box.rect, rect))
    .map(({ box }) => box.rect.top)
    .filter((top) => top >= rect.bottom);
  const bottom = above.box.branchArea(boxWithImage).bottom + marginOf(above);
  topic.box.setPosition(new Point(rect.left, Math.min(bottom, ...tops)));
}

/** Places a topic right above or below one of its siblings. */
export function placeNextTo(topic: Topic, sibling: Topic, isAbove: boolean): void {
  const { parentTopic: parent, box } = topic;
  if (!parent) return;
  const others = parent.children.filter((child) => child !== topic);
  others.splice(others.indexOf(sibling) + (isAbove ? 0 : 1), 0, topic);
  putInOrder(parent, others);

  const beside = boxWithImage(sibling);
  const isLeft = isLeftOf(beside, boxWithImage(parent));
  const x = isLeft ? beside.right - boxWithImage(topic).width : beside.left;
  // Making room goes by the upper edges.
  box.setPosition(new Point(x, beside.top + (isAbove ? -1 : 1)));
}
