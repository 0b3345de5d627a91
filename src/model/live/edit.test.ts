/*
 * Checks that a group opened inside another joins it: three text changes, the middle one in an
 * inner group, are all gone after a single undo.
 */
import { expect, test } from 'vitest';
import { openWithHistory } from '../../history/testing/openWithHistory.ts';
import { changeText } from './commands/changeText.ts';
import { group } from './edit.ts';

test('a group within another one is undone together with it', () => {
  const { map, topic, stack } = openWithHistory('C\n  A\n  B\n  D');
  group(map, () => {
    changeText(topic('A'), 'changed');
    group(map, () => changeText(topic('B'), 'changed'));
    changeText(topic('D'), 'changed');
  });
  stack.undo();
  expect(stack.undoState.canUndo).toBe(false);
});
