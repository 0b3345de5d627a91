import { afterEach, expect, it, vi } from 'vitest';
import { afterThisEvent, delay, isDue, later, maybeInvoke, NEVER } from './timers.ts';

afterEach(() => vi.useRealTimers());

it('runs 0 ms at once and everything else in a later turn', () => {
  vi.useFakeTimers();
  const done: string[] = [];
  afterThisEvent(() => done.push('async'));
  later(50, () => done.push('later'));
  later(0, () => done.push('now'));
  expect(done).toEqual(['now']);
  vi.advanceTimersByTime(49);
  expect(done).toEqual(['now', 'async']);
  vi.advanceTimersByTime(1);
  expect(done).toEqual(['now', 'async', 'later']);
});

it('resolves a delay with its length', async () => {
  vi.useFakeTimers();
  const waiting = delay(200);
  vi.advanceTimersByTime(200);
  expect(await waiting).toBe(200);
  expect(await delay(0)).toBe(0);
});

it('lets a repeated call through once in a while', () => {
  let last = NEVER;
  const at = (time: number) => {
    const setLast = (now: number) => {
      last = now;
    };
    return isDue(last, setLast, 100, { now: () => time });
  };
  expect([0, 50, 100, 101, 201, 202].map(at)).toEqual([true, false, false, true, false, true]);
});

it('runs what has a key once in a while, whether it succeeds or not', () => {
  const at = (now: number, key: string) => maybeInvoke(key, 500, () => {}, { now: () => now });
  expect([at(0, 'a'), at(300, 'a'), at(300, 'b'), at(500, 'a'), at(501, 'a')]).toEqual([
    true,
    false,
    true,
    false,
    true,
  ]);
  const fail = () => {
    throw new Error();
  };
  expect(() => maybeInvoke('c', 500, fail, { now: () => 0 })).toThrow();
  expect(at(1, 'c')).toBe(false);
});
