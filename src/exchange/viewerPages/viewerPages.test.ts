import { expect, test } from 'vitest';
import { base64 } from '../../foundation/codecs.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { writeXmlF64 } from './carriedMap.ts';
import { metadataOf } from './metadata.ts';
import { fill, payloadPlace } from './placeholders.ts';

test('a template is filled once, whatever the texts hold', () => {
  const texts = { title: `$& $1 !~title~! ${payloadPlace('map')}`, map: "!~title~! $'", type: '' };
  const template = `<a !~title~!>!~type~!${payloadPlace('map')}!~title~!!~later~!`;
  expect(fill(template, texts)).toBe(`<a ${texts.title}>${texts.map}${texts.title}!~later~!`);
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
