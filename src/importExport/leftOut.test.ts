import { expect, test } from 'vitest';
import { Boundary } from '../model/live/items/boundary.ts';
import { openTestMap } from '../model/live/testing/openTestMap.ts';
import { fullMap } from '../model/records/testing/fullMap.ts';
import { leftOut } from './leftOut.ts';

test.each([
  ['txt', 'Left out of the copy: callouts, boundaries, relationships, pictures, icons, notes and links.'],
  ['opml', 'Left out of the copy: callouts, boundaries, relationships, pictures, icons and some links.'],
  ['free', 'Left out of the copy: callouts, some relationships, pictures, some icons and some links.'],
  ['page', 'Left out of the copy: links to files and to other maps.'],
  ['image', undefined],
])('an export as %s tells what it has no place for', (type, words) => {
  expect(leftOut(openTestMap(fullMap()).map, type)).toBe(words);
  const { map, topic } = openTestMap('C\n  A');
  if (type !== 'txt') topic('A').link.setValue('mailto:ada@example.org');
  expect(leftOut(map, type)).toBeUndefined();
});

test('a FreeMind file has room for one boundary around a topic', () => {
  const { map, topic } = openTestMap('C\n  A');
  new Boundary(map, [topic('A')]);
  expect(leftOut(map, 'free')).toBeUndefined();
  new Boundary(map, [topic('A')]);
  expect(leftOut(map, 'free')).toBe('Left out of the copy: some boundaries.');
});
