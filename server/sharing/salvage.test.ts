/*
 * Salvages the updates of a room whose one key was written repeatedly, and checks that an empty
 * document that applies the result ends up with the room's values.
 */
import { expect, test } from 'vitest';
import { SharedDocument } from '../../src/sharing/transport/sharedDocument.ts';
import { textOfValue } from '../../src/sharing/values.ts';
import { salvage } from './salvage.ts';

test('values that had replaced others are recovered, too, from a room that was written anew', () => {
  const [room, left] = [new SharedDocument(), new SharedDocument()];
  // All three writes share one key, so versions 1 and 2 are already replaced when the room is
  // salvaged.
  for (const time of [1, 2, 3]) {
    const text = textOfValue({ time, page: 'a 1', kind: 1001, text: `version ${time}` });
    room.write(new Map([['a key', text]]));
  }
  // The empty list means that the map names no saved rooms, so none of the values count as stored
  // already.
  left.apply(salvage([room.since()], []));
  expect([...left.values]).toEqual([...room.values]);
});
