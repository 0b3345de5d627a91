import { expect, test } from 'vitest';
import { type SharingEvent, SharingState } from './sharingState.ts';

function stateAfter(...events: readonly SharingEvent[]): SharingState {
  const state = new SharingState();
  for (const event of events) state.handle(event);
  return state;
}

const TOGETHER = ['enter', 'open'] as const;
const SLOW = [...TOGETHER, 'break', 'reach', 'reach'] as const;

test.each<[string, SharingEvent[], SharingState['policy']['problem'], SharingState['policy']['sending']]>([
  ['a new map', [], false, 'later'],
  ['one that the service could not be given', ['break'], true, 'later'],
  ['one for which its disk has no room', ['lack'], 'unkept', 'later'],
  ['one that it has then taken', ['break', ...TOGETHER], false, 'bySocket'],
  ['the connection is being opened', ['enter'], false, 'byCalls'],
  ['it has broken', [...TOGETHER, 'break'], true, 'byCalls'],
  ['a busy room gets a new connection', [...TOGETHER, 'late', 'break'], false, 'byCalls'],
  [
    'a new connection is open, and nobody has answered there',
    [...TOGETHER, 'break', 'open'],
    true,
    'bySocket',
  ],
  ['somebody answers there', [...TOGETHER, 'break', 'open', 'answer'], false, 'bySocket'],
  ['a call comes through before it opens', [...TOGETHER, 'break', 'reach', 'open'], true, 'bySocket'],
  ['calls come through a second time, and no connection', [...SLOW], 'slow', 'byCalls'],
  ['nor do calls any more', [...SLOW, 'miss'], true, 'byCalls'],
  ['what was written is too long for calls', [...SLOW, 'limit'], 'limited', 'byCalls'],
  ['it has come through after all', [...SLOW, 'limit', 'reach'], 'slow', 'byCalls'],
  ['the disk takes nothing', [...TOGETHER, 'lack'], 'unkept', 'bySocket'],
  ['the same without WebSockets', [...SLOW, 'lack'], 'unkept', 'byCalls'],
  ['it takes everything again', [...SLOW, 'lack', 'keep'], 'slow', 'byCalls'],
  ['it takes nothing, and the connection breaks', [...TOGETHER, 'lack', 'break'], true, 'byCalls'],
  ['the browser has no room either', [...TOGETHER, 'break', 'overflow'], 'overflowing', 'byCalls'],
  ['it has some again', [...TOGETHER, 'overflow', 'fit'], false, 'bySocket'],
  ['the room refuses what was written', [...TOGETHER, 'lack', 'refuse', 'open'], 'refused', 'later'],
  ['the room is gone', [...TOGETHER, 'gone', 'open'], true, 'later'],
  ['another map has come', [...TOGETHER, 'lack', 'leave', 'open'], false, 'later'],
  ['the map could not be closed', [...TOGETHER, 'leave', 'stay'], false, 'byCalls'],
])('%s', (_, events, problem, sending) => {
  expect(stateAfter(...events).policy).toMatchObject({ problem, sending });
});

test('a save waits until the map is back, or gives up', async () => {
  const state = stateAfter(...TOGETHER, 'gone');
  const isBack = ({ saving }: SharingState['policy']) => saving !== 'wait';
  expect(await state.until(isBack, 1)).toBe(false);
  const waiting = state.until(isBack, 10_000);
  state.handle('enter');
  expect(await waiting).toBe(true);
  expect(await state.until(isBack, 1)).toBe(true);
});
