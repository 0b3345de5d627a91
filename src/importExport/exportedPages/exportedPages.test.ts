import { expect, test } from 'vitest';
import { PageMode } from '../../foundation/pageMode.ts';
import { base64 } from '../../foundation/texts/codecs.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { writeXmlF64 } from './embeddedMap.ts';
import { fillTemplate, payloadPlaceholder } from './fillTemplate.ts';
import { HTMLExporter } from './htmlExporter.ts';
import { metadataOf } from './metadata.ts';

test('a template is filled once, whatever the texts hold', () => {
  const texts = { title: `$& $1 !~title~! ${payloadPlaceholder('map')}`, map: "!~title~! $'", type: '' };
  const template = `<a !~title~!>!~type~!${payloadPlaceholder('map')}!~title~!!~later~!`;
  expect(fillTemplate(template, texts)).toBe(`<a ${texts.title}>${texts.map}${texts.title}!~later~!`);
});

test('a page tells of its map in words that cannot act', () => {
  const now = new Date('2026-01-31T08:05:09.123Z');
  const { map } = openTestMap('Ada, "Bob" & Co\n  <b>\n    deeper\n  it\'s\nFloating');
  expect(metadataOf(map, now)).toEqual({
    title: 'Ada, &quot;Bob&quot; &amp; Co',
    type: 'CreativeWork',
    headline: 'Ada, &quot;Bob&quot; &amp; Co',
    alternativeHeadline: 'Ada, &quot;Bob&quot; &amp; Co',
    datePublished: '2026-01-31T08:05:09.123Z',
    description: 'Ada, &quot;Bob&quot; &amp; Co',
    articleBody: 'Ada  &quot;Bob&quot; &amp; Co,Floating,&lt;b&gt;,it&#39;s,',
  });
  expect(metadataOf(openTestMap('').map).title).toBe('Tessaly');
});

test('a page carries its map, and nothing of what the service noted about its owner', () => {
  const { map } = openTestMap(mapOf('Plan', { _metadata_: '{"Owner":{"Name":"Ada"}}' }));
  const { payload } = writeXmlF64(map, () => '');
  const carried = base64.decode(payload);
  expect(carried).toContain('text="Plan"');
  expect(carried).not.toContain('Ada');
});

test('a host brings the pictures of notes that its page may not fetch', async () => {
  const { map, topic } = openTestMap('C');
  topic('C').note.html.setValue('<img src="near.png"><img src="lost.png">');
  const download = (address: string, onEnd: (data?: string) => void) =>
    onEnd(address === 'near.png' ? 'data:;base64,iVBORw' : undefined);
  const exporter = new HTMLExporter(map, PageMode.free, () => '', download);
  const { page } = await exporter.createHtml(base64.encode(payloadPlaceholder('tessalyglobalXml64')));
  const sources = base64.decode(page)?.match(/src=&quot;.+?&quot;/g);
  expect(sources).toEqual(['src=&quot;data:image/png;base64,iVBORw&quot;', 'src=&quot;lost.png&quot;']);
});

test('a host that brings the template fills in itself where the page is shared', async () => {
  const exporter = new HTMLExporter(openTestMap('C').map, PageMode.free, () => '');
  const { page } = await exporter.createHtml(base64.encode('!~title~! !~htmlUrl~! !~pngProxyUrl~!'));
  expect(page).toBe('C !~htmlUrl~! !~pngProxyUrl~!');
});
