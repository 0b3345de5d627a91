import { describe, expect, it } from 'vitest';
import { LinkTarget, linkMerging } from './links.ts';

const ID = '12345678-ABCD-4321-9876-0123456789AB';
const TOPIC = `topic:${ID}#t;`;

const rewritten = (text: string) => LinkTarget.writeUrls(LinkTarget.parseUrls(text));

describe('a link list', () => {
  it.each([
    ['empty parts vanish', 'http://a;;http://b;', 'http://a;http://b;'],
    ['a repeated link stays twice', 'http://a;http://a', 'http://a;http://a;'],
    [
      'the upper-case escape separates, the lower-case one does not',
      'http://a%3Bb;c%3bd',
      'http://a;b;c%3bd;',
    ],
    ['map links take one form', `WEBMAP:x/${ID.toLowerCase()}/y\tMine`, `webmap:WebOrvella/${ID}/Map.ovmx;`],
    ['a map link without a map vanishes', 'webmap:nothing;http://a', 'http://a;'],
    ['topic links lose their description', `Topic:${ID.toLowerCase()}#t\tThere`, TOPIC],
    ['topic links may lack the ending', `topic:${ID}\tThere`, TOPIC],
    [
      'other links keep theirs',
      'MailTo:x@y\tX;file://f\tF;http://a\tA',
      'MailTo:x@y\tX;file://f\tF;http://a\tA;',
    ],
  ])('%s', (_, text, expected) => {
    expect(rewritten(text)).toBe(expected);
  });

  it('gives the address of the first link that other programs can follow', () => {
    expect(LinkTarget.oneWithoutDescription('http://a b\tAbout;http://c')).toBe('http://a b');
    expect(LinkTarget.oneWithoutDescription(`${TOPIC}mailto:a@b\tAda;http://a`)).toBe('mailto:a@b');
    expect(LinkTarget.oneWithoutDescription(TOPIC)).toBeUndefined();
    expect(LinkTarget.oneWithoutDescription('')).toBe('');
  });

  it('takes a new link at its beginning, once', () => {
    expect(LinkTarget.addOneLinkAtBeginning('', 'http://a')).toBe('http://a');
    expect(LinkTarget.addOneLinkAtBeginning(`http://b;topic:${ID}`, 'http://a')).toBe(
      `http://a;http://b;${TOPIC}`,
    );
    expect(LinkTarget.addOneLinkAtBeginning('http://b;http://a', 'http://a')).toBe('http://b;http://a');
    expect(LinkTarget.addOneLinkAtBeginning('file://a', 'file://a')).toBe('file://a;file://a;');
  });

  it('goes to programs that know web links only, and comes back from them', () => {
    const list = 'file://f;http://a\tA;http://b;';
    const { allWebLinks, oneWebLink, mergeAllWebLinks, mergeLink } = linkMerging;
    expect([undefined, '', 'mailto:a@b', list].map(allWebLinks)).toEqual([
      undefined,
      '',
      '',
      'http://a\tA;http://b;',
    ]);
    expect([undefined, '', 'mailto:a@b', list].map(oneWebLink)).toEqual([
      undefined,
      '',
      undefined,
      'http://a\tA',
    ]);
    expect(mergeAllWebLinks('', 'http://c')).toBe('http://c');
    expect(mergeAllWebLinks(list, 'http://c;mailto:a@b')).toBe('http://c;mailto:a@b;file://f;');
    expect(mergeLink(list, 'http://c')).toBe('http://c;http://b;file://f;');
    expect(mergeLink(list, 'http://b')).toBe('http://b;file://f;');
    expect(mergeLink('http://a;http://b', 'http://a')).toBe('http://a;http://b;');
    expect(mergeLink('file://f', 'http://c')).toBe('http://c;file://f;');
    expect(mergeLink(list, '')).toBe('file://f;');
  });

  it('keeps an address whole that holds the separator, and gives it to other programs as it was', () => {
    const address = 'http://a/?x=1;y=2%3B3';
    for (const list of ['', 'http://b', 'file://f']) {
      const links = LinkTarget.addOneLinkAtBeginning(list, address);
      expect(LinkTarget.oneWithoutDescription(links)).toBe('http://a/?x=1;y=2;3');
      expect(LinkTarget.addOneLinkAtBeginning(links, address)).toBe(links);
    }
  });
});
