import { expect, test } from 'vitest';
import { Point } from '../foundation/geometry/point.ts';
import { styledMap } from '../history/testing/maps.ts';
import type { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import { openTestMap } from '../model/live/testing/openTestMap.ts';
import { branchOf, rootsOf } from '../model/live/walks.ts';
import { type ForeignTopic, fillMap } from './foreignMap.ts';
import type { Importer, TextExporter } from './formatTable.ts';
import { freeMind } from './freeMind/freeMind.ts';
import { mindMaster } from './mindMaster/mindMaster.ts';
import { opml } from './opml/opml.ts';

const NOTE = '<p>a &amp; b&nbsp;<b></b>c<br>d 😀</p><ul><li>e</li></ul>';

/** A new map, in the usual style. */
const openNew = () => openTestMap({ ...styledMap(27), topics: [] });

/** A map with an example of everything that other programs can store. */
function fullMap(): MindMap {
  const { map } = openNew();
  const C: ForeignTopic = { text: 'C', position: new Point(40, 30) };
  const A: ForeignTopic = {
    parent: C,
    text: 'two\nlines\tand a tab <b>&amp;</b> "ü😀"',
    note: NOTE,
    link: 'http://a.example/?b=1&c=2',
    icons: ['idea', 'help'],
    formats: { shape: 8, lineColor: '0xaa0000', fillColor: '0x00aa00', fontColor: '0x0000aa', tieWidth: 5 },
    font: { name: 'Courier New', size: 17, bold: true, italic: true },
    boundary: { fillColor: '#eeeeaa' },
    isFolded: true,
  };
  const [B, A1, F] = [
    { parent: C, text: 'B' },
    { parent: A, text: 'A1' },
    { text: 'F', position: new Point(700, 600) },
  ];
  const formats = { lineColor: '#123456', ref1PointShape: 3, ref2PointShape: 0 };
  fillMap(map, {
    topics: [C, A, A1, B, F, { parent: F, text: 'F1' }],
    relationships: [{ from: A, to: F, label: 'joins', formats }],
    iconSet: 'freeMindIcon',
    spreadsFloats: false,
  });
  return map;
}

const ofTopics = (value: (topic: Topic) => unknown) => (map: MindMap) =>
  rootsOf(map).flatMap(branchOf).map(value);

/** The content of the note, without the HTML document around it, of which there may be several. */
const shownNote = ({ note }: Topic) => {
  const { body } = new DOMParser().parseFromString(note.html.getValue(), 'text/html');
  return body.innerHTML;
};

const textOf = ({ text }: Topic) => text.getValue();

/** What survives an export and an import, by format. */
const CARRIED: Record<string, [value: (map: MindMap) => unknown, free: boolean, opml: boolean]> = {
  'texts, order and levels': [
    ofTopics((topic) => [textOf(topic), topic.depth, topic.isFloating]),
    true,
    true,
  ],
  notes: [ofTopics(shownNote), true, true],
  'first links': [ofTopics(({ link }) => link.getValue()), true, true],
  'places of the roots': [(map) => rootsOf(map).map(({ box }) => String(box.position)), true, true],
  icons: [ofTopics(({ icons }) => icons.map(({ id }) => id)), true, false],
  shapes: [ofTopics(({ shape }) => shape.getValue() === 8), true, false],
  colors: [
    ofTopics(({ lineColor, fillColor, fontColor }) =>
      [lineColor, fillColor, fontColor].map((cell) => cell.getValue().slice(0, 8)),
    ),
    true,
    false,
  ],
  'widths of ties': [(map) => map.central?.children[0]?.tieWidth.getValue(), true, false],
  fonts: [
    ofTopics(({ font }) => [font.name, font.size, font.bold, font.italic].map((cell) => cell.getValue())),
    true,
    false,
  ],
  'folded branches': [ofTopics(({ collapsed }) => collapsed.getValue()), true, false],
  boundaries: [
    (map) =>
      map.boundaries.map(({ enclosed: [topic], fillColor }) => [
        topic && textOf(topic),
        fillColor.getValue(),
      ]),
    true,
    false,
  ],
  relationships: [
    (map) =>
      map.relationships.map(({ ref1, ref2, textNode, lineColor, ref1PointShape, ref2PointShape }) => [
        textOf(ref1 as Topic),
        textOf(ref2 as Topic),
        ...[textNode.text, lineColor, ref1PointShape, ref2PointShape].map((cell) => cell.getValue()),
      ]),
    true,
    false,
  ],
};

test('what goes out and comes back', () => {
  const before = fullMap();
  const back = ({ read, write }: Importer & TextExporter) => {
    const { map } = openNew();
    read(write(before))(map);
    return map;
  };
  const [byFreeMind, byOpml] = [back(freeMind), back(opml)];
  for (const [name, [value, inFree, inOpml]] of Object.entries(CARRIED)) {
    if (inFree) expect(value(byFreeMind), `${name} by FreeMind`).toEqual(value(before));
    if (inOpml) expect(value(byOpml), `${name} by OPML`).toEqual(value(before));
    else expect(value(byOpml), `${name} by OPML`).not.toEqual(value(before));
  }
});

test.each([
  'a<br>b&nbsp;c & d',
  '<p>open <b>bold <i>both</p> &copy; &unknown;',
  '<!--[if gte mso 9]><xml>--><p class=MsoNormal>x<o:p>&nbsp;</o:p><st1:place w:st="on">y</st1:place></p>',
  '<p @click="x" :a="b" data-ü="1" a"b="2">text</p><!-- a -- b -->',
  '</body></html></richcontent></node><node TEXT="added"/>',
  ']]> <![CDATA[ x ]]> <?php y ?>',
  'control \u0001\u000B\u001F\uFFFF half \ud83d whole 😀',
  '<svg><script>hit()</script></svg><math><mi>x</mi></math><img src=x onerror=hit()>',
])('a file is well-formed, and has no other nodes, whatever stands in a topic: %j', (content) => {
  const { map } = openTestMap('C\n  A');
  for (const topic of map.topics) {
    topic.text.setValue(content);
    topic.note.html.setValue(`<html><body>${content}</body></html>`);
    topic.link.setValue(`http://a.example/${content}`);
  }
  for (const [{ write }, name] of [
    [freeMind, 'node'],
    [opml, 'outline'],
  ] as const) {
    const file = write(map);
    const read = new DOMParser().parseFromString(file, 'application/xml');
    expect(read.querySelector('parsererror')?.textContent).toBeUndefined();
    expect(read.querySelectorAll(name)).toHaveLength(2);
    expect(name === 'node' && file.includes('hit()</script>')).toBe(false);
  }
});

test.each([
  ['<html>First<br>second &amp; <b>third</b>', 'First\nsecond & third'],
  ['<HTML><head><style>x</style></head><body><p>a</p><div>b  c</div><img src="d.png"></body>', 'a\nb c'],
  ['<html><img src="file:/C:/pictures/d.png">', 'd.png'],
  ['<htmlx> is no markup', '<htmlx> is no markup'],
])('a formatted FreeMind text becomes plain: %j', (text, plain) => {
  const node = document.createElementNS(null, 'node');
  node.setAttribute('TEXT', text);
  const { map } = openTestMap();
  freeMind.read(`<map>${new XMLSerializer().serializeToString(node)}</map>`)(map);
  expect(map.central?.text.getValue()).toBe(plain);
});

test('very deep files are read or refused, and nothing else happens', () => {
  const depth = 100_000;
  const node = '<node TEXT="x">';
  expect(() => freeMind.read(`<map>${node.repeat(depth)}${'</node>'.repeat(depth)}</map>`)).toThrow();
  const { map } = openTestMap();
  const idea = '{"title":"x","children":[';
  mindMaster.read(`{"root":${idea.repeat(3000)}${']}'.repeat(3000)}}`)(map);
  expect(map.topics).toHaveLength(3000);
});
