import { Point } from '../../../foundation/geometry/point.ts';
import type { Topic } from '../items/topic.ts';
import type { OpenStep } from '../ports.ts';
import { moveAndRecord } from './moveBranch.ts';
import { putInOrder, sideOf, sortedByHeight } from './siblingOrder.ts';

/** Puts topics above or below one of their siblings. Making room goes by the upper edges, and then moves them apart. */
export function putBeside(step: OpenStep, topics: readonly Topic[], sibling: Topic, isAbove: boolean): void {
  const { parentTopic: parent } = sibling;
  if (!parent) return;
  const order = sortedByHeight(sideOf(sibling)).filter((each) => !topics.includes(each));
  order.splice(order.indexOf(sibling) + (isAbove ? 0 : 1), 0, ...topics);
  const first = sibling.box.rect.top + (isAbove ? -topics.length : 1);
  for (const [index, topic] of topics.entries())
    moveAndRecord(step, topic, new Point(0, first + index - topic.box.rect.top));
  putInOrder(parent, order);
}
