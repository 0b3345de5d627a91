import { Point } from '../../../foundation/geometry/point.ts';
import { Branches, MARGIN } from '../clearance/branches.ts';
import { isRoot, middleYBelow } from '../clearance/column.ts';
import type { Topic } from '../items/topic.ts';
import { isLeftOf } from '../measures/growsLeft.ts';
import { putInOrder, sideOf } from './siblingOrder.ts';

/**
 * Whether more subtopics follow. A new topic after the last one is placed as in `placement.ts`. Main topics that others have added
 * while this one was selected don't count: otherwise, most of what several people type at the same time would go to one side.
 */
export function hasNextSibling(topic: Topic): boolean {
  const { isSubtopic, parentTopic: parent, map } = topic;
  if (!isSubtopic || !parent) return false;
  const isCounted = (sibling: Topic) => !isRoot(parent) || !map.addedByOthers.has(sibling);
  return parent.children.findLast(isCounted) !== topic;
}

/** Places a new topic right below the one from which it was created. All others make room. */
export function placeBelow(topic: Topic, above: Topic): void {
  const { parentTopic: parent, box } = topic;
  if (!parent) return;
  const others = parent.children.filter((child) => child !== topic);
  others.splice(others.indexOf(above) + 1, 0, topic);
  putInOrder(parent, others);

  const { rect } = above.box;
  const { width, height } = box.size;
  const isLeft = isLeftOf(rect, parent.box.rect);
  const x = isLeft ? rect.right - width / 2 : rect.left + width / 2;
  const [next] = sideOf(above)
    .filter((sibling) => sibling !== topic && sibling.box.rect.top > rect.top)
    .sort((one, other) => one.box.rect.top - other.box.rect.top);
  const nextTop = next?.box.rect.top ?? Number.POSITIVE_INFINITY;
  const { bottom } = new Branches().footprintOf(above).bounds;
  // The new topic belongs below all that hangs on the upper one, if the next one stands there, too. Else only their upper edges are
  // compared, since the middle of a long text is far below.
  const top = next && bottom < nextTop ? bottom + MARGIN.branch : rect.top + height;
  // Halfway between its neighbours, it pushes them apart to both sides.
  const lowest = (top + nextTop) / 2;
  const wanted = Math.max(middleYBelow(parent, rect, height), top + height / 2);
  box.setCenter(new Point(x, Math.min(wanted, lowest)));
}
