/*
 * Checks the message that names what an exported copy lacks, for three file formats and for a
 * page. The table runs each `leftOut` function first on a map with every kind of content, then on
 * a nearly bare one, where the result has to be undefined rather than a message with an empty
 * list. The last test counts boundaries around a single topic.
 */
import { expect, test } from 'vitest';
import { Boundary } from '../model/live/items/boundary.ts';
import { openTestMap } from '../model/live/testing/openTestMap.ts';
import { fullMap } from '../model/records/testing/fullMap.ts';
import { freeMind } from './freeMind/freeMind.ts';
import { leftOutOfPage } from './leftOut.ts';
import { opml } from './opml/opml.ts';
import { textFiles } from './outlines/textFiles.ts';

test.each([
  ['text file', textFiles, 'callouts, boundaries, relationships, pictures, icons, notes and links'],
  ['OPML file', opml, 'callouts, boundaries, relationships, pictures, icons and some links'],
  ['FreeMind file', freeMind, 'callouts, some relationships, pictures, some icons and some links'],
  ['page', { leftOut: leftOutOfPage }, 'links to files and to other maps'],
])('a %s tells what it has no place for', (kind, { leftOut }, words) => {
  expect(leftOut(openTestMap(fullMap()).map)).toBe(`Left out of the copy: ${words}.`);
  const { map, topic } = openTestMap('C\n  A');
  // Links are among the losses of a text file, so a link here would bring the message back for
  // that format.
  if (kind !== 'text file') topic('A').link.setValue('mailto:ada@example.org');
  expect(leftOut(map)).toBeUndefined();
});

test('a FreeMind file has room for one boundary around a topic', () => {
  const { map, topic } = openTestMap('C\n  A');
  new Boundary(map, [topic('A')]);
  expect(freeMind.leftOut(map)).toBeUndefined();
  new Boundary(map, [topic('A')]);
  expect(freeMind.leftOut(map)).toBe('Left out of the copy: some boundaries.');
});
