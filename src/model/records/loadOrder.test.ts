import { describe, expect, it } from 'vitest';
import { Guid } from '../../foundation/guid.ts';
import { TopicShape, TopicType } from '../properties/enums.ts';
import {
  type BoundaryRecord,
  boundarySchema,
  type RelationshipRecord,
  relationshipSchema,
} from './lineRecords.ts';
import { loadOrder } from './loadOrder.ts';
import { type MapRecord, mapSchema } from './mapDocument.ts';
import type { MapItemRecord } from './mapItems.ts';
import { newRecord } from './schema.ts';
import { fullMap, idOf } from './testing/fullMap.ts';
import { type TopicRecord, topicSchema } from './topicRecord.ts';

const { centralElement, topicElement, calloutElement, floatingElement } = TopicType;

function topic(
  name: string,
  topicType: TopicType,
  parent?: string,
  more: Partial<TopicRecord> = {},
): TopicRecord {
  const refId = parent === undefined ? undefined : idOf(parent);
  return newRecord(topicSchema, { guid: idOf(name), message: name, topicType, refId, ...more });
}

function relationship(name: string, end1: string, end2: string, more: Partial<RelationshipRecord> = {}) {
  const ends = { ref1Id: idOf(end1), ref2Id: idOf(end2) };
  return newRecord(relationshipSchema, { guid: idOf(name), message: name, ...ends, ...more });
}

const boundary = (name: string, more: Partial<BoundaryRecord> = {}) =>
  newRecord(boundarySchema, { guid: idOf(name), message: name, ...more });

const inside = (...boundaries: string[]) => ({ boundaryIds: boundaries.map(idOf) });

const mapOf = (parts: Partial<MapRecord>) => newRecord(mapSchema, parts);
const order = (parts: Partial<MapRecord>) =>
  loadOrder(mapOf(parts))
    .items.map(({ record }) => record.message)
    .join(' ');

/** Drawn without shape and colours. */
const bare = { lineColor: '0x00000000', fillColor: '0x00000000', shape: TopicShape.noShape };

describe('load order', () => {
  it('puts everything after what it hangs on', () => {
    const topics = [
      topic('C', centralElement),
      topic('K', calloutElement, 'A'),
      topic('on R', calloutElement, 'R'),
      topic('on X', calloutElement, 'X'),
      topic('F', floatingElement),
      topic('A', topicElement, 'C', inside('X')),
      topic('B', topicElement, 'C', inside('X')),
      topic('A1', topicElement, 'A'),
      topic('B1', topicElement, 'B'),
    ];
    const relationships = [
      relationship('RR', 'R', 'X'),
      relationship('R', 'A', 'F'),
      relationship('self', 'B', 'B'),
    ];
    expect(order({ topics, relationships, boundaries: [boundary('X')] })).toBe(
      'C A A1 K B B1 X on X self F R on R RR',
    );
  });

  it.each<[string, TopicRecord[], string]>([
    [
      'the hidden central topic',
      [topic('H', centralElement), topic('C', centralElement), topic('F', floatingElement)],
      'C F',
    ],
    [
      'a topic stored twice',
      [topic('H', centralElement), topic('F', floatingElement), topic('F', floatingElement)],
      'F',
    ],
    [
      'a callout that shares its parent’s identifier',
      [topic('F', floatingElement), topic('F', calloutElement, 'F')],
      'F',
    ],
  ])('leaves out %s', (_, topics, expected) => {
    expect(order({ hasCentral: false, topics })).toBe(expected);
  });

  it.each<[string, TopicRecord[], string]>([
    [
      'a second central topic',
      [topic('C', centralElement), topic('D', centralElement), topic('D1', topicElement, 'D')],
      'C D* D1',
    ],
    [
      'topics that hang on nothing',
      [topic('A1', topicElement, 'A'), topic('A', topicElement, 'no')],
      'A* A1',
    ],
    ['a callout that hangs on nothing', [topic('K', calloutElement, 'no')], 'K*'],
    [
      'topics that hang on each other',
      [topic('A', topicElement, 'B'), topic('B', topicElement, 'A')],
      'B* A',
    ],
  ])('lets %s float', (_, topics, expected) => {
    const { items } = loadOrder(mapOf({ topics }));
    const isFloating = ({ record }: MapItemRecord) =>
      'topicType' in record && record.topicType === floatingElement;
    expect(items.map((item) => item.record.message + (isFloating(item) ? '*' : '')).join(' ')).toBe(expected);
  });

  it.each([{ text: 'Plan' }, { visible: false }])('keeps a central topic that is no hidden one', (more) => {
    const topics = [
      topic('C', centralElement, undefined, more),
      ...(more.text ? [] : [topic('A', topicElement, 'C')]),
    ];
    expect(order({ hasCentral: false, topics })).toMatch(/^C/);
  });

  it('leaves out lines whose ends or topics are missing, and lines that end on each other', () => {
    const topics = [topic('F', floatingElement)];
    const relationships = [
      relationship('R', 'F', 'A'),
      relationship('R1', 'F', 'R2'),
      relationship('R2', 'F', 'R1'),
      relationship('half', 'F', 'F', { ref2Id: undefined }),
    ];
    expect(order({ topics, relationships, boundaries: [boundary('Y', { parents: [idOf('gone')] })] })).toBe(
      'F',
    );
  });

  it('keeps topics and lines that are stored without an identifier', () => {
    const without = [{ guid: undefined }, { guid: undefined }, { guid: Guid.empty }];
    const topics = [
      topic('F', floatingElement),
      ...without.map((more) => topic('T', topicElement, 'F', more)),
    ];
    const relationships = without.map((more) => relationship('R', 'F', 'F', more));
    const boundaries = without.map((more) => boundary('X', { ...more, parents: [idOf('F')] }));
    expect(order({ topics, relationships, boundaries })).toBe('F T T T X X X R R R');
    // All who share the map must give the items the same identifiers.
    const map = mapOf({ topics, relationships, boundaries });
    expect(loadOrder(map)).toEqual(loadOrder(map));
  });

  it('survives a circle of callouts and lines with one identifier', () => {
    const topics = [topic('F', floatingElement, undefined, inside('X')), topic('X', calloutElement, 'X')];
    expect(order({ topics, boundaries: [boundary('X')] })).toBe('F X');
  });

  it.each([{}, inside('X')])('places a boundary after all topics that it names itself', (more) => {
    const topics = [topic('F', floatingElement, undefined, more), topic('G', floatingElement)];
    const boundaries = [boundary('X', { parents: [idOf('F'), idOf('G'), idOf('gone')] })];
    expect(order({ topics, boundaries })).toBe('F G X');
  });

  it('names a boundary’s topics from the topics, unless it names them itself', () => {
    const topics = ['A', 'B'].map((name) => topic(name, floatingElement, undefined, inside('X', 'Y')));
    const boundaries = [boundary('X'), boundary('Y', { parents: [idOf('B')] })];
    const map = mapOf({ topics, boundaries });
    const parents = loadOrder(map).items.flatMap((item) =>
      item.kind === 'boundary' ? [item.record.parents] : [],
    );
    expect(parents).toEqual([[idOf('A'), idOf('B')], [idOf('B')]]);
    expect(map.boundaries[0]?.parents).toEqual([]);
  });

  it('tells whether the central topic has a position', () => {
    const central = (posReal?: string) =>
      mapOf({ topics: [topic('C', centralElement, undefined, { posReal })] });
    expect(
      [central('1,2'), central(''), central(), mapOf({})].map((map) => loadOrder(map).centralHasPosReal),
    ).toEqual([true, false, false, true]);
  });

  it('reaches every item of a map that uses everything', () => {
    const map = fullMap();
    expect(loadOrder(map).items).toHaveLength(
      map.topics.length + map.relationships.length + map.boundaries.length,
    );
  });
});

describe('a callout without shape and colours on a relationship', () => {
  const F = topic('F', floatingElement);
  const load = (
    callouts: TopicRecord[],
    more: Partial<RelationshipRecord> = {},
    others: RelationshipRecord[] = [],
  ) => {
    const relationships = [relationship('R', 'F', 'F', more), ...others];
    const { items } = loadOrder(mapOf({ topics: [F, ...callouts], relationships }));
    const label = items.flatMap((item) => (item.kind === 'relationship' ? [item.record.textNode] : []))[0];
    return { label: label?.text, order: items.map(({ record }) => record.message).join(' ') };
  };
  const callout = (name: string, more: Partial<TopicRecord> = {}) =>
    topic(name, calloutElement, 'R', { ...bare, text: name, ...more });

  it('becomes its label: the last one, unless the relationship has another text', () => {
    expect(load([callout('K1'), callout('K2')])).toEqual({ label: 'K2', order: 'F R K1' });
    expect(load([callout('K')], { textNode: { fontColor: '0x000000' } })).toEqual({
      label: 'K',
      order: 'F R',
    });
    expect(load([callout('K')], { textNode: { text: 'K' } })).toEqual({ label: 'K', order: 'F R' });
    expect(load([callout('K')], { textNode: { text: '' } })).toEqual({ label: '', order: 'F R K' });
  });

  it('stays a callout when it shows a shape, or carries what a label cannot hold', () => {
    const stays = { label: undefined, order: 'F R K' };
    const carried: Partial<TopicRecord>[] = [
      { fillColor: '0xffffffff' },
      { shape: TopicShape.automaticShape },
      { note: { html: 'A note' } },
      { link: 'http://a' },
      { imageId: idOf('picture') },
      { iconIds: [idOf('icon')] },
      { customProperties: [{ name: 'Price' }] },
    ];
    for (const more of carried) expect(load([callout('K', more)])).toEqual(stays);
    expect(load([callout('K'), topic('child', topicElement, 'K')]).order).toBe('F R K child');
    expect(load([callout('K')], {}, [relationship('R2', 'K', 'F')]).order).toBe('F R K R2');
    expect(load([callout('K', { note: { html: '', font: {} }, imageId: idOf('') })]).order).toBe('F R');
  });
});

// With quadratic running time this test would take too long.
it('orders 20,000 topics in one chain and one boundary, with 20,000 relationships to the first', () => {
  const count = 20_000;
  const numbers = Array.from({ length: count }, (_, i) => i);
  const topics = numbers.map((i) =>
    i === 0 ? topic('0', centralElement) : topic(`${i}`, topicElement, `${i - 1}`, inside('X')),
  );
  const relationships = numbers.map((i) => relationship(`R${i}`, '0', `${i}`));
  const map = mapOf({ topics, relationships, boundaries: [boundary('X')] });
  expect(loadOrder(map).items).toHaveLength(2 * count + 1);
});
