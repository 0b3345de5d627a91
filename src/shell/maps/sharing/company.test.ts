/*
 * Checks that `Company` copes with unreadable messages from other pages: it drops what it can't
 * use and keeps the rest.
 */
import { expect, test } from 'vitest';
import { Awareness, encodeAwarenessUpdate } from 'y-protocols/awareness';
import { Doc } from 'yjs';
import { Company } from './company.ts';

/** What a page tells of itself, whatever that is. */
function said(state: Record<string, unknown>): Uint8Array {
  // Each call has a new document with its own client id, so each message counts as coming from
  // another page.
  const doc = new Doc();
  const states = new Awareness(doc);
  states.setLocalState(state);
  const update = encodeAwarenessUpdate(states, [doc.clientID]);
  // Destroying also clears the local state and stops the timer, so the update has to be encoded
  // before.
  states.destroy();
  return update;
}

test('who says what cannot be read hides nobody', () => {
  const company = new Company(new Doc(), { page: 'me', name: 'Me' }, { onMe() {}, onOthers() {} });
  company.hear(said({ page: 'ada', name: 'Ada', saved: 'AA==' }));
  // `%` is no Base64, so Ben loses only `saved` and stays in the list.
  company.hear(said({ page: 'ben', name: 'Ben', saved: '%' }));
  company.hear(said({ page: 5, name: {} }));
  company.hear(Uint8Array.of(9, 9, 9));
  expect(company.others).toEqual([
    { page: 'ada', name: 'Ada', saved: 'AA==' },
    { page: 'ben', name: 'Ben' },
  ]);
});
