/** Outlines of version 2 may hold some HTML in their texts. */

const TAGS = /<\/?(?:b|i|u|s|code|a|span|mark)(?:\s[^<>]*)?>/gi;
const BREAK = /<br\s*\/?>/gi;
const ENTITIES: ReadonlyMap<string, string> = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['#39', "'"],
  ['nbsp', ' '],
]);

/** Whatever else looks like a tag is text. */
export function plainTextOfInline(text: string): string {
  return text
    .replace(BREAK, '\n')
    .replace(TAGS, '')
    .replace(/&(\w+|#39);/g, (entity, name: string) => ENTITIES.get(name) ?? entity);
}
