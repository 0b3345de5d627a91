/** Outlines of version 2 may hold some HTML in their texts. */
import { isForOtherProgram } from '../../model/records/links.ts';

/** Dates are elements, too, around what people read. */
const TAGS = /<\/?(?:b|i|u|s|code|a|span|mark|time)(?:\s[^<>]*)?>/gi;
const BREAK = /<br\s*\/?>/gi;
const ENTITIES: ReadonlyMap<string, string> = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
  ['nbsp', ' '],
]);

const ADDRESS = /<a\s[^<>]*?\bhref\s*=\s*(?:"([^"]*)"|'([^']*)')/gi;

/** Where the links in a text lead. One within its document leads nowhere here. */
export function addressesIn(text: string): string[] {
  const addresses = Array.from(text.matchAll(ADDRESS), ([, one = '', other = '']) =>
    plainTextOfInline(one || other),
  );
  return addresses.filter(
    (address) => /^(https?|ftp|feed|mailto):/i.test(address) || isForOtherProgram(address),
  );
}

/** Whatever else looks like a tag is text. */
export function plainTextOfInline(text: string): string {
  return text
    .replace(BREAK, '\n')
    .replace(TAGS, '')
    .replace(/&(?:#(x?[\da-f]+)|(\w+));/gi, (entity, code?: string, name = '') => {
      const letter = Number(code?.replace(/^x/i, '0x'));
      return letter <= 0x10ffff ? String.fromCodePoint(letter) : (ENTITIES.get(name) ?? entity);
    });
}
