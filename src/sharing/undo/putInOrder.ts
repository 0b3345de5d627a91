import type { Guid } from '../../foundation/guid.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { boxWithImage } from '../../model/live/measures/boxWithImage.ts';
import { putBeside } from '../../model/live/placement/putBeside.ts';
import { isAtColumn } from '../../model/live/placement/settleMoved.ts';
import { sideOf } from '../../model/live/placement/siblingOrder.ts';
import { MAP_ID } from '../values.ts';
import { NOT_RECORDED } from './settleAmongOthers.ts';
import type { OrdersByParent } from './siblingOrders.ts';

/**
 * Puts a topic where the fewest siblings are on its wrong side by their order. Of several such places, siblings that others have moved
 * since count less; then it is the one right below the nearest sibling that was above it. `below` are siblings that follow the topic.
 */
export function putInOrder(
  [topic, ...below]: readonly [Topic, ...Topic[]],
  orders: OrdersByParent,
  movedByOthers: ReadonlySet<Guid>,
): void {
  const order = orders.get(topic.parentTopic?.id ?? MAP_ID) ?? [];
  const ranks = new Map(order.map((id, rank) => [id, rank]));
  const rankOf = ({ id }: Topic) => ranks.get(id) ?? -1;
  if (rankOf(topic) < 0) return;
  const side = sideOf(topic)
    .filter((each) => !below.includes(each))
    .sort((a, b) => boxWithImage(a).top - boxWithImage(b).top);
  const siblings = side.filter((each) => each !== topic && rankOf(each) >= 0);
  let above: Topic | undefined;
  // How many more are on the wrong side than if the topic stood above all of them, times the number of siblings.
  let [wrong, fewest] = [0, 0];
  for (const each of siblings) {
    const weight = siblings.length + (movedByOthers.has(each.id) ? 0 : 1);
    wrong += rankOf(each) < rankOf(topic) ? -weight : weight;
    if (wrong > fewest || (wrong === fewest && above && rankOf(each) < rankOf(above))) continue;
    fewest = wrong;
    above = each;
  }
  const sibling = above ?? siblings[0];
  if (!sibling) return;
  const isInOrder = side[side.indexOf(topic) + (above ? -1 : 1)] === sibling;
  const [first = 0, last] = [topic, sibling].map(rankOf).sort((a, b) => a - b);
  const present = new Set(topic.parentTopic?.children.map(({ id }) => id));
  const isGapClosed = order.slice(first + 1, last).some((id) => !present.has(id));
  // One that had been put further away stays there, unless that was the room of siblings that others have taken away.
  if (!isInOrder || isGapClosed || isAtColumn(topic, side))
    putBeside(NOT_RECORDED, [topic, ...below], sibling, !above);
}
