import { expect, test } from 'vitest';
import { type Happening, Life } from './life.ts';

function lifeAfter(...happenings: readonly Happening[]): Life {
  const life = new Life();
  for (const happening of happenings) life.meet(happening);
  return life;
}

const TOGETHER = ['enter', 'open'] as const;
const SLOW = [...TOGETHER, 'break', 'reach', 'reach'] as const;

test.each<[string, Happening[], Life['asks']['told'], Life['asks']['typing']]>([
  ['a new map', [], false, 'later'],
  ['one that the service could not be given', ['break'], true, 'later'],
  ['one for which its disk has no room', ['lack'], 'unkept', 'later'],
  ['one that it has then taken', ['break', ...TOGETHER], false, 'byLine'],
  ['the line is being laid', ['enter'], false, 'byCalls'],
  ['it has broken', [...TOGETHER, 'break'], true, 'byCalls'],
  ['a busy room gets a new line', [...TOGETHER, 'late', 'break'], false, 'byCalls'],
  ['a new line is open, and nobody has answered there', [...TOGETHER, 'break', 'open'], true, 'byLine'],
  ['somebody answers there', [...TOGETHER, 'break', 'open', 'answer'], false, 'byLine'],
  ['a call comes through before it opens', [...TOGETHER, 'break', 'reach', 'open'], true, 'byLine'],
  ['calls come through a second time, and no line', [...SLOW], 'slow', 'byCalls'],
  ['nor do calls any more', [...SLOW, 'miss'], true, 'byCalls'],
  ['what was written is too long for calls', [...SLOW, 'limit'], 'limited', 'byCalls'],
  ['it has come through after all', [...SLOW, 'limit', 'reach'], 'slow', 'byCalls'],
  ['the disk takes nothing', [...TOGETHER, 'lack'], 'unkept', 'byLine'],
  ['the same without WebSockets', [...SLOW, 'lack'], 'unkept', 'byCalls'],
  ['it takes everything again', [...SLOW, 'lack', 'keep'], 'slow', 'byCalls'],
  ['it takes nothing, and the line breaks', [...TOGETHER, 'lack', 'break'], true, 'byCalls'],
  ['the browser has no room either', [...TOGETHER, 'break', 'overflow'], 'overflowing', 'byCalls'],
  ['it has some again', [...TOGETHER, 'overflow', 'fit'], false, 'byLine'],
  ['the room refuses what was written', [...TOGETHER, 'lack', 'refuse', 'open'], 'refused', 'later'],
  ['the room is gone', [...TOGETHER, 'gone', 'open'], true, 'later'],
  ['another map has come', [...TOGETHER, 'lack', 'leave', 'open'], false, 'later'],
  ['the map could not be closed', [...TOGETHER, 'leave', 'stay'], false, 'byCalls'],
])('%s', (_, happenings, told, typing) => {
  expect(lifeAfter(...happenings).asks).toMatchObject({ told, typing });
});

test('a save waits until the map is back, or gives up', async () => {
  const life = lifeAfter(...TOGETHER, 'gone');
  const isBack = ({ saving }: Life['asks']) => saving !== 'wait';
  expect(await life.until(isBack, 1)).toBe(false);
  const waiting = life.until(isBack, 10_000);
  life.meet('enter');
  expect(await waiting).toBe(true);
  expect(await life.until(isBack, 1)).toBe(true);
});
