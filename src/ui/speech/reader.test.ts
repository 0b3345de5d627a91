/*
 * Checks how a text is cut into pieces and how a reader takes its voices through them. In each
 * reader test the fake voices and the listener for silence write to one log, so its order shows
 * who was called when. A fake voice holds its text until the test calls `finish`, which leaves
 * time to pause or replace the text halfway. That is why most calls of `read` aren't awaited.
 */
import { expect, test } from 'vitest';
import { piecesOf } from './pieces.ts';
import { Reader, type Reading, type Voice } from './reader.ts';

test('long texts come in pieces that break at their lines, and inside a line only when it is too long', () => {
  const text = `${'word '.repeat(60)}, \r\n`.repeat(8) + 'x'.repeat(1500);
  const pieces = piecesOf(text);
  expect(pieces.join('')).toBe(text);
  // A line has 304 characters, so three make 912 and a fourth would make 1216, over the limit of
  // 1000. Two lines are left for 608, and the 1500 letters without a space split into 1000 and
  // 500.
  expect(pieces.map(({ length }) => length)).toEqual([912, 912, 608, 1000, 500]);
  expect(piecesOf('')).toEqual([]);
});

/** A voice that says a text until the test lets it end. */
function fakeVoice(log: string[], name: string, isMute = false) {
  let end = () => {};
  const voice: Voice = {
    say(text) {
      log.push(`${name}: ${text.length}`);
      return isMute ? Promise.reject(new Error('mute')) : new Promise((done) => (end = done));
    },
    pause: () => log.push(`${name} pauses`),
    resume: () => log.push(`${name} goes on`),
    stop: () => log.push(`${name} stops`),
  };
  const finish = async () => {
    end();
    // The reader goes on in promise callbacks. A timer fires after them, so its next `say` has
    // been called by then.
    await new Promise((done) => setTimeout(done));
  };
  return { voice, finish };
}

function open() {
  const log: string[] = [];
  const states: Reading[] = [];
  const reader = new Reader({
    changed: (reading) => states.push(reading),
    silent: () => log.push('silence'),
  });
  return { log, states, reader, last: () => states.at(-1) };
}

const nextTurn = () => new Promise((done) => setTimeout(done));
/**
 * Two lines of 901 characters don't fit into one piece together, so the voice is called twice.
 */
const LONG = `${'a'.repeat(900)}\n`.repeat(2);

test('reads piece by piece and is stopped only when all has been heard', async () => {
  const { log, reader, last } = open();
  const { voice, finish } = fakeVoice(log, 'Ada');
  void reader.read(LONG, [voice]);
  await finish();
  expect([log, last()]).toEqual([['Ada: 901', 'Ada: 901'], 'playing']);
  reader.pause();
  expect(last()).toBe('paused');
  reader.resume();
  await finish();
  expect([log.slice(2), last()]).toEqual([['Ada pauses', 'Ada goes on'], 'stopped']);
});

test('a text that was stopped never goes on, and another may follow at once', async () => {
  const { log, reader, last } = open();
  const { voice, finish } = fakeVoice(log, 'Ada');
  void reader.read(LONG, [voice]);
  void reader.read('Short', [voice]);
  await finish();
  expect([log, last()]).toEqual([['Ada: 901', 'Ada stops', 'Ada: 5'], 'stopped']);
  // No newer text has begun, so the count still matches; only the state "stopped" keeps this call
  // from showing "playing".
  voice.onPaused?.(false);
  expect(last()).toBe('stopped');
});

test('the next voice takes over from one that cannot be heard, and without any the user is told', async () => {
  const { log, reader, last } = open();
  const mute = fakeVoice(log, 'Mute', true).voice;
  const { voice, finish } = fakeVoice(log, 'Ada');
  void reader.read('Text', [mute, voice]);
  // The mute voice has to be given up first: until Ada has got the text, `finish` would end
  // nothing.
  await nextTurn();
  await finish();
  expect([log, last()]).toEqual([['Mute: 4', 'Ada: 4'], 'stopped']);
  await reader.read('Text', [mute]);
  expect([log.at(-1), last()]).toEqual(['silence', 'stopped']);
});
