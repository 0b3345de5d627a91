import { describe, expect, test } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { LayoutType, TopicType } from '../../properties/enums.ts';
import { boundarySchema, relationshipSchema } from '../../records/lineRecords.ts';
import type { MapRecord } from '../../records/mapDocument.ts';
import { newRecord } from '../../records/schema.ts';
import { fullMap, idOf } from '../../records/testing/fullMap.ts';
import { topicSchema } from '../../records/topicRecord.ts';
import { fakePorts, openTestMap } from '../testing/openTestMap.ts';
import { mapOf } from '../testing/outline.ts';
import { newMap } from './loadMap.ts';
import { mapRecord } from './saveMap.ts';

test('a new map has a central topic in the middle, and nothing to undo', () => {
  const { ports, stack, ui: page } = fakePorts();
  const map = newMap(ports, 'MyMap');
  expect(map.topics).toEqual([map.central]);
  expect(map.central?.box.center).toMatchObject({ x: 0, y: 0 });
  expect([map.name.getValue(), map.layout.getValue(), map.viewPresentations.length]).toEqual([
    'MyMap',
    11,
    1,
  ]);
  expect(map.mapStyles.topicStyles.length).toBeGreaterThan(0);
  expect([stack.isAtStart, map.lastSelected, page.selectionNotices]).toEqual([true, null, 0]);
  ports.settings.defaultMapWithCentral = false;
  expect(newMap(ports, 'Import').topics).toEqual([]);
});

test('a stored map opens with all its items and pictures', async () => {
  const { map, topic, stack, pictures } = openTestMap(fullMap());
  expect([map.topics.length, map.relationships.length, map.boundaries.length]).toEqual([9, 3, 1]);
  expect(topic('F1').parentTopic).toBe(topic('F'));
  expect(topic('callout of the boundary').parent).toBe(map.getBoundary(idOf('boundary')));
  expect(map.getBoundary(idOf('boundary'))?.enclosed).toEqual([topic('A'), topic('B')]);
  expect(stack.isAtStart).toBe(true);
  await pictures.arrive();
  expect([map.backgroundImage, map.foregroundImage, map.mapImages.images[0]]).toMatchObject([
    { picture: pictures.picture },
    { picture: pictures.picture },
    { picture: pictures.picture },
  ]);
});

describe('what is visible when a map opens', () => {
  const outline = `
    C
      A
        A1
        A2
        (K)
      B`;
  function foldedMap(): MapRecord {
    const stored = mapOf(outline);
    const [, A, A1] = stored.topics;
    if (A) Object.assign(A, { collapsed: true, boundaryIds: [idOf('around A')] });
    if (A1) Object.assign(A1, { boundaryIds: [idOf('around A1')], visible: true });
    const relate = (end1: string, end2: string) =>
      newRecord(relationshipSchema, {
        guid: idOf(`${end1}-${end2}`),
        ref1Id: idOf(end1),
        ref2Id: idOf(end2),
      });
    stored.relationships = [relate('A', 'B'), relate('A1', 'B')];
    stored.boundaries = ['around A', 'around A1'].map((name) =>
      newRecord(boundarySchema, { guid: idOf(name) }),
    );
    return stored;
  }

  test('all that hangs on a folded topic itself, but not its subtopics', () => {
    const { map } = openTestMap(foldedMap());
    const shown = (name: string) => map.getItem(idOf(name))?.isVisible;
    expect(['A', 'K', 'A-B', 'around A'].map(shown)).toEqual([true, true, true, true]);
    expect(['A1', 'A2', 'A1-B', 'around A1'].map(shown)).toEqual([false, false, false, false]);
  });

  test.each([
    ['what hung on a folded topic that is lost', 'A'],
    ['what hangs on the hidden central topic of a map without one', ''],
  ])('%s', (_, lost) => {
    const stored = mapOf('C\n  A\n    A1\n      A2', { hasCentral: lost !== '' });
    const topics = stored.topics.map((topic) => ({ ...topic, visible: false }));
    const { topic } = openTestMap({ ...stored, topics: topics.filter(({ text }) => text !== lost) });
    expect(['A1', 'A2'].map((name) => topic(name).isVisible)).toEqual([true, true]);
  });
});

describe('places', () => {
  const placed = (
    layout: LayoutType | undefined,
    places: Record<string, string | undefined>,
    settings = {},
  ) => {
    const stored = mapOf('C\n  A\nF\n  F1');
    for (const topic of stored.topics) Object.assign(topic, { posReal: undefined, ...places, layout });
    const { map, topic } = openTestMap(stored, { settings });
    const at = (name: string) => topic(name).box.position.toString();
    const gaps = [
      ['C', 'A'],
      ['F', 'F1'],
    ].map(([left = '', right = '']) => topic(right).box.rect.left - topic(left).box.rect.right);
    return { layout: map.layout.getValue(), C: at('C'), A: at('A'), F: at('F'), gaps };
  };

  test('are kept on a map with free layout', () => {
    const places = { posReal: '10,20', posDesired: '30,40' };
    const { freeLayoutType } = LayoutType;
    expect(placed(freeLayoutType, places)).toMatchObject({ C: '10,20', A: '10,20' });
    const settings = { balanceTheBalancedImproved: false };
    expect(placed(freeLayoutType, places, settings)).toMatchObject({ C: '30,40', A: '30,40' });
  });

  test('are made up for a map that has none', () => {
    expect(placed(LayoutType.mapLayout, { posDesired: '500,40' })).toMatchObject({
      layout: LayoutType.mapLayout,
      C: '0,0',
      F: '500,40',
      gaps: [50, 50],
    });
  });

  test('of what a folded topic hides are kept if this editor stored them, and made up if not', () => {
    const { map, topic } = openTestMap('C\n  A\n    A1\n    A2');
    topic('A').collapsed.setValue(true);
    topic('A1').box.setPosition(new Point(700, -300));
    topic('C').layout.setValue(LayoutType.mapLayout);
    const stored = mapRecord(map);
    const placeOfA1 = (record: MapRecord) => openTestMap(record).topic('A1').box.position.toString();
    expect(placeOfA1(stored)).toBe('700,-300');
    const topics = stored.topics.map((record) => ({ ...record, freeDesired: undefined }));
    expect(placeOfA1({ ...stored, topics })).not.toBe('700,-300');
  });
});

test('a map opens whose 20,000 topics hang on each other in one chain', () => {
  const stored = mapOf('C', { mapStyles: fakePorts().ports.styles.startStyle() });
  for (let i = 0; i < 20_000; i++) {
    const guid = idOf(`topic ${i}`);
    const topicType = TopicType.topicElement;
    stored.topics.push(newRecord(topicSchema, { guid, topicType, refId: stored.topics.at(-1)?.guid }));
  }
  const { topics } = openTestMap(stored).map;
  expect(topics.length).toBe(20_001);
  expect(topics.at(-1)?.lineColor.getValue()).toBe(topics.at(-2)?.lineColor.getValue());
  expect(topics.at(-1)?.tieWidth.getValue()).toBe(0);
});
