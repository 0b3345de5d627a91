/** Reads texts of OPML version 2, which may contain some HTML. */
import { isForOtherProgram } from '../../model/records/links.ts';

/** Tags that are removed around their text. `time` is the element of a date. */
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

/** The addresses of the links in a text, without links within the document, which lead nowhere on a map. */
export function addressesIn(text: string): string[] {
  const addresses = Array.from(text.matchAll(ADDRESS), ([, one = '', other = '']) =>
    plainTextOfInline(one || other),
  );
  return addresses.filter(
    (address) => /^(https?|ftp|feed|mailto):/i.test(address) || isForOtherProgram(address),
  );
}

/** Removes the known tags. Anything else that looks like a tag stays as text. */
export function plainTextOfInline(text: string): string {
  return text
    .replace(BREAK, '\n')
    .replace(TAGS, '')
    .replace(/&(?:#(x?[\da-f]+)|(\w+));/gi, (entity, code?: string, name = '') => {
      const letter = Number(code?.replace(/^x/i, '0x'));
      return letter <= 0x10ffff ? String.fromCodePoint(letter) : (ENTITIES.get(name) ?? entity);
    });
}
