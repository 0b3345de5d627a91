import { expect, test } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { TopicType } from '../../properties/enums.ts';
import { newRecord } from '../../records/schema.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import { topicSchema } from '../../records/topicRecord.ts';
import { Relationship } from '../items/relationship.ts';
import { createTopicFromData } from '../storage/itemsFromData.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { arrangeBranch, arrangeHiddenParts, arrangeMainBranches } from './oneSidedLayout.ts';

const OUTLINE = `
  C
    A
      A1
        A11
        A12
      A2
      (K)
    B
      B1
  F`;

test('a topic gets its callouts and subtopics in a column beside it', () => {
  const { topic } = openTestMap(OUTLINE);
  const [A, A1, A2, K] = ['A', 'A1', 'A2', 'K'].map((name) => topic(name).box.rect);
  const [start, height] = [A?.x, A1?.height ?? 0];
  const before = arrangeBranch(topic('A'), { toLeft: false, extraGapX: 30 });
  expect([...before.keys()].length).toBe(6);
  expect(topic('A').box.rect.x).toBe(start);
  for (const rect of [A1, A2, K]) expect(rect?.left).toBe((A?.right ?? 0) + 80);
  // From top to bottom: the callout, A1 in a band as high as its own two subtopics, A2.
  const middles = [K, A1, A2].map((rect) => (rect?.getCenter().y ?? 0) - (A?.getCenter().y ?? 0));
  const spacing = 1.5 * height + 30;
  expect(middles.map(Math.round)).toEqual([-spacing, 0, spacing].map(Math.round));
});

test('main branches grow to the side on which they start', () => {
  const { map, topic } = openTestMap(OUTLINE);
  topic('B').box.setPosition(new Point(-300, 0));
  arrangeMainBranches(map);
  expect(topic('B1').box.rect.right).toBe(topic('B').box.rect.left - 50);
  expect(topic('A1').box.rect.left).toBe(topic('A').box.rect.right + 50);
});

test.each([
  ['A', ['A1', 'A11', 'A12', 'A2']],
  ['A1', ['A11', 'A12']],
  ['F', ['F1']],
])('only what is hidden moves on a map with stored places: %s is folded', (folded, hidden) => {
  const { map, topic } = openTestMap(`${OUTLINE}\n    F1`);
  const places = () =>
    new Map(map.topics.map((item) => [item.text.getValue(), item.box.position.toString()]));
  const before = places();
  arrangeHiddenParts(map);
  expect(places()).toEqual(before);
  topic(folded).collapsed.setValue(true);
  arrangeHiddenParts(map);
  const moved = [...places()].filter(([name, place]) => before.get(name) !== place).map(([name]) => name);
  expect(moved).toEqual(hidden);
});

test('new subtopics come below those that stand on their side already', () => {
  const { topic } = openTestMap('C\n  A\n    right\n      below\n    left\n    new');
  const { right } = topic('A').box.rect;
  for (const [name, x, y] of [
    ['right', right + 50, 0],
    ['below', right + 200, 300],
    ['left', -400, 600],
  ] as const)
    topic(name).box.setPosition(new Point(x, y));
  arrangeBranch(topic('A'), { toLeft: false }, [topic('new')]);
  expect(topic('new').box.rect.top).toBe(topic('below').box.rect.bottom + 20);
});

test('hidden callouts of lines wait in a row above the map', () => {
  const { map, topic } = openTestMap('C\n  A');
  const line = new Relationship(map, topic('C'), topic('A'));
  const hidden = ['K', 'L'].map((name) => {
    const callout = createTopicFromData(
      map,
      newRecord(topicSchema, { guid: idOf(name), topicType: TopicType.calloutElement, refId: line.id }),
    );
    callout.visible.setValue(false);
    return callout;
  });
  arrangeHiddenParts(map, [topic('A')]);
  expect(hidden[0]?.box.rect.bottom).not.toBeCloseTo(-1000);
  arrangeHiddenParts(map);
  const [first, second] = hidden.map(({ box }) => box.rect);
  for (const rect of [first, second]) expect(rect?.bottom).toBeCloseTo(-1000);
  expect(first?.right).toBe(0);
  expect(second?.left).toBe(0);
});
