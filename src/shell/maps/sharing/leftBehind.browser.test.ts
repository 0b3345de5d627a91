import { expect, it } from 'vitest';
import type { Written } from '../../../history/sharing/replaced.ts';
import { thisBrowser } from './browser.ts';
import { LeftBehind } from './leftBehind.ts';

it('gives the next page what one has left, and still knows what stood there before', async () => {
  const unsent = new Map<string, Written>([
    ['text', { text: 'new', replaced: 'old' }],
    ['found by the map', { text: 'chosen', replaced: null }],
    ['map style', { text: 'another' }],
  ]);
  new LeftBehind(thisBrowser(), 'map', 'one', unsent).close();
  let taken: Written[] = [];
  const next = new LeftBehind(thisBrowser(), 'map', 'two', new Map());
  // The browser frees the lock of the first page a moment later.
  await expect
    .poll(async () => {
      await next.takeUp((left) => {
        taken = [...left.values()];
      });
      return taken.length;
    })
    .toBe(unsent.size);
  next.close();
  expect(taken.map(({ replaced }) => replaced)).toEqual(['old', null, undefined]);
});
