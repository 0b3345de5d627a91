import { expect, test } from 'vitest';
import { openShared, openWithHistory } from '../../../history/testing/openWithHistory.ts';
import { shownOf } from '../../../view2d/testing/shownOf.ts';
import { lastStep, select } from '../testing/commands.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { changeText } from './changeText.ts';
import { createBoundary, createRelationship } from './createLines.ts';
import {
  changedLayouts,
  changeTopicStructure,
  layoutsOf,
  toggleFolded,
  toggleFoldedSelected,
} from './fold.ts';

const MAP = 'C\n  A\n    (K)\n    A1\n      A2\n    B1\n  B';

test('a folded topic keeps what hangs on itself, and brings everything else back', () => {
  const { map, topic, frames } = openTestMap(MAP);
  const [A, A1, B1, B] = ['A', 'A1', 'B1', 'B'].map(topic);
  if (!A || !A1 || !B1 || !B) throw new Error('The test map is incomplete');
  const own = [createBoundary(map, [A]), createRelationship(map, A, B), topic('K')];
  const below = [
    createBoundary(map, [A1, B1]),
    createRelationship(map, A1, B1),
    createRelationship(map, B, A1),
    A1,
    B1,
  ];
  const areVisible = (items: readonly ({ isVisible: boolean } | null)[]) =>
    items.map((item) => item?.isVisible);
  const shown = shownOf(map);
  toggleFolded(A);
  for (const [isSeen, ms] of [
    [true, 200],
    [false, 200],
  ] as const) {
    frames.run(ms);
    expect(shown(() => A1.isVisible)).toBe(isSeen);
    expect(shown(() => A1.opacities[0])).toEqual(isSeen ? expect.closeTo(0.2, 1) : null);
  }
  expect(areVisible(below)).toEqual([false, false, false, false, false]);
  expect(areVisible(own)).toEqual([true, true, true]);

  toggleFolded(A1);
  toggleFolded(A);
  expect(areVisible(below)).toEqual([true, true, true, true, true]);
  expect(topic('A2').isVisible).toBe(false);
});

test('a second click during the fade opens the topic again', () => {
  const { topic, frames, stack } = openTestMap(MAP);
  toggleFolded(topic('A'));
  expect(lastStep(stack)).toEqual([1002, [1002, 'false', 'true']]);
  frames.run(100);
  toggleFolded(topic('A'));
  expect(lastStep(stack)).toEqual([1002, [1002, 'true', 'false']]);
  frames.run(400);
  expect([topic('A').collapsed.getValue(), topic('A1').isVisible]).toEqual([false, true]);
});

test('all selected branches do what the last one does, as one step; selected topics below them stay as they are', () => {
  const { map, topic, stack } = openWithHistory('C\n  A\n    A1\n      A2\n  B\n    B1\n  D\n    D1\n  E');
  const folded = () => map.topics.filter(({ isFolded }) => isFolded).map(({ text }) => text.getValue());
  toggleFolded(topic('B'));
  select(map, 'B', 'A', 'A1', 'D', 'E');
  toggleFoldedSelected(map);
  expect(folded()).toEqual(['A', 'B', 'D']);
  toggleFoldedSelected(map);
  expect(folded()).toEqual([]);
  stack.undo();
  stack.undo();
  expect(folded()).toEqual(['B']);
});

test('when there is nothing to fold, people who share the map hear of the next edit only', () => {
  const { mine, theirs } = openShared('C\n  A\n  B');
  select(mine.map, 'A');
  toggleFoldedSelected(mine.map);
  const B = theirs.topic('B');
  changeText(mine.topic('B'), 'changed');
  expect([B.lastUserAction, B.text.getValue()]).toEqual(['text', 'changed']);
});

test('a layout is recorded when it changes; none at all is automatic', () => {
  const { topic, stack } = openTestMap(MAP);
  const steps = [4, 4, 0].map((layout) => {
    changeTopicStructure(topic('A'), layout);
    return lastStep(stack);
  });
  expect(steps).toEqual([[1003, [1003, '11', '4']], [1003], [1003, [1003, '4', '0']]]);
  expect(topic('A').layout.isAutomatic()).toBe(true);

  const before = layoutsOf(topic('C'));
  topic('A1').layout.setValue(3);
  const changed = changedLayouts(before, layoutsOf(topic('C')));
  expect([...changed]).toEqual([[topic('A1'), { value: 11, isAutomatic: false }]]);
});
