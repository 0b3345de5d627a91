/**
 * Keeps the list of subtopics in the order in which they are seen: on each side of their topic from top to bottom. It is
 * updated when a user has moved one of them.
 */

import type { Rect } from '../../../foundation/geometry/rect.ts';
import { middleY, sidesOf } from '../clearance/column.ts';
import type { Topic } from '../items/topic.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { isLeftOf } from '../measures/growsLeft.ts';

/** Nobody sees which of two topics is higher when their middles are this near; in map units. */
const SAME_HEIGHT = 8;

/** The subtopics on the same side of the parent: all visible ones with the topic itself, or those that count. None for other kinds. */
export function sideOf(topic: Topic, counts = ({ isVisible }: Topic) => isVisible): Topic[] {
  const { parentTopic, isSubtopic } = topic;
  if (!parentTopic || !isSubtopic) return [];
  const parent = boxWithImage(parentTopic);
  const isLeft = isLeftOf(boxWithImage(topic), parent);
  return parentTopic.children.filter(
    (other) => counts(other) && isLeftOf(boxWithImage(other), parent) === isLeft,
  );
}

/** The sides on which these topics stand, each once. Callers may move topics between them. */
export function* sidesWith(topics: Iterable<Topic>): Iterable<Topic[]> {
  const seen = new Set<Topic>();
  for (const topic of topics) {
    if (seen.has(topic)) continue;
    const side = sideOf(topic);
    for (const each of side) seen.add(each);
    yield side;
  }
}

/** All subtopics of a topic as they stand, also the hidden ones: on each side from top to bottom. */
export function inVisualOrder(siblings: readonly Topic[]): readonly Topic[] {
  const parent = siblings[0]?.parentTopic;
  if (!parent) return siblings;
  // Unlike `box.rect`, `boxWithImage` does not depend on whether this page has loaded the pictures yet.
  const parentBox = boxWithImage(parent);
  return sidesOf(siblings, parentBox, boxWithImage).reduce(
    (order, side) => (isSortedByHeight(side) ? order : withSide(order, sortedByHeight(side))),
    siblings,
  );
}

/** The topics of each column in the order in which they are seen, however they were selected. The columns keep their order. */
export function inColumnOrder(topics: readonly Topic[]): readonly Topic[] {
  const isGiven = new Set(topics);
  const sides = Array.from(sidesWith(topics), (side) => side.filter((topic) => isGiven.has(topic)));
  const next = new Map<Topic, Iterator<Topic>>();
  for (const column of [...sides, ...looseColumns(topics)]) {
    const inOrder = column.values();
    for (const topic of column) next.set(topic, inOrder);
  }
  return topics.map((topic) => next.get(topic)?.next().value ?? topic);
}

/** How far apart the left edges in a column may be, in map units. People who write ideas by double clicks don't hit the same line. */
const MAX_ASIDE = 40;

function looseColumns(topics: readonly Topic[]): Topic[][] {
  const columns: Topic[][] = [];
  const isInLine = (one: Rect, other: Rect) => Math.abs(one.left - other.left) <= MAX_ASIDE;
  for (const topic of topics.filter(({ isFloating }) => isFloating)) {
    const column = columns.find(([first]) => first && isInLine(first.box.rect, topic.box.rect));
    if (column) column.push(topic);
    else columns.push([topic]);
  }
  return columns.map((column) => (isSortedByHeight(column) ? column : sortedByHeight(column)));
}

/** From top to bottom. Those that stand side by side keep their order. */
export function sortedByHeight(topics: readonly Topic[]): Topic[] {
  const waiting = topics.map((topic) => ({ topic, y: middleY(boxWithImage(topic)) }));
  const ordered: Topic[] = [];
  while (waiting.length > 0) {
    const top = waiting.reduce((least, { y }) => Math.min(least, y), Number.POSITIVE_INFINITY);
    const next = waiting.findIndex(({ y }) => y <= top + SAME_HEIGHT);
    for (const { topic } of waiting.splice(next, 1)) ordered.push(topic);
  }
  return ordered;
}

/** Whether the topics are in the order of `sortedByHeight` already. Fast also for thousands in one column. */
function isSortedByHeight(topics: readonly Topic[]): boolean {
  let top = Number.POSITIVE_INFINITY;
  return topics.every((_, at) => {
    const topic = topics[topics.length - 1 - at];
    const y = topic ? middleY(boxWithImage(topic)) : top;
    top = Math.min(top, y);
    return y <= top + SAME_HEIGHT;
  });
}

/** Lists topics right before or behind one of their siblings. */
export function listBeside(topics: readonly Topic[], sibling: Topic, isBefore: boolean): void {
  const order = sideOf(sibling).filter((each) => !topics.includes(each));
  order.splice(order.indexOf(sibling) + (isBefore ? 0 : 1), 0, ...topics);
  if (sibling.parentTopic) putInOrder(sibling.parentTopic, order);
}

/** The siblings on the other side keep their places in the list, which both sides share. */
export function putInOrder(parent: Topic, side: readonly Topic[]): void {
  setOrder(parent, withSide(parent.children, side));
}

function withSide(siblings: readonly Topic[], side: readonly Topic[]): Topic[] {
  const isInSide = new Set(side);
  const next = side.values();
  return siblings.map((sibling) => (isInSide.has(sibling) ? (next.next().value ?? sibling) : sibling));
}

function setOrder({ children, changeNotes }: Topic, order: readonly Topic[]): void {
  if (order.every((child, index) => child === children[index])) return;
  changeNotes?.list(children);
  for (const [index, child] of order.entries()) children[index] = child;
}

/** Updates the order after these topics have moved, on the sides where they are now. */
export function updateSiblingOrder(moved: readonly Topic[]): void {
  const hasMoved = new Set(moved);
  for (const side of sidesWith(moved)) {
    const parent = side[0]?.parentTopic;
    if (parent) insertMoved(parent, side, hasMoved);
  }
}

/** Puts each moved topic behind the one above it. The others keep their order, also relative to those on the other side. */
function insertMoved(parent: Topic, side: readonly Topic[], hasMoved: ReadonlySet<Topic>): void {
  if (isSortedByHeight(side)) return;
  const order = sortedByHeight(side);
  const moved = order.filter((topic) => hasMoved.has(topic));
  // If the whole side has moved, no topic counts as moved past the others.
  const movedPast = new Set(moved.length < order.length ? moved : []);
  const siblings = parent.children.filter((child) => !movedPast.has(child));
  const first = siblings.findIndex((sibling) => side.includes(sibling));
  for (const topic of movedPast) {
    const above = order[order.indexOf(topic) - 1];
    siblings.splice(above ? siblings.indexOf(above) + 1 : first, 0, topic);
  }
  // The rest of the side may not have been in order before.
  setOrder(parent, withSide(siblings, order));
}
