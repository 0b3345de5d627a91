import { Point } from '../../../foundation/geometry/point.ts';
import { middleYBelow } from '../clearance/column.ts';
import type { Topic } from '../items/topic.ts';
import { isLeftOf } from '../measures/growsLeft.ts';
import { putInOrder, sideOf } from './siblingOrder.ts';

/** Whether more subtopics follow. A new topic after the last one is placed as in `placement.ts`. */
export const hasNextSibling = (topic: Topic): boolean =>
  topic.isSubtopic && topic.parentTopic?.children.at(-1) !== topic;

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
  const lower = sideOf(above)
    .map((sibling) => sibling.box.rect.top)
    .filter((top) => top > rect.top);
  // Halfway between its neighbours, it pushes them apart to both sides. Upper edges are compared, since the middle of a long text
  // is far below.
  const between = (rect.top + Math.min(...lower) + height) / 2;
  box.setCenter(new Point(x, Math.min(middleYBelow(parent, rect, height), between)));
}
