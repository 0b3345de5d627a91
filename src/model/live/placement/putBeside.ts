import { Point } from '../../../foundation/geometry/point.ts';
import type { Topic } from '../items/topic.ts';
import type { OpenStep } from '../ports.ts';
import { moveAndRecord } from './moveBranch.ts';
import { listBeside } from './siblingOrder.ts';

/**
 * Puts topics above or below one of their siblings. Making room then moves them apart: it goes by the upper edges, and by the order
 * of the siblings where these are at the same height.
 */
export function putBeside(step: OpenStep, topics: readonly Topic[], sibling: Topic, isAbove: boolean): void {
  const top = sibling.box.rect.top + (isAbove ? -1 : 1);
  for (const topic of topics) moveAndRecord(step, topic, new Point(0, top - topic.box.rect.top));
  listBeside(topics, sibling, isAbove);
}
