import { expect, it } from 'vitest';
import type { UnsentValue } from '../../../sharing/recovery/unsentInMemory.ts';
import { thisBrowser } from './browser.ts';
import { UnsentChanges } from './unsentChanges.ts';

it('gives the unsent changes of two closed windows one after the other, also for the same value', async () => {
  for (const page of ['one', 'two']) {
    const window = new UnsentChanges(thisBrowser(), 'both', page);
    window.note(new Map([['note', `by ${page}`]]));
    window.close();
  }
  const taken: string[] = [];
  const next = new UnsentChanges(thisBrowser(), 'both', 'three');
  const takeUp = () =>
    next.takeFromClosedPages((left) => {
      taken.push(...Array.from(left.values(), ({ text }) => text));
      return new Map();
    });
  await expect.poll(async () => (await takeUp()) ?? taken.toSorted()).toEqual(['by one', 'by two']);
  next.close();
});

it('gives the next page the unsent changes of a closed one, with the values that they replaced', async () => {
  const written = ['text', 'found by the map', 'map style'].map((key) => [key, 'new'] as const);
  const first = new UnsentChanges(thisBrowser(), 'map', 'one');
  first.note(
    new Map(written),
    new Map([
      ['text', 'old'],
      ['found by the map', null],
    ]),
  );
  first.close();
  let taken: UnsentValue[] = [];
  const next = new UnsentChanges(thisBrowser(), 'map', 'two');
  // The browser releases the lock of the first page a moment later.
  await expect
    .poll(async () => {
      await next.takeFromClosedPages((left) => {
        taken = [...left.values()];
        return left;
      });
      return taken.length;
    })
    .toBe(written.length);
  // The room may have it only in memory, so the page keeps it until the room confirms it.
  expect([...next.all.values()]).toEqual(taken);
  next.forget();
  next.close();
  expect(taken.map(({ replaced }) => replaced)).toEqual(['old', null, undefined]);
});
