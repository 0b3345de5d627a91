import { expect, test } from 'vitest';
import type { GuidD } from '../../../foundation/guid.ts';
import { ETopicType } from '../../properties/enums.ts';
import { type DMapDocument, mapSchema } from '../../records/mapDocument.ts';
import { fromJsonText, toJsonText } from '../../records/schema.ts';
import { fullMap } from '../../records/testing/fullMap.ts';
import { putInOrder } from '../commands/followHeights.ts';
import { PTopic } from '../items/topic.ts';
import { setParent } from '../items/topicTree.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { getDB } from './saveMap.ts';

const reopened = (stored: DMapDocument) =>
  openTestMap(fromJsonText(mapSchema, toJsonText(mapSchema, stored)));

/** The records by identifier, since a map is written in an order of its own; without what is computed anew. */
function comparable(stored: DMapDocument) {
  const byId = <T extends { guid?: GuidD | undefined }>(items: T[], ...computed: (keyof T)[]) =>
    Object.fromEntries(
      items.map((item) => [item.guid, { ...item, ...Object.fromEntries(computed.map((key) => [key])) }]),
    );
  return {
    ...stored,
    _metaobj_: undefined,
    topics: byId(stored.topics, 'posDesired'),
    relationships: byId(stored.relationships, 'control1', 'control2'),
  };
}

test('a map is saved as it was opened', () => {
  const stored = { ...fullMap(), fgImageTransform: 2 };
  const saved = getDB(reopened(stored).map);
  expect(comparable(saved)).toEqual(comparable(stored));
  expect(toJsonText(mapSchema, getDB(reopened(saved).map))).toBe(toJsonText(mapSchema, saved));
});

test('topics are written from the roots down, kind by kind', () => {
  const { map } = openTestMap('C\n  A\n    (K)\n  B\nF\n  G');
  const texts = getDB(map).topics.map(({ text }) => text);
  expect(texts).toEqual(['C', 'K', 'F', 'A', 'B', 'G']);
});

test('subtopics are in the order that they had when the map was saved', () => {
  const { map, topic } = openTestMap('C\n  A\n    A1\n  B\n    B1\n    B2\n  D');
  setParent(topic('A1'), topic('B'));
  putInOrder(topic('C'), [topic('D'), topic('B'), topic('A')]);
  const { topic: later } = reopened(getDB(map));
  const below = (name: string) => later(name).children.map(({ text }) => text.getValue());
  expect([below('C'), below('B')]).toEqual([
    ['D', 'B', 'A'],
    ['B1', 'B2', 'A1'],
  ]);
});

test('a central topic made on a map without one is still there after saving', () => {
  const { map, topic } = openTestMap('C\nF');
  topic('C').delete();
  const saved = getDB(map);
  expect([saved.hasCentral, saved.topics.length]).toEqual([false, 2]);
  const { map: opened } = reopened(saved);
  expect(opened.topics.length).toBe(1);
  const central = new PTopic(opened, { topicType: ETopicType.centralElement });
  expect(reopened(getDB(opened)).map.central?.guID).toBe(central.guID);
});

test('pictures and a thumbnail go along on request', async () => {
  const { map } = openTestMap(fullMap());
  const saved = getDB(map, { pictures: () => 'data:,', thumbnail: () => 'iVBORw0KGgo=' });
  expect(saved._metaobj_).toEqual({ thumb64: 'iVBORw0KGgo=' });
  expect(saved.mapIcons?.icons.every(({ base64 }) => base64?.startsWith('data:'))).toBe(true);
});
