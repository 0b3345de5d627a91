/*
 * Parses the texts from `libraryDocuments` back into XML, without writing them to a folder, and
 * compares what other programs would find in them. One test fixes each document's name, order,
 * root element and number of entries, the other the attributes added to topic styles.
 */
import { DOMParser } from '@xmldom/xmldom';
import { expect, test } from 'vitest';
import { libraryDocuments } from './buildLibraries.ts';

const rootOf = (text = '') =>
  new DOMParser().parseFromString(text.replace('\uFEFF', ''), 'text/xml').documentElement;

test('each library is a document of its own, with all that the editor has', () => {
  const counted = Object.entries(libraryDocuments()).map(([name, text]) => {
    const root = rootOf(text);
    // The largest of the three counts stands for the document. Without a root they are undefined,
    // `Number` makes them NaN, and the comparison fails.
    const kinds = ['ovm:mapStyle', 'icon', 'image'].map((kind) => root?.getElementsByTagName(kind).length);
    return [name, root?.nodeName, Math.max(...kinds.map(Number))].join(' ');
  });
  expect(counted).toEqual([
    'GlobalStyleLibrary ovm:styleLibrary 28',
    'GlobalIconsLibrary mapIcons 368',
    'GlobalIconsMMLibrary mapIcons 1060',
    'GlobalIconsFMLibrary mapIcons 75',
    'GlobalImagesLibrary mapImages 514',
    'GlobalBackgroundImagesLibrary mapImages 175',
  ]);
});

test('each topic style also has what only other programs know', () => {
  const styles = rootOf(libraryDocuments().GlobalStyleLibrary)?.getElementsByTagName('ovm:topicStyle') ?? [];
  const names = ['html', 'textAndImageOrientation', 'textAndImageAlignment', 'textAdjustment', 'tieType'];
  const found = Array.from(styles, (style) => names.map((name) => style.getAttribute(name)).join());
  // The set merges equal rows, so a single style with other values adds a second entry and fails.
  expect([...new Set(found)]).toEqual([',0,0,0,0']);
});
