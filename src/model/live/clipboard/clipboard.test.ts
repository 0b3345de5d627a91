import { DOMParser } from '@xmldom/xmldom';
import { expect, test } from 'vitest';
import { fullMap } from '../../records/testing/fullMap.ts';
import { select } from '../testing/commands.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import {
  type ClipboardData,
  clipboardFromXml,
  clipboardToText,
  clipboardToXml,
  newClipboardData,
} from './clipboard.ts';
import { getADataCopyOfTree } from './copyTree.ts';

const parser = new DOMParser({ onError: () => {} });
const read = (xml: string) => clipboardFromXml(xml, parser);

function copyOf(map: Parameters<typeof getADataCopyOfTree>[0]) {
  const data = getADataCopyOfTree(map);
  if (!data) throw new Error('Nothing was copied');
  return data;
}

test('content travels as XML', () => {
  const { map } = openTestMap(fullMap());
  select(map, 'A', 'boundary', 'relationship', 'F');
  const data = copyOf(map);
  const back = read(clipboardToXml(data));
  const groups = (from: ClipboardData | null) =>
    [from?.boundaryStartingData, from?.topicStartingData, from?.relationStartingData].map((list) =>
      list?.map(({ guid, items }) => [guid, items.map(({ kind, record }) => [kind, record.guid])]),
    );
  expect(groups(back)).toEqual(groups(data));
  expect(back?.icons.length).toBe(2);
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

test('as plain text it is an outline, each topic once, with the labels of relationships', () => {
  const { map, topic } = openTestMap('C\n  A\n    B\n      D\n    X\n    (E)');
  topic('X').text.setValue('two\r\nlines');
  select(map, 'D', 'A', 'X');
  expect(clipboardToText(copyOf(map))).toBe('A\r\n\tB\r\n\t\tD\r\n\ttwo lines\r\n\tE');
});
