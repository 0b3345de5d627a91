/*
 * Checks FreeMind import and export through the `freeMind` object. For import, small XML texts are
 * read into a fresh test map, whose topics, notes, boundaries and relationships are then compared
 * with literal values. For export, a test map is changed through its cells, and the written text
 * is matched by patterns or line by line. The link test goes both ways in one pass. Topics are
 * looked up by their text, so texts within one fixture have to differ.
 */
import { expect, test } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { createRelationship } from '../../model/live/commands/createLines.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { useXmlParser } from '../testing/xmlParser.ts';
import { freeMind } from './freeMind.ts';

useXmlParser();

/** The topics of a file by their texts. */
function open(file: string) {
  const { map } = openTestMap();
  // `read` parses the file and returns a function; the map changes only when that function is
  // called.
  freeMind.read(file)(map);
  // Searches anew at each call and takes the first exact match, so a second topic with the same
  // text could not be reached.
  const topic = (text: string): Topic => {
    const found = defined(
      map.topics.find((each) => each.text.getValue() === text),
      `topic ${text}`,
    );
    return found;
  };
  return { map, topic };
}

/**
 * The comment and the line breaks stand before the root node on purpose: the reader has to pass
 * over them.
 */
const mapOfNodes = (nodes: string) => `<map version="0.9.0">\n<!-- a comment -->\n${nodes}</map>`;

test('nodes hand their style and edge down', () => {
  const { topic } = open(
    mapOfNodes(`
      <node TEXT="root" unknown="1"><strange/>
        <node TEXT="plain"/>
        <node TEXT="bubble" STYLE="bubble"><edge COLOR="#ff0000" WIDTH="4"/>
          <node TEXT="below"/>
          <node TEXT="thin"><edge WIDTH="thin"/></node>
          <node TEXT="same"><edge STYLE="bezier"/></node>
        </node>
      </node>`),
  );
  // The root is a bubble by default, but that default isn't handed down: `plain` becomes a fork
  // (8). `below` gets its bubble (2) from the STYLE written on its parent.
  const shapes = ['root', 'plain', 'bubble', 'below'].map((text) => topic(text).shape.getValue());
  expect(shapes).toEqual([2, 8, 2, 2]);
  const edges = ['plain', 'bubble', 'below', 'thin', 'same'].map((text) => {
    const { lineColor, tieWidth } = topic(text);
    // `true` stands for an automatic value, so that an inherited format can be told from one that
    // was never set.
    return [lineColor.isAutomatic() || lineColor.getValue(), tieWidth.isAutomatic() || tieWidth.getValue()];
  });
  // Colour passes to every node below, but width only to nodes with an `edge` element. So `below`
  // stays automatic, while `same`, whose edge names no width, gets the 4 of its parent, which is
  // pen width 5.
  expect(edges).toEqual([
    [true, true],
    ['0xff0000', 5],
    ['0xff0000', true],
    ['0xff0000', 0],
    ['0xff0000', 5],
  ]);
});

test('fonts, notes, links, icons, clouds and arrows come along', () => {
  const { map, topic } = open(
    mapOfNodes(`
      <node TEXT="root" ID="a">
        <node TEXT="one" ID="b" COLOR="#112233" BACKGROUND_COLOR="red" LINK="#c" FOLDED="true">
          <font NAME="SansSerif" SIZE="14" BOLD="true"/>
          <icon BUILTIN="idea"/><icon BUILTIN="no such icon"/><icon BUILTIN="help"/>
          <hook NAME="accessories/plugins/NodeNote.properties"><text>x &lt; y\nz</text></hook>
          <cloud/><arrowlink DESTINATION="c" STARTARROW="DEFAULT" COLOR="#00ff00"/><arrowlink DESTINATION="gone"/>
          <node TEXT="hidden" LINK="file:/C:/a.pdf"/>
        </node>
        <node TEXT="two" ID="c"><font SIZE="10.5"/></node>
        <node TEXT="last two" ID="c"/>
      </node>`),
  );
  const one = topic('one');
  // `red` isn't a hexadecimal colour, so the fill stays automatic.
  expect([one.fontColor.getValue(), one.fillColor.isAutomatic()]).toEqual(['0x112233', true]);
  const fontOf = ({ font: { name, size, bold } }: Topic) => [name, size, bold].map((cell) => cell.getValue());
  // The font of `two` has no name and a size that isn't a whole number, so it falls back to Arial
  // and 12.
  expect([fontOf(one), fontOf(topic('two'))]).toEqual([
    ['Arial', 14, true],
    ['Arial', 12, false],
  ]);
  expect(one.icons.map(({ id }) => map.ports.library.freeMindIconName(id))).toEqual(['idea', 'help']);
  // The text of the old note element is plain, so its `<` is escaped again and its line break
  // becomes `<br>`.
  expect(one.note.html.getValue()).toBe('<html><body>x &lt; y<br>z</body></html>');
  // Two nodes have the ID `c`, and the link leads to the later one.
  expect(one.link.getValue()).toBe(`topic:${topic('last two').id.toUpperCase()}#t;`);
  expect(topic('hidden').link.getValue()).toBe('file:///C:/a.pdf');
  expect([one.collapsed.getValue(), topic('hidden').isVisible]).toEqual([true, false]);
  const [cloud] = map.boundaries;
  expect([cloud?.enclosed, cloud?.boundaryShape.getValue(), cloud?.fillColor.getValue()]).toEqual([
    [one],
    5,
    '0xDDDDDD',
  ]);
  // The grey 0xDD has a luminosity of about 0.867; less 0.5, that is 0.367, or 0x5e.
  expect(cloud?.lineColor.getValue()).toBe('0x5e5e5eff');
  const lines = map.relationships.map((line) => {
    const cells = [line.lineColor, line.ref1PointShape, line.ref2PointShape];
    return [line.ref1, line.ref2, ...cells.map((cell) => cell.getValue())];
  });
  // The arrow to `gone` is dropped because no node has that ID. The other one has no ENDARROW,
  // hence the 0 at its end.
  expect(lines).toEqual([[one, topic('last two'), '0x00ff00', 3, 0]]);
});

// The columns are the link in the file, the link in the topic and the link written back, which is
// the first again unless given. `C:` is a path, since a scheme needs at least two letters.
test.each([
  ['docs/plan.pdf', 'file:docs/plan.pdf'],
  ['C:\\docs\\plan.pdf', 'file:C:\\docs\\plan.pdf'],
  ['www.a.example', 'http://www.a.example', 'http://www.a.example'],
  ['mailto:ada@a.example', 'mailto:ada@a.example'],
  ['#b', `topic:B#t;`],
])('the link %s comes and goes', (written, kept, back = written) => {
  const { map, topic } = open(
    mapOfNodes(`<node TEXT="root" LINK="${written}"><node TEXT="b" ID="b"/></node>`),
  );
  // The topic's ID differs from the one in the file, so both comparisons put a fixed letter in its
  // place.
  const id = topic('b').id;
  expect(topic('root').link.getValue().replace(id.toUpperCase(), 'B')).toBe(kept);
  expect(freeMind.write(map).replaceAll(id, 'b')).toContain(` LINK="${back}" `);
});

test('what a topic has no place for stands in its note', () => {
  const { topic } = open(
    mapOfNodes(`
      <node TEXT="root">
        <richcontent TYPE="DETAILS" HIDDEN="true"><html><body><p>the <b>details</b></p></body></html></richcontent>
        <richcontent TYPE="NOTE"><html><body><p>the note</p></body></html></richcontent>
        <attribute_layout NAME_WIDTH="50"/><attribute NAME="Cost" VALUE="&lt; 5"/><attribute NAME="Who" VALUE="Ann"/>
        <node TEXT="one"><attribute NAME="Cost" VALUE="7"/></node>
      </node>`),
  );
  // The note comes first although the details precede it in the file. A single part, as in `one`,
  // gets no `div` around it.
  expect(['root', 'one'].map((text) => topic(text).note.html.getValue())).toEqual([
    '<html><body><div><p>the note</p></div><div><p>the <b>details</b></p></div><div>Cost: &lt; 5<br>Who: Ann</div></body></html>',
    '<html><body>Cost: 7</body></html>',
  ]);
});

test('texts of several lines, and notes, are formatted text inside the file', () => {
  const { map } = open(
    mapOfNodes(`
      <node TEXT="root">
        <node><richcontent TYPE="NODE"><html>
            <head><title>no</title></head>
            <body><p>A <b>rich</b>
              text</p><p>second<br/>third</p><ul><li>item</li></ul><pre>x =  1
              y = 2</pre></body>
          </html></richcontent>
          <richcontent TYPE="NOTE"><html><body><p>a<b/>b &lt;c&gt;<br/></p><o_p>d</o_p></body></html></richcontent>
        </node>
        <node><richcontent TYPE="NODE"><html><body><img src="pics/cat.png"/></body></html></richcontent></node>
      </node>`),
  );
  // Runs of spaces shrink to one even inside `pre`, but its line break is kept. A picture without
  // text leaves its file name.
  expect(map.topics.map(({ text }) => text.getValue())).toEqual([
    'root',
    'A rich text\nsecond\nthird\nitem\nx = 1\ny = 2',
    'cat.png',
  ]);
  // An empty `b` needs its end tag: HTML would take `<b/>` for a start tag and make the rest bold.
  // The unknown element goes, but its text stays.
  expect(map.topics[1]?.note.html.getValue()).toBe(
    '<html><body><p>a<b></b>b &lt;c&gt;<br/></p>d</body></html>',
  );
});

test('what other programs write a little wrong is read', () => {
  // Holds a byte order mark, a bare `&`, an emoji as two surrogate references, an entity that XML
  // doesn't define, and a control character that it forbids.
  const { map } = open('\uFEFF\n<map><node TEXT="R&D &#xd83d;&#xde00;&nbsp;&#xb;&#252; &amp; &lt;"/></map>');
  expect(map.topics[0]?.text.getValue()).toBe('R&D 😀\u00A0ü & <');
  const { topic } = open(
    '<map><node text="root"><node Text="low" folded="true" background_color="#112233"/></node></map>',
  );
  expect([topic('root').children.length, topic('low').fillColor.getValue()]).toEqual([1, '0x112233']);
});

test.each([
  ['an empty file', ''],
  ['a file that was cut off', '<map><node TEXT="root"><node TEXT="a"/>'],
  ['another format', '<opml version="1.0"><body/></opml>'],
  ['a map without any node', '<map version="1.0.1"/>'],
])('%s is refused', (_, file) => {
  // The error has to come from `read` itself, before there is a function that could fill a map.
  expect(() => freeMind.read(file)).toThrow();
});

test('a whole map is written as plain ASCII', () => {
  const { map } = openTestMap('C\n  A\n  B');
  const [C, A] = map.topics;
  // The lone surrogate and the control character must vanish, as XML can't hold them. Line break
  // and tab become references, because a parser would turn them into spaces inside an attribute.
  C?.text.setValue('é 😀\ud83d\u0001 "<&\n\t');
  A?.link.setValue('http://a.example/?a=1&b=2\tdescription;mailto:x@example.org');
  A?.collapsed.setValue(true);
  // This fill is half transparent, so the file gets its mixture with the white background.
  map.bgColor.setValue('0xffffff');
  // The alpha 0x80 is about 0.502, so red is 255 × 0.498 = 127 (7f) and green is 128 × 0.502 + 127
  // = 191 (bf).
  A?.fillColor.setValue('0x00800080');
  const lines = freeMind.write(map).split('\r\n');
  expect(lines[0]).toBe('<map version="1.0.1" >');
  expect(lines.at(-2)).toBe('</map>');
  expect(lines[1]).toMatch(
    / TEXT="&#xe9; &#x1f600; &quot;&lt;&amp;&#10;&#9;" {2}COLOR="#[0-9a-f]{6}" {2}STYLE="bubble" >$/,
  );
  const node = lines.find((line) => line.includes('TEXT="A"'));
  expect(node).toMatch(
    /FOLDED="true" {2}POSITION="right" .* BACKGROUND_COLOR="#7fbf7f" .* LINK="http:\/\/a.example\/\?a=1&amp;b=2" >$/,
  );
});

test('texts of a dark map can be read on a light one, in the colours that somebody has chosen', () => {
  const { map, topic } = openTestMap('C\n  styled\n  pale\n  filled\n  vivid');
  map.bgColor.setValue('0x080c10');
  // With `true` the colour counts as automatic, which is all that sets this topic apart from
  // `pale`.
  topic('styled').fontColor.setValue('0xe6fff4', true);
  for (const name of ['pale', 'filled']) topic(name).fontColor.setValue('0xe6fff4');
  topic('vivid').fontColor.setValue('0xff8000');
  for (const name of ['styled', 'pale', 'vivid']) topic(name).fillColor.setValue('');
  topic('filled').fillColor.setValue('0x102030');
  // At least three letters are asked for, which skips the central topic `C`. A missing attribute
  // leaves its group undefined.
  const colors = freeMind
    .write(map)
    .matchAll(/TEXT="(\w{3,})" {2}(?:COLOR="([^"]*)" {2})?(?:BACKGROUND_COLOR="([^"]*)")?/g);
  // `pale` takes the map's background along because it would vanish on white. `vivid` has enough
  // contrast there, and `filled` keeps its own fill.
  expect(Array.from(colors, ([, ...each]) => each)).toEqual([
    ['styled', undefined, undefined],
    ['pale', '#e6fff4', '#080c10'],
    ['filled', '#e6fff4', '#102030'],
    ['vivid', '#ff8000', undefined],
  ]);
});

test('lines bend alike on both sides of a map, and wherever it stands', () => {
  const { map, topic } = openTestMap('C\n  A\n  B');
  createRelationship(map, topic('A'), topic('B'));
  // Topics that a call doesn't name stay where the call before has put them.
  const bendAt = (places: Readonly<Record<string, Point>>) => {
    for (const [name, place] of Object.entries(places)) topic(name).box.setCenter(place);
    // The pattern fits the ends of both STARTINCLINATION and ENDINCLINATION, so the result holds
    // the start first and then the end.
    return freeMind.write(map).match(/INCLINATION="[^"]+"/g);
  };
  const right = bendAt({ C: new Point(), A: new Point(300, -100), B: new Point(300, 100) });
  expect(right?.[0]).toMatch(/"[1-9]/);
  // The first call shifts all by 9000. The second turns the layout by 180 degrees around `C`; as x
  // is counted outwards on either side, only y changes its sign, which equals swapping start and
  // end.
  expect(bendAt({ C: new Point(9000, 0), A: new Point(9300, -100), B: new Point(9300, 100) })).toEqual(right);
  // Upwards, the line bends to the left.
  expect(bendAt({ A: new Point(8700, 100), B: new Point(8700, -100) })).toEqual(right?.toReversed());
});
