/**
 * Subtopics are read in the order in which one sees them, on each side of their topic from top to bottom. So the order
 * follows when a hand has moved one of them.
 */
import type { PTopic } from '../items/topic.ts';
import { isLeftOf } from '../room/growsLeft.ts';

/** Nobody sees which of two topics is higher when their middles are this near; in map units. */
const LEVEL = 8;

/** The visible subtopics on the same side of the parent, the topic itself included; none for other kinds of topics. */
export function sideOf({ pTarent, isNormalTopic, box }: PTopic): PTopic[] {
  if (!pTarent || !isNormalTopic) return [];
  const { rect } = pTarent.box;
  const isLeft = isLeftOf(box.rect, rect);
  return pTarent.children.filter((other) => other.isVisible && isLeftOf(other.box.rect, rect) === isLeft);
}

/** From top to bottom. Those that stand side by side keep their order. */
export function byHeight(topics: readonly PTopic[]): PTopic[] {
  const waiting = topics.map((topic) => ({ topic, y: topic.box.center.y }));
  const ordered: PTopic[] = [];
  while (waiting.length > 0) {
    const top = waiting.reduce((least, { y }) => Math.min(least, y), Number.POSITIVE_INFINITY);
    const next = waiting.findIndex(({ y }) => y <= top + LEVEL);
    for (const { topic } of waiting.splice(next, 1)) ordered.push(topic);
  }
  return ordered;
}

/** The other siblings keep their places in the list, which both sides share. */
export function putInOrder(parent: PTopic, topics: readonly PTopic[]): void {
  const { children, notes } = parent;
  const moving = new Set(topics);
  const next = topics.values();
  const order = children.map((child) => (moving.has(child) ? (next.next().value ?? child) : child));
  if (order.every((child, place) => child === children[place])) return;
  notes?.list(children);
  order.forEach((child, place) => {
    children[place] = child;
  });
}

/** After a move of these topics, for the sides on which they have arrived. */
export function followHeights(moved: Iterable<PTopic>): void {
  const settled = new Set<PTopic>();
  for (const topic of moved) {
    if (settled.has(topic)) continue;
    const side = sideOf(topic);
    for (const each of side) settled.add(each);
    if (topic.pTarent) putInOrder(topic.pTarent, byHeight(side));
  }
}
