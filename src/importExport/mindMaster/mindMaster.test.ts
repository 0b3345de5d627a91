/*
 * Checks the import of MindMaster documents from the JSON to the finished map. Most tests pass a
 * small document to `open`, which reads it into a new test map, and then compare the cells of the
 * topics, boundaries and relationships with literal values. The themed and unthemed cases are
 * separate, because a topic's own style has an effect only if the document has a theme. The last
 * tests cover malformed input and documents that are already parsed.
 */
import { expect, test } from 'vitest';
import { defined } from '../../foundation/testing/defined.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { mindMaster } from './mindMaster.ts';

function open(document: object) {
  const opened = openTestMap();
  // The byte order mark in front makes each of these tests also prove that `read` removes it,
  // since JSON.parse would throw on it.
  mindMaster.read(`\uFEFF${JSON.stringify(document)}`)(opened.map);
  // Finds the first topic with this text and fails with its name if there is none, so the texts
  // within a document should differ.
  const topic = (text: string) => {
    const found = defined(
      opened.map.topics.find((each) => each.text.getValue() === text),
      `topic ${text}`,
    );
    return found;
  };
  return { ...opened, topic };
}

/**
 * Font sizes are in tenths, so 205 becomes 20 and 140 becomes 14. The border colour of
 * `nodes_style` appears in no expected value, since lines take `line_color`.
 */
const THEME = {
  root_style: {
    color: 'ffffff',
    backgroundColor: '101010',
    fontSize: 205,
    boxStyle: 0,
    bold: true,
    borderWidth: 3,
  },
  root_children_style: { color: '222222', backgroundColor: '202020', fontSize: 140 },
  nodes_style: { backgroundColor: '303030', borderColor: '333333' },
  background_color: 'fafafa',
  line_color: '777777',
};

test('a theme gives each topic the style of its place, and the map a style of seven entries', () => {
  const { map, topic } = open({
    theme: THEME,
    root: {
      title: 'root',
      children: [
        { title: 'main', style: { fontSize: 95, boxStyle: 1, italic: true }, children: [{ title: 'deep' }] },
        { title: 'float', floating: true, pos: [900, 700], children: [{ title: 'below' }] },
      ],
    },
  });
  // Null stands for a cell that is still automatic, which tells a format that was never set from
  // one that was set to a default value.
  const looks = ['root', 'main', 'deep', 'float', 'below'].map((text) => {
    const { shape, fillColor, lineColor, fontColor, lineWidth, font } = topic(text);
    return [shape, fillColor, lineColor, fontColor, lineWidth, font.size, font.bold, font.italic].map(
      (cell) => (cell.isAutomatic() ? null : cell.getValue()),
    );
  });
  // The style of 'main' wins over the theme member by member: its size 95 gives 9 instead of 14,
  // while its colours still come from `root_children_style`. 'float' is styled like a child of the
  // root, and 'below' like any deeper topic.
  expect(looks).toEqual([
    [3, '0x101010', '0x777777', '0xffffff', 4, 20, true, null],
    [2, '0x202020', '0x777777', '0x222222', 1, 9, null, true],
    [2, '0x303030', '0x777777', null, 1, null, null, null],
    [2, '0x202020', '0x777777', '0x222222', 1, 14, null, null],
    [2, '0x303030', '0x777777', null, 1, null, null, null],
  ]);
  expect([map.bgColor.getValue(), map.hasRainbowStyle.getValue()]).toEqual(['0xfafafa', false]);
  expect(
    map.mapStyles
      .toRecord()
      .topicStyles.map(({ level, topicType, fillColor }) => [level, topicType, fillColor]),
  ).toEqual([
    [0, 1, '0x101010'],
    [1, 1, '0x202020'],
    [2, 1, '0x303030'],
    [0, 4, '0x202020'],
    [1, 4, '0x303030'],
    [0, 3, '0x303030'],
    [1, 3, '0x303030'],
  ]);
  expect([topic('float').isFloating, String(topic('float').box.position)]).toEqual([true, '900,700']);
});

test('a style that the theme lacks counts as an empty one', () => {
  const { map } = open({ theme: {}, root: { title: 'root' } });
  const [entry] = map.mapStyles.toRecord().topicStyles;
  expect([entry?.fillColor, entry?.font?.size, entry?.font?.bold]).toEqual([undefined, undefined, undefined]);
});

// Both topics have the id 2 and both files the id 9: the connection is expected to end at the
// later topic, 'b', but the picture to be that of the first file. The connection to 3 is dropped,
// since no topic has that id.
test('without a theme no topic has a style; notes, icons, pictures, boundaries and connections come along', () => {
  const image = '0b6e7a70-0001-4000-8000-000000000001';
  const { map, topic } = open({
    root: {
      id: 1,
      title: 'root',
      pos: [5, null],
      style: { backgroundColor: '101010' },
      children: [
        {
          id: 2,
          title: 'a',
          note: '<b>n</b>',
          link: 'example.org',
          icon: ['silk/table', 'none'],
          image: { image_file_id: 9 },
        },
        {
          id: 2,
          title: 'b',
          boundary: { shape: 1, fill_color: 'ff0000', fill_opacity: '0.5', stroke_style: 1 },
        },
      ],
    },
    images: [
      { id: 9, filename: image },
      { id: 9, filename: 'other' },
    ],
    connections: [
      { from_id: 1, to_id: 2, color: '00ff00', label: 'joins' },
      { from_id: 1, to_id: 3 },
    ],
  });
  // The root stays at the centre although its `pos` is given, and its own fill colour is ignored
  // without a theme.
  expect([topic('root').fillColor.isAutomatic(), String(topic('root').box.center)]).toEqual([true, '0,0']);
  const { note, link, icons, imageId } = topic('a');
  expect([note.html, link, imageId].map((cell) => cell.getValue())).toEqual([
    '<html><body><b>n</b></body></html>',
    'http://example.org',
    image,
  ]);
  expect(icons).toHaveLength(1);
  const [boundary] = map.boundaries;
  expect(boundary?.enclosed).toEqual([topic('b')]);
  // Opacity 0.5 becomes the final 80 of the colour, which is hexadecimal for 128 of 255.
  expect(
    [boundary?.boundaryShape, boundary?.fillColor, boundary?.linePattern].map((cell) => cell?.getValue()),
  ).toEqual([2, '0xff000080', 1]);
  const lines = map.relationships.map(({ ref1, ref2, lineColor, textNode }) => [
    ref1,
    ref2,
    lineColor.getValue(),
    textNode.text.getValue(),
  ]);
  expect(lines).toEqual([[topic('root'), topic('b'), '0x00ff00', 'joins']]);
});

// Names such as 'constructor' would be found on a plain object used as a lookup table, so they
// must yield no icon and no end of a connection.
test('values of wrong types, and names that objects have, count as missing', () => {
  const { map } = open({
    root: {
      title: 7,
      id: '__proto__',
      icon: ['constructor', {}],
      pos: 'x',
      children: [null, 'x', { title: null }, { children: 5 }],
    },
    connections: [{ from_id: 'toString', to_id: 'constructor' }, 3],
    theme: { root_style: 'x', nodes_style: { fontSize: 1e300 } },
  });
  // Null and 'x' are no objects and give no topic, whereas an object without a usable title gives
  // one with empty text. The title 7 is read as '7'.
  expect(map.topics.map(({ text }) => text.getValue())).toEqual(['7', '', '']);
  expect(map.relationships).toEqual([]);
});

// The function that fills a map is never called here, so the refusal has to come from `read`
// itself, before any map is touched. The first two texts fail as JSON, the others only when their
// content is examined.
test.each(['', '{', 'null', '7', '[]', '{}', '{"root":5}'])('%j is refused', (text) => {
  expect(() => mindMaster.read(text)).toThrow();
});

test('a stored document comes parsed', () => {
  const { map } = openTestMap();
  mindMaster.readReply?.({ root: { title: 'root' }, _import_: 1 })(map);
  expect(map.central?.text.getValue()).toBe('root');
});
