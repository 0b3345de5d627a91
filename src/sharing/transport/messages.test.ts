import { expect, test } from 'vitest';
import { UpdateChecker } from '../../../server/sharing/updateChecker.ts';
import { MAP_ID, textOfValue } from '../values.ts';
import { answer, readMessage } from './messages.ts';
import { SharedDocument } from './sharedDocument.ts';

test('a room accepts the answer of a page that has missed an update of somebody else', () => {
  const [ada, ben, room] = [new SharedDocument(), new SharedDocument(), new SharedDocument()];
  const write = (page: SharedDocument, key: string) =>
    page.write(new Map([[`${MAP_ID} ${key}`, textOfValue({ time: 1, page: 'a page', kind: 1, text: key })]]));
  const told: Uint8Array[] = [];
  ben.onWritten((update) => told.push(update));
  for (const key of ['1', '2', '3']) write(ben, key);
  const [first, , third] = told;
  for (const update of [first, third]) if (update) ada.apply(update);
  write(ada, '4');
  const said = readMessage(answer(ada.doc, room.state));
  if (said?.kind !== 'answer') throw new Error('This is no answer');
  expect(new UpdateChecker(room.doc).judge(said.update)).toBe('good');
  room.apply(said.update);
  expect(Array.from(room.values, ([key]) => key.split(' ')[1]).sort()).toEqual(['1', '4']);
  // When the missing update arrives, those that waited for it show, too.
  ada.apply(ben.since());
  expect([...ada.values]).toHaveLength(4);
});
