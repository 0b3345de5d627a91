/*
 * Pins down the exact order in which the walks hand out items. Most tests build the small tree
 * below, hang lines, boundaries and callouts on it, and compare the result as one string of names,
 * so a wrong order, a missing item and a repeated one all show up. The last test uses a very deep
 * map instead, and checks only that the bottom is reached.
 */
import { expect, test } from 'vitest';
import { TopicType } from '../properties/enums.ts';
import type { MapItem } from './item.ts';
import { Boundary } from './items/boundary.ts';
import { Relationship } from './items/relationship.ts';
import { Topic } from './items/topic.ts';
import { openTestMap } from './testing/openTestMap.ts';
import * as walks from './walks.ts';

/** T with subtopics A (A1, A2) and B, and callout C; more can be hung on them. */
function tree() {
  const { map } = openTestMap();
  // Names are kept beside the map, so that lines and boundaries, too, can be named in the expected
  // strings.
  const names = new Map<MapItem, string>();
  const name = <T extends MapItem>(item: T, text: string): T => {
    names.set(item, text);
    return item;
  };
  const topic = (text: string, parent: MapItem | null, topicType = TopicType.topicElement) =>
    name(new Topic(map, { topicType }, parent), text);
  const relate = (text: string, from: MapItem, to: MapItem) => name(new Relationship(map, from, to), text);
  const enclose = (text: string, ...parents: Topic[]) => name(new Boundary(map, parents), text);
  const T = topic('T', null, TopicType.centralElement);
  const A = topic('A', T);
  // Siblings are expected in the order in which they are made here.
  const [A1, A2, B] = [topic('A1', A), topic('A2', A), topic('B', T)];
  const callout = (text: string, parent: MapItem) => topic(text, parent, TopicType.calloutElement);
  const C = callout('C', T);
  const namesOf = (items: Iterable<MapItem>) => Array.from(items, (item) => names.get(item)).join(' ');
  return { map, T, A, A1, A2, B, C, callout, relate, enclose, namesOf };
}

test('branches go down to the last topic, with or without callouts', () => {
  const { T, C, callout, namesOf } = tree();
  callout('D', C);
  expect(namesOf(walks.branchOf(T))).toBe('T A A1 A2 B');
  expect(namesOf(walks.calloutsBelow(T))).toBe('T C D');
  expect(namesOf(walks.branchWithCallouts(T))).toBe('T A A1 A2 B C D');
  // Callouts come first here: C before A and B, then D, which hangs on C, before A1 and A2.
  expect(namesOf(walks.breadthFirstTraversal(T))).toBe('T C A B D A1 A2');
});

test('visible topics bring along what hangs on their lines, each once', () => {
  const { map, A, A1, A2, B, relate, enclose, callout, namesOf } = tree();
  callout('K', relate('R', A1, B));
  callout('Q', enclose('X', A1, A2));
  expect(namesOf(walks.topicsFromBottom(map))).toBe('T A A1 Q K A2 B C');
  // This is not the reverse of the order above. B is met before A, so the line R and its callout K
  // go with B; from the bottom they went with A1.
  expect(namesOf(walks.topicsFromTop(map))).toBe('K B Q A2 A1 A C T');
  expect(namesOf(walks.branchFromBottom(A))).toBe('A A1 Q K A2');
  expect(namesOf(walks.branchFromTop(A))).toBe('Q A2 K A1 A');
  // Only A's own flag changes. A1 and A2 still count as visible, but no walk gets to them through
  // A.
  A.visible.setValue(false);
  expect(namesOf(walks.branchFromBottom(A))).toBe('');
  // K is now reached through B, the other end of R. Q is gone, as both topics in its boundary are
  // below A.
  expect(namesOf(walks.topicsFromBottom(map))).toBe('T B K C');
});

test('what hangs between two trees lies with the upper one', () => {
  const { map, topic } = openTestMap('C\nF\nG');
  const line = new Relationship(map, topic('C'), topic('G'));
  const callout = new Topic(map, { topicType: TopicType.calloutElement }, line);
  // The line is met from G, the upper tree, so its callout follows G and not C.
  const order = [topic('C'), topic('F'), topic('G'), callout];
  expect(walks.topicsFromBottom(map)).toEqual(order);
  expect(walks.topicsFromTop(map)).toEqual([callout, topic('G'), topic('F'), topic('C')]);
});

test('deep walks hand out each item after all that it hangs on', () => {
  const { map, T, A, A1, A2, B, relate, enclose, callout, namesOf } = tree();
  callout('K', relate('R', A1, B));
  callout('Q', enclose('X', A1, A2));
  // X waits for A2 and R waits for B, although A1 leads to both of them earlier.
  expect(namesOf(walks.allItems(map))).toBe('T A A1 A2 X Q B R K C');
  // A relationship that leads out of the branch comes after its end inside. A boundary that reaches out of it is left out.
  expect(namesOf(walks.itemsBelow([A]))).toBe('A A1 R K A2 X Q');
  // Unlike in `allItems`, R comes right after A1, before its other end B has been met.
  expect(namesOf(walks.itemsReached([T]))).toBe('T A A1 R K A2 X Q B C');
  expect(namesOf(walks.itemsBelow([A1]))).toBe('A1 R K');
  A.collapsed.setValue(true);
  callout('D', A);
  // D hangs on the folded A itself and is still met. R comes with B, since its end A1 is not
  // reached at all.
  expect(namesOf(walks.itemsBelow([T], { entersCollapsed: false }))).toBe('T A D B R K C');
});

test('what is deleted with an item is deleted before it', () => {
  const { A, A1, B, relate, callout, namesOf } = tree();
  const R = relate('R', A1, B);
  callout('K', R);
  // Both ends of S are R, so S has to go before R, and only once.
  relate('S', R, R);
  // A1 is both a start and a subtopic of A. It is listed once, below A, where it is met first.
  expect(namesOf(walks.inDeletionOrder([A, A1]))).toBe('K S R A1 A2 A');
});

test('walks reach the end of maps that are deeper than calls can nest', () => {
  const { map, T } = tree();
  let last = T;
  for (let i = 0; i < 20_000; i++) {
    last = new Topic(map, {}, last);
  }
  // These three cover both loops: the first two walks visit an item before what follows it, the
  // last one after.
  const met = [[...walks.allItems(map)], [...walks.topicsFromBottom(map)], walks.inDeletionOrder([T])];
  expect(met.map((items) => items.includes(last))).toEqual([true, true, true]);
});
