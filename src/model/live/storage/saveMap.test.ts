import { expect, test } from 'vitest';
import { Guid } from '../../../foundation/guid.ts';
import { TopicType } from '../../properties/enums.ts';
import { pictureLibraries } from '../../properties/library/libraries.ts';
import { type MapRecord, mapSchema } from '../../records/mapDocument.ts';
import { fromJsonText, toJsonText } from '../../records/schema.ts';
import { fullMap } from '../../records/testing/fullMap.ts';
import type { TopicRecord } from '../../records/topicRecord.ts';
import { changeTopicImage } from '../commands/topicImages.ts';
import { Topic } from '../items/topic.ts';
import { setParent } from '../items/topicTree.ts';
import type { MindMap } from '../map.ts';
import { putInOrder } from '../placement/siblingOrder.ts';
import { selectionAdd } from '../selection.ts';
import { select, typeTopic } from '../testing/commands.ts';
import { lettersOf } from '../testing/fakePorts.ts';
import { fakePorts, openTestMap } from '../testing/openTestMap.ts';
import { openMap } from './loadMap.ts';
import { mapRecord } from './saveMap.ts';

const reopened = (stored: MapRecord) => openTestMap(fromJsonText(mapSchema, toJsonText(mapSchema, stored)));

/** The records by identifier, since a map is written in an order of its own; without what is computed anew. */
function comparable(stored: MapRecord) {
  const byId = <T extends { guid?: Guid | undefined }>(items: T[], ...computed: (keyof T)[]) =>
    Object.fromEntries(
      items.map((item) => [item.guid, { ...item, ...Object.fromEntries(computed.map((key) => [key])) }]),
    );
  return {
    ...stored,
    _metaobj_: undefined,
    topics: byId(stored.topics, 'posDesired', '_index'),
    relationships: byId(stored.relationships, 'control1', 'control2'),
  };
}

test('a map is saved as it was opened', () => {
  const stored = { ...fullMap(), fgImageTransform: 2 };
  const saved = mapRecord(reopened(stored).map);
  expect(comparable(saved)).toEqual(comparable(stored));
  expect(toJsonText(mapSchema, mapRecord(reopened(saved).map))).toBe(toJsonText(mapSchema, saved));
});

test('where letters are wider, columns are as even and as far from each other as they were stored', async () => {
  const { map, topic, pictures } = openTestMap('C');
  // The fourth one comes to stand on the left.
  for (const parent of ['Food', 'Way', 'Friends of all', 'Friends and family'].map((text) =>
    typeTopic(topic('C'), text),
  ))
    for (const text of ['a', 'a longer one'])
      for (const below of ['b', 'another']) typeTopic(typeTopic(parent, text), below);
  select(map, 'C');
  for (const child of topic('C').children) selectionAdd(map, child);
  changeTopicImage(map, Guid.from(pictureLibraries().ovglobal_ImagesLibrary.images[0]?.guid ?? ''));
  await pictures.arrive();
  const stored = mapRecord(map);

  const { ports } = fakePorts();
  const elsewhere = openMap({ ...ports, measurer: lettersOf(9.3) }, stored);
  const gaps = ({ topics }: MindMap) =>
    topics.map(({ box: { rect }, parentTopic }) => {
      const parent = parentTopic?.box.rect ?? rect;
      return Math.max(rect.left - parent.right, parent.left - rect.right);
    });
  const { map: same } = openTestMap(stored);
  await pictures.arrive();
  const [here, there] = [gaps(same), gaps(elsewhere)];
  for (const [at, gap] of here.entries())
    if (gap > 0) expect(Math.abs((there[at] ?? 0) - gap)).toBeLessThan(2);
  // Saving the map on the other computer moves nothing on this one.
  const places = ({ topics }: MapRecord) => topics.map(({ posReal }) => posReal);
  expect(places(mapRecord(openTestMap(mapRecord(elsewhere)).map))).toEqual(places(stored));
});

test.each<[string, (topic: TopicRecord) => Partial<TopicRecord>]>([
  ['its text', () => ({ text: 'A text that is much longer' })],
  ['its font', ({ font }) => ({ font: { ...font, size: 40 } })],
  ['its link', () => ({ link: 'https://a.example/' })],
])('where another program has changed a topic, all stand where it has put them: %s', (_, change) => {
  const stored = mapRecord(openTestMap('C\n  A\n    A1').map);
  const changed = stored.topics.map((topic) => {
    if (topic.text === 'A') return { ...topic, ...change(topic) };
    return topic.text === 'A1' ? { ...topic, posReal: '500,120' } : topic;
  });
  const { map, topic } = openTestMap({ ...stored, topics: changed });
  expect(topic('A1').box.position.x).toBe(500);
  // Saving again stores the present width.
  const anew = mapRecord(map);
  expect(
    openMap({ ...fakePorts().ports, measurer: lettersOf(16) }, anew).topics.at(-1)?.box.position.x,
  ).toBeGreaterThan(500);
});

test('a map from an earlier version, which stored widths alone, is opened as it was, and saved with new ones', () => {
  const stored = mapRecord(openTestMap('C\n  A').map);
  const earlier = stored.topics.map((topic) => ({ ...topic, message: 'drawnWidth = 10' }));
  expect(mapRecord(openTestMap({ ...stored, topics: earlier }).map).topics).toEqual(stored.topics);
});

test('topics are written from the roots down, kind by kind', () => {
  const { map } = openTestMap('C\n  A\n    (K)\n  B\nF\n  G');
  const texts = mapRecord(map).topics.map(({ text }) => text);
  expect(texts).toEqual(['C', 'K', 'F', 'A', 'B', 'G']);
});

test('subtopics are in the order that they had when the map was saved', () => {
  const { map, topic } = openTestMap('C\n  A\n    A1\n  B\n    B1\n    B2\n  D');
  setParent(topic('A1'), topic('B'));
  putInOrder(topic('C'), [topic('D'), topic('B'), topic('A')]);
  const { topic: later } = reopened(mapRecord(map));
  const below = (name: string) => later(name).children.map(({ text }) => text.getValue());
  expect([below('C'), below('B')]).toEqual([
    ['D', 'B', 'A'],
    ['B1', 'B2', 'A1'],
  ]);
});

test('a central topic made on a map without one is still there after saving', () => {
  const { map, topic } = openTestMap('C\nF');
  topic('C').delete();
  const saved = mapRecord(map);
  expect([saved.hasCentral, saved.topics.length]).toEqual([false, 2]);
  const { map: opened } = reopened(saved);
  expect(opened.topics.length).toBe(1);
  const central = new Topic(opened, { topicType: TopicType.centralElement });
  expect(reopened(mapRecord(opened)).map.central?.id).toBe(central.id);
});

test('pictures and a thumbnail go along on request', async () => {
  const { map } = openTestMap(fullMap());
  const saved = mapRecord(map, { pictures: () => 'data:,', thumbnail: () => 'iVBORw0KGgo=' });
  expect(saved._metaobj_).toEqual({ thumb64: 'iVBORw0KGgo=' });
  expect(saved.mapIcons?.icons.every(({ base64 }) => base64?.startsWith('data:'))).toBe(true);
});
