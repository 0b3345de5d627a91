/*
 * Checks the text that is read aloud for a whole map and for the selected topic, with folded,
 * hidden and empty items.
 */
import { expect, test } from 'vitest';
import { createRelationship } from '../model/live/commands/createLines.ts';
import { selectOnly } from '../model/live/selection.ts';
import { openTestMap } from '../model/live/testing/openTestMap.ts';
import { speechOfMap, speechOfSelected } from './speechText.ts';

test('reads topics in their order and a label after both of its ends, and nothing of what has no text', () => {
  const { map, topic } = openTestMap('A\n  B\n    Hidden\n  C');
  topic('B').collapsed.setValue(true);
  topic('Hidden').visible.setValue(false);
  const why = createRelationship(map, topic('B'), topic('C'));
  // This relationship gets no label, so it adds nothing to the result.
  createRelationship(map, topic('A'), topic('C'));
  why?.textNode.text.setValue('why');
  expect(speechOfMap(map)).toBe('A, \r\nB, \r\nHidden, \r\nC, \r\nwhy, \r\n');
  selectOnly(map, topic('C'));
  expect(speechOfSelected(map)).toBe('C');
  // A selected relationship is no topic, so even its label `why` is not read.
  selectOnly(map, why);
  expect(speechOfSelected(map)).toBe('');
  topic('A').text.setValue('');
  expect(speechOfMap(map).startsWith('B')).toBe(true);
});
