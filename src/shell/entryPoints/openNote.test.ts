import { expect, test } from 'vitest';
import { openWithHistory } from '../../history/testing/openWithHistory.ts';
import { noteSubmitter } from './openNote.ts';

const LONG = 'What took an hour to write';
const MORE = 'and one more thought about it';
const PHOTO = '<img src="data:image/png;base64,AAAA">';
const STORED_PHOTO = '<img src="1">';

test.each<[string, string[], string[]]>([
  ['what was only added goes at once', ['One', `One ${LONG}`, `<b>One ${LONG}</b> ${MORE}`], ['']],
  ['a correction is no step', [`${LONG} tomorow`, `${LONG} tomorrow`, `${LONG} today`], ['']],
  ['a long text comes back', [`${LONG} ${MORE}`, LONG, ''], [LONG, `${LONG} ${MORE}`, '']],
  ['a short note comes back, too', ['0171', ''], ['0171', '']],
  [
    'a picture comes back',
    [`Look: ${PHOTO}`, `Look: ${STORED_PHOTO}`, 'Look:'],
    [`Look: ${STORED_PHOTO}`, ''],
  ],
  [
    'what was taken out word by word comes back, but for the first ones',
    [56, 46, 36, 26, 16].map((length) => `${LONG} ${MORE}`.slice(0, length)),
    [`${LONG} ${MORE}`.slice(0, 36), ''],
  ],
  ['a correction before more text is no step', [`Thhe ${LONG}`, `The ${LONG}`, `The ${LONG} ${MORE}`], ['']],
  ['what is there again leaves no step', [LONG, '', LONG], ['']],
  ['nor does it after several losses', [`${LONG} ${MORE}`, LONG, '', `${LONG} ${MORE}`], ['']],
  ['nor does it after more was written', [LONG, MORE, `${LONG} ${MORE}`], ['']],
])('after an open note has closed, undo brings back what it has lost: %s', (_, written, undone) => {
  const { map, topic, stack } = openWithHistory('C\n  A');
  const { html } = topic('A').note;
  const submit = noteSubmitter({ blocking: {} });
  for (const note of written) submit(map, note, topic('A'));
  const seen = undone.map(() => {
    stack.undo();
    return html.getValue();
  });
  expect(seen).toEqual(undone);
  expect(stack.isAtStart).toBe(true);
  for (const _ of undone) stack.redo();
  expect(html.getValue()).toBe(written.at(-1));
});

test('an open note is no part of what was done before it was opened', () => {
  const { map, topic, stack } = openWithHistory('C\n  A\n  B');
  const submit = noteSubmitter({ blocking: undefined });
  for (const note of [LONG, '', LONG]) submit(map, note, topic('B'));
  expect(topic('B').note.html.getValue()).toBe(LONG);
  stack.undo();
  expect(topic('B').note.html.getValue()).toBe('');
});
