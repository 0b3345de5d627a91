import { DOMParser } from '@xmldom/xmldom';
import { expect, onTestFinished, test } from 'vitest';
import { Guid } from '../../../foundation/guid.ts';
import { defined } from '../../../foundation/testing/defined.ts';
import { fromXml, toXmlText } from '../../records/schema.ts';
import { fullMap, idOf } from '../../records/testing/fullMap.ts';
import { parseXml } from '../../records/xml.ts';
import { selectAll } from '../selection.ts';
import { select } from '../testing/commands.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import {
  type ClipboardData,
  clipboardFromXml,
  clipboardToText,
  clipboardToXml,
  dataItemsSchema,
  newClipboardData,
} from './clipboard.ts';
import { copyOfItems, copySelection } from './copyTree.ts';
import { PASTE_DEFAULTS } from './pastePreparation.ts';

const parser = new DOMParser({ onError: () => {} });
const read = (xml: string) => clipboardFromXml(xml, parser);

function copyOf(map: Parameters<typeof copySelection>[0]) {
  const data = defined(copySelection(map));
  return data;
}

test('content travels as XML', () => {
  const { map } = openTestMap(fullMap());
  select(map, 'A', 'boundary', 'relationship', 'F');
  const data = copyOf(map);
  const back = read(clipboardToXml(data));
  const groups = (from: ClipboardData | null) =>
    [from?.boundaryStartingData, from?.topicStartingData, from?.relationStartingData].map((list) =>
      list?.map(({ guid, items }) => [
        guid,
        items.map((item) => [item.kind, item.record.guid, item.kind === 'topic' && String(item.box)]),
      ]),
    );
  expect(groups(back)).toEqual(groups(data));
  expect(back?.icons.length).toBe(2);

  const elementOf = (xml: string) => parseXml(xml, parser) ?? expect.fail('No XML');
  expect(clipboardFromXml(elementOf(clipboardToXml(data)))).toEqual(back);
  const [group] = data.topicStartingData;
  const alone = group && fromXml(dataItemsSchema, elementOf(toXmlText(dataItemsSchema, group)));
  expect(alone).toEqual(back?.topicStartingData[0]);
});

test.each(['', 'wide', '9,9', '1,2,x,4', '0,0,0,0'])(
  'a place that another program has written as "%s" is left out',
  (place) => {
    const { map } = openTestMap('C\n  A');
    select(map, 'A');
    const xml = clipboardToXml(copyOf(map));
    const back = read(xml.replace(/ box="[^"]+"/, ` box="${place}"`));
    expect(back?.topicStartingData[0]?.items[0]).toMatchObject({ kind: 'topic', box: undefined });
  },
);

test('copied records tell which item each was copied from, as long as they are not stored', () => {
  const { map, topic } = openTestMap('C\n  A\n    B');
  select(map, 'A');
  const data = copyOf(map);
  const originals = (from: ClipboardData | null) =>
    from?.topicStartingData[0]?.items.map(({ record }) => record.oGuid);
  expect(originals(data)).toEqual([topic('A').id, topic('B').id]);
  expect(originals(read(clipboardToXml(data)))).toEqual([undefined, undefined]);
});

test('references that lead out of a copy are empty when it is to stand alone', () => {
  const { map } = openTestMap(fullMap());
  select(map, 'boundary', 'B1', 'relationship');
  const starts = () => {
    const { boundaryStartingData, topicStartingData, relationStartingData } = copyOf(map);
    const groups = [boundaryStartingData, topicStartingData, relationStartingData];
    return groups.map(([group]) => group?.items[0]?.record);
  };
  const leadingTo = (a: Guid, b: Guid, f: Guid) => [
    { parents: [a, b] },
    { refId: b },
    { ref1Id: a, ref2Id: f },
  ];
  expect(starts()).toMatchObject(leadingTo(idOf('A'), idOf('B'), idOf('F')));
  onTestFinished(() => {
    PASTE_DEFAULTS.selfContained = false;
  });
  PASTE_DEFAULTS.selfContained = true;
  expect(starts()).toMatchObject(leadingTo(Guid.empty, Guid.empty, Guid.empty));
});

test('only content of this editor is read', () => {
  const xml = clipboardToXml(newClipboardData({}));
  expect(xml).toMatch(
    / app="f2cefa6c-893b-4c8f-99ef-6ff770766469" guid="[^"]+" boundaryForDeleteId="0[-0]+"><\//,
  );
  expect(read(xml)?.topicStartingData).toEqual([]);
  for (const foreign of [
    '',
    'text',
    '<p>HTML</p>',
    xml.replace('app="f2', 'app="a2'),
    xml.replace('app=', 'no='),
  ]) {
    expect(read(foreign), foreign).toBeNull();
  }
});

test('a boundary has the text of its callout', () => {
  const { map } = openTestMap(fullMap());
  select(map, 'boundary');
  expect(clipboardToText(copyOf(map))).toBe('callout of the boundary second line');
});

test('as plain text it is an outline, each topic once, with the labels of relationships', () => {
  const { map, topic } = openTestMap('C\n  A\n    B\n      D\n    X\n    (E)');
  topic('X').text.setValue('two\r\nlines');
  select(map, 'D', 'A', 'X');
  expect(clipboardToText(copyOf(map))).toBe('A\r\n\tB\r\n\t\tD\r\n\ttwo lines\r\n\tE');
  select(map);
  expect(copySelection(map)).toBeNull();
  expect(copyOfItems(map, [topic('B')])?.topicStartingData[0]?.text).toBe('B\r\n\tD');
});

test('as plain text it has all that was selected, also labels and what hangs on lines and boundaries', () => {
  const { map, topic } = openTestMap(fullMap());
  const names = ['C', 'A', 'B', 'B1', 'F', 'F1', 'callout'];
  names.push('callout of the relationship', 'callout of the boundary');
  for (const name of names) topic(name).text.setValue(name);
  for (const [index, line] of map.relationships.entries()) line.textNode.text.setValue(`line ${index}`);
  const copiedLines = () => clipboardToText(copyOf(map)).split('\r\n');
  select(map, 'A');
  expect(copiedLines()).toEqual(['A']);
  selectAll(map);
  expect(copiedLines()).toEqual([
    ...['C', '\tA', '\tB', '\t\tB1', '\tcallout', 'callout of the boundary'],
    ...['F', '\tF1', 'line 0', 'line 1', 'callout of the relationship', 'line 2'],
  ]);
});
