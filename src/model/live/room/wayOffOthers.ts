import { Point } from '../../../foundation/point.ts';
import type { PTopic } from '../items/topic.ts';
import { boxOf } from './boxOf.ts';
import { Change, marginOf, Space } from './space.ts';

/** The shortest way on which topics that were laid on others get to a free place, as one piece. */
export function wayOffOthers(laid: readonly PTopic[]): Point {
  const [first, ...more] = laid.filter(({ isVisible }) => isVisible);
  if (!first) return new Point();
  const piece = new Space(boxOf(first), Change.changed, marginOf(first));
  for (const topic of more) piece.add(boxOf(topic));
  const isLaid = new Set(laid);
  const others = first.map.topics
    .filter((topic) => topic.isVisible && !isLaid.has(topic))
    .map((topic) => new Space(boxOf(topic)));
  const ways = (['down', 'up', 'right', 'left'] as const).map((to) => piece.wayOut(others, to));
  return ways.reduce((nearest, way) => (way.length < nearest.length ? way : nearest));
}
