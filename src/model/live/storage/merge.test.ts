import { expect, test } from 'vitest';
import { Guid } from '../../../foundation/guid.ts';
import {
  iconLibrarySchema,
  iconSchema,
  imageLibrarySchema,
  imageSchema,
} from '../../records/pictureRecords.ts';
import { newRecord } from '../../records/schema.ts';
import { createRelationship } from '../commands/createLines.ts';
import { toggleFolded } from '../commands/fold.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { mapOf } from '../testing/outline.ts';
import { mergeAdditions } from './merge.ts';
import { mapRecord } from './saveMap.ts';

const outlineOf = ({ map }: ReturnType<typeof openTestMap>) =>
  map.topics.map((topic) => `${topic.parentTopic?.text.getValue() ?? ''}>${topic.text.getValue()}`).join(' ');

test('a map takes from another one what it lacks', () => {
  const mine = openTestMap('C\n  A\n  B');
  mergeAdditions(mine.map, mapOf('C\n  B\n    B1\n      B2\n  A\n  D'));
  expect(outlineOf(mine)).toBe('>C C>A C>B B>B1 B1>B2 C>D');
  mergeAdditions(mine.map, mapOf('C\n  B\n  A'));
  expect(mine.map.topics.length).toBe(6);
});

test('the stored widths of topics are not taken over from the other map', () => {
  const mine = openTestMap('C\n  A');
  mergeAdditions(mine.map, mapRecord(openTestMap('C\n  A\n  D').map));
  expect(mine.topic('D').message.getUserValue()).toBeUndefined();
});

test('topics bring their pictures along', () => {
  const mine = openTestMap('C\n  A');
  const other = mapOf('C\n  A\n  D');
  const [image, icon] = [Guid.create(), Guid.create()];
  const base64 = 'data:image/png;base64,';
  const images = [newRecord(imageSchema, { guid: image, base64 })];
  other.mapImages = newRecord(imageLibrarySchema, { images });
  const icons = [newRecord(iconSchema, { guid: icon, base64 })];
  other.mapIcons = newRecord(iconLibrarySchema, { icons });
  other.topics = other.topics.map((topic) => ({ ...topic, imageId: image, iconIds: [icon] }));
  mergeAdditions(mine.map, other);
  expect(mine.topic('D').icons).toHaveLength(1);
  expect(mine.map.mapImages.imagesById.has(mine.topic('D').imageId.getValue() as Guid)).toBe(true);
});

test('the central topic of another map floats beside the own one', () => {
  const mine = openTestMap('C\n  A');
  mergeAdditions(mine.map, mapOf('X\n  Y'));
  expect(outlineOf(mine)).toBe('>C C>A >X X>Y');
  expect(mine.map.central).toBe(mine.topic('C'));
  expect(mine.topic('X').isFloating).toBe(true);
  const empty = openTestMap();
  mergeAdditions(empty.map, mapOf('X\n  Y'));
  expect(empty.map.central).toBe(empty.topic('X'));
});

test('what comes to a folded topic is hidden', () => {
  const mine = openTestMap('C\n  A');
  mine.topic('A').collapsed.setValue(true);
  mergeAdditions(mine.map, mapOf('C\n  A\n    A1\n    (K)'));
  expect([mine.topic('A1').isVisible, mine.topic('K').isVisible]).toEqual([false, true]);
});

test('a line that was hidden in the other map is shown when both of its ends are', () => {
  const mine = openTestMap('C\n  A\n    A1\n  B');
  const other = openTestMap('C\n  A\n    A1\n  B');
  createRelationship(other.map, other.topic('A1'), other.topic('B'));
  toggleFolded(other.topic('A'));
  mergeAdditions(mine.map, mapRecord(other.map));
  expect(mine.map.relationships.map(({ isVisible }) => isVisible)).toEqual([true]);
});

test('a topic whose parent neither map has is left out, with all below it', () => {
  const mine = openTestMap('C\n  A');
  const other = mapOf('C\n  A\n    A1\n  D\n    D1');
  other.topics = other.topics.filter(({ text }) => text !== 'A' && text !== 'D');
  mergeAdditions(mine.map, other);
  expect(outlineOf(mine)).toBe('>C C>A A>A1');
});
