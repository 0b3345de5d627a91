import { expect, test } from 'vitest';
import { Awareness, encodeAwarenessUpdate } from 'y-protocols/awareness';
import { Doc } from 'yjs';
import { People } from './people.ts';

/** The message with which a page sends this state, valid or not. */
function said(state: Record<string, unknown>): Uint8Array {
  const doc = new Doc();
  const states = new Awareness(doc);
  states.setLocalState(state);
  const update = encodeAwarenessUpdate(states, [doc.clientID]);
  states.destroy();
  return update;
}

test('an unreadable state of one page does not hide the others', () => {
  const people = new People(new Doc(), { page: 'me', name: 'Me' }, { onMe() {}, onOthers() {} });
  people.receive(said({ page: 'ada', name: 'Ada', saved: 'AA==' }));
  people.receive(said({ page: 'ben', name: 'Ben', saved: '%' }));
  people.receive(said({ page: 5, name: {} }));
  people.receive(Uint8Array.of(9, 9, 9));
  expect(people.others).toEqual([
    { page: 'ada', name: 'Ada', saved: 'AA==' },
    { page: 'ben', name: 'Ben' },
  ]);
});
