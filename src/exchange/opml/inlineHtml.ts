/** Outlines of version 2 may hold some HTML in their texts. */

const TAGS = /<\/?(?:b|i|u|s|code|a|span|mark)(?:\s[^<>]*)?>/gi;
const BREAK = /<br\s*\/?>/gi;
const ENTITIES: ReadonlyMap<string, string> = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['nbsp', ' '],
]);

/** Whatever else looks like a tag is text. */
export function plainTextOfInline(text: string): string {
  return text
    .replace(BREAK, '\n')
    .replace(TAGS, '')
    .replace(/&(?:#(\d+)|(\w+));/g, (entity, code?: string, name = '') => {
      const isLetter = Number(code) <= 0x10ffff;
      return isLetter ? String.fromCodePoint(Number(code)) : (ENTITIES.get(name) ?? entity);
    });
}
