import { expect, test } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { defined } from '../../../foundation/testing/defined.ts';
import { openShared } from '../../../history/testing/openWithHistory.ts';
import { NewTopicKind } from '../../properties/viewEnums.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import { changeText } from '../commands/changeText.ts';
import type { Topic } from '../items/topic.ts';
import { mapRecord } from '../storage/saveMap.ts';
import { typeTopic } from '../testing/commands.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { coveredTopics } from '../testing/tidiness.ts';
import { branchOf } from '../walks.ts';
import { sideOf, sortedByHeight } from './siblingOrder.ts';

const { sibling, child } = NewTopicKind;

test.each([
  ['main topics', 'C', 60],
  ['subtopics', 'T', 40],
  ['subtopics of a callout', 'K', 40],
])('among %s, Enter adds one right below, for all users, and undo removes it', (_, parent, spacing) => {
  const { mine, theirs } = openShared(parent === 'C' ? 'C' : 'C\n  T\n    (K)');
  const { map, topic, stack } = mine;
  const add = (to: string, kind: NewTopicKind, text: string) =>
    typeTopic(map.topics.find((each) => each.text.getValue() === to) ?? topic(to), text, kind);
  for (const text of ['a', 'b', 'c', 'd']) add(parent, child, text);
  for (const text of ['1', '2', '3']) add('b', child, text);
  const orderIn = (of = map) =>
    of
      .getTopic(idOf(parent))
      ?.children.map(({ text }) => text.getValue())
      .join('');

  const column = sideOf(add('b', sibling, 'new'));
  expect([orderIn(), orderIn(theirs.map), orderIn(openTestMap(mapRecord(map)).map)]).toEqual(
    Array(3).fill('abnewcd'),
  );
  expect(sortedByHeight(column)).toEqual(column);
  expect(column).toContain(topic(parent).children[1]);
  const heights = column.map(({ box }) => box.center.y);
  expect(Math.min(...heights.slice(1).map((y, i) => y - (heights[i] ?? 0)))).toBeGreaterThanOrEqual(
    spacing - 1,
  );
  expect(coveredTopics(map)).toEqual([]);
  // The text and the topic are two steps.
  for (let i = 0; i < 2; i++) stack.undo();
  expect([orderIn(), orderIn(theirs.map)]).toEqual(['abcd', 'abcd']);
  for (let i = 0; i < 2; i++) stack.redo();
  expect([orderIn(), orderIn(theirs.map)]).toEqual(['abnewcd', 'abnewcd']);
});

test('Enter creates the next topic right below, also above a long text', () => {
  const { topic } = openTestMap('C');
  const [first] = ['a', 'b\n'.repeat(9), 'c'].map((text) => typeTopic(topic('C'), text));
  const made = typeTopic(defined(first), 'new', sibling);
  const column = sideOf(made);
  expect(column.indexOf(made)).toBe(1);
  expect(sortedByHeight(column)).toEqual(column);
});

test.each(['left', 'right'] as const)(
  'on the %s, the next topic is in line with a longer text above',
  (side) => {
    const { topic } = openTestMap('C\n  A\n    A1\n    A2');
    const x = side === 'left' ? -1 : 1;
    topic('A').box.setCenter(new Point(300 * x, 0));
    for (const [row, { box }] of topic('A').children.entries())
      box.setCenter(new Point(450 * x, 40 * row - 20));
    changeText(topic('A1'), 'a text that is longer than a new one');
    const edge = side === 'left' ? 'right' : 'left';
    expect(typeTopic(topic('A1'), 'new', sibling).box.rect[edge]).toBeCloseTo(topic('A1').box.rect[edge]);
  },
);

test('the next floating topic stands below the branch of the one above, whatever is beside that', () => {
  const { topic } = openTestMap('C\nF\n  F1\n  F2\n  F3\nG');
  for (const [name, x, y] of [
    ['C', -600, 0],
    ['F', 0, -100],
    ['F1', 100, -140],
    ['F2', 100, -60],
    ['F3', 100, 20],
    ['G', -200, -40],
  ] as const)
    topic(name).box.setPosition(new Point(x, y));
  const { rect } = typeTopic(topic('F'), 'new', sibling).box;
  expect([rect.left, rect.top > topic('F3').box.rect.bottom]).toEqual([0, true]);
});

test.each([
  ['stays where it is, if there is room', 200, 0],
  ['goes up only as far as needed', 90, 60],
])('a large branch %s when Enter adds a topic below it', (_, up, most) => {
  const { topic } = openTestMap('C\n  T');
  const [large] = ['a', 'b', 'c'].map((text) => typeTopic(topic('T'), text)) as [Topic];
  for (const text of ['1', '2', '3', '4', '5', '6']) typeTopic(large, text);
  for (const { box } of branchOf(large)) box.setCenter(box.center.minus(new Point(0, up)));
  const before = large.box.center.y;
  typeTopic(large, 'a text as long as the subtopics are far away', sibling);
  expect(before - large.box.center.y).toBeLessThanOrEqual(most);
});
