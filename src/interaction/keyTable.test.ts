import { expect, test } from 'vitest';
import { KEY_TABLE, PAGE_KEYS } from './keyTable.ts';

test('no keys stand for two commands, of which one would never be reached', () => {
  const all = [...KEY_TABLE, ...PAGE_KEYS].map(({ keys }) => keys);
  expect(all.filter((keys, place) => all.indexOf(keys) !== place)).toEqual([]);
});
