import { expect, test } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { attributeText } from '../../model/records/xml.ts';
import { writeOutline } from '../outlines/outline.ts';
import { useXmlParser } from '../testing/xmlParser.ts';
import { opml } from './opml.ts';

useXmlParser();

function open(file: string) {
  const { map } = openTestMap();
  opml.read(file)(map);
  return map;
}

const documentOf = (outlines: string, version = '1.0', head = '') =>
  `<?xml version="1.0" encoding="ISO-8859-1"?>\n<opml version="${version}"><head>${head}</head><body>${outlines}</body></opml>`;

test.each([
  [
    'the first outline becomes the central topic, the others float',
    documentOf(
      '<outline text="C"><outline title="A" created="x"><x/></outline></outline><outline text="F"/>',
    ),
    'C\r\n\tA\r\nF\r\n',
  ],
  [
    'several first outlines hang under the title of the document',
    documentOf('<outline text="A"/><outline text="B"/>', '1.0', '<title>C</title>'),
    'C\r\n\tA\r\n\tB\r\n',
  ],
  [
    'a single one stands in the middle itself',
    documentOf('<outline text="A"/>', '1.0', '<title>C</title>'),
    'A\r\n',
  ],
  [
    'unless its program writes main topics only',
    documentOf('<outline text="A"/>', '1.0', '<title>C</title><ownerName>Mindjet</ownerName>'),
    'C\r\n\tA\r\n',
  ],
  [
    'a map of this editor has its own middle',
    documentOf('<outline text="A" position="0,0"/><outline text="B"/>', '1.0', '<title>C</title>'),
    'A\r\nB\r\n',
  ],
  [
    'version 1 keeps each letter',
    documentOf('<outline text="&lt;b&gt;x&lt;/b&gt; &amp;amp;"/>'),
    '<b>x</b> &amp;\r\n',
  ],
  [
    'version 2 has formatted texts',
    documentOf(
      '<outline text="&lt;time startYear=&quot;2024&quot;&gt;Fri, Jan 5&lt;/time&gt; a &lt;a href=&quot;x&quot;&gt;b&lt;/a&gt; R&amp;amp;D&amp;#8217;s &amp;#x27;&amp;apos; &amp;#99999999; List&lt;T&gt; 1 &lt; 2"/>',
      '2.0',
    ),
    `Fri, Jan 5 a b R&D’s '' &#99999999; List<T> 1 < 2\r\n`,
  ],
])('%s', (_, file, outline) => {
  expect(writeOutline(open(file))).toBe(outline);
});

test.each([
  ['a < b\nc', 'a &lt; b<br>c'],
  ['a<b and c>d <address> <p@a.example>', 'a&lt;b and c&gt;d &lt;address&gt; &lt;p@a.example&gt;'],
  ['a <b>b</b>\nc <d@a.example>', 'a <b>b</b><br>c &lt;d@a.example>'],
  ['a\nb\n<hr>\nc', 'a<br>b<br><hr>c'],
  ['<p>a\nb</p>', '<p>a\nb</p>'],
  ['<blockquote>a</blockquote>', '<blockquote>a</blockquote>'],
  ['<table border><tr><td nowrap>a', '<table border><tr><td nowrap>a'],
  ['<!--a--><a download href="b">c</a>', '<!--a--><a download href="b">c</a>'],
  ['<html><body><b>a</b>\nb</body></html>', '<b>a</b>\nb'],
])('the note %j is plain text or HTML', (note, html) => {
  const outline = `<outline text="C"${attributeText('_note', note)}/>`;
  const [topic] = open(documentOf(outline)).topics;
  expect(topic?.note.html.getValue()).toBe(`<html><body>${html}</body></html>`);
});

test('of a feed both its site and its own address are kept', () => {
  const feed = '<outline text="C" type="rss" xmlUrl="https://a.example/feed" htmlUrl="https://a.example/"/>';
  expect(open(documentOf(feed)).topics[0]?.link.getValue()).toBe('https://a.example/;https://a.example/feed');
});

test('links within a text are kept as those of the topic', () => {
  const text =
    '&lt;a href=&quot;#top&quot;&gt;a&lt;/a&gt; &lt;a class=&quot;x&quot; href=&quot;https://b.example/?c&amp;amp;d&quot;&gt;b&lt;/a&gt;';
  const [topic] = open(documentOf(`<outline url="a.example" text="${text}"/>`, '2.0')).topics;
  expect([topic?.text.getValue(), topic?.link.getValue()]).toEqual([
    'a b',
    'http://a.example;https://b.example/?c&d',
  ]);
});

test('links get a scheme, and one name of the note counts before the other', () => {
  const [topic] = open(documentOf('<outline text="C" url="example.org" _note="no" note="yes"/>')).topics;
  expect(topic?.link.getValue()).toBe('http://example.org');
  expect(topic?.note.html.getValue()).toBe('<html><body>yes</body></html>');
});

test('what has no other place stands below the note', () => {
  const outline =
    '<outline text="C" _note="Call" category="Home" dueDate="5 May" created="x" description=""/>';
  const [topic] = open(documentOf(outline)).topics;
  const html = '<div>Call</div><div>category: Home<br>dueDate: 5 May</div>';
  expect(topic?.note.html.getValue()).toBe(`<html><body>${html}</body></html>`);
});

test('floating topics keep their places as soon as one place is told', () => {
  const topicsIn = (outlines: string) => open(documentOf(outlines)).topics.map(({ box }) => box);
  const [placed] = topicsIn('<outline text="C" position="120.9,-45"/><outline text="F" position=" 900,x"/>');
  expect(String(placed?.position)).toBe('120,-45');
  const [central, floating] = topicsIn('<outline text="C" position=""/><outline text="F" position="900"/>');
  expect([String(central?.center), String(floating?.position)]).toEqual(['0,0', '900,0']);
});

test.each([
  ['nothing', ''],
  ['a file that was cut off', documentOf('<outline text="C">').slice(0, -20)],
  ['a document without a body', '<opml version="2.0"><head/></opml>'],
  [
    'entities that grow',
    `<!DOCTYPE opml [<!ENTITY a "aa">]>${documentOf('<outline text="&a;"/>').split('\n')[1]}`,
  ],
])('%s is refused', (_, file) => {
  expect(() => opml.read(file)).toThrow();
});

test('a map is written with its trees, notes, links and places', () => {
  const { map, topic } = openTestMap('C\n  A\n    A1\n  (K)\nF');
  map.name.setValue('Plan & "more"');
  topic('A').note.html.setValue('<html><body>x</body></html>');
  topic('A').link.setValue('http://a.example\tdescription;http://b.example');
  topic('A').text.setValue('a\tb\nc');
  topic('F').link.setValue('mailto:ada@example.org');
  for (const [i, each] of map.topics.entries()) each.box.setPosition(new Point(i + 0.5, -i - 0.5));
  expect(opml.write(map)).toBe(
    [
      '<?xml version="1.0" encoding="UTF-8"?>',
      '<opml version="1.0" >',
      '<head>',
      '<title>Plan &amp; &quot;more&quot;</title>',
      '</head>',
      '<body>',
      '<outline text="C"  position="0,0" >',
      '<outline text="a&#9;b&#10;c"  note="&lt;html&gt;&lt;body&gt;x&lt;/body&gt;&lt;/html&gt;"  type="link"  url="http://a.example"  position="1,-1" >',
      '<outline text="A1"  position="2,-2" >',
      '</outline>',
      '</outline>',
      '</outline>',
      '<outline text="F"  type="link"  url="mailto:ada@example.org"  position="4,-4" >',
      '</outline>',
      '</body>',
      '</opml>',
      '',
    ].join('\r\n'),
  );
});
