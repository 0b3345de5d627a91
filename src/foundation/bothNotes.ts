/** Two people have written the note of a topic at the same time: it holds what both wrote. */

const TAG = /<(\/?)([a-z]\w*)(?:"[^"]*"|'[^']*'|[^'">])*>/gi;
/** They have no end. */
const SINGLE: ReadonlySet<string> = new Set(['br', 'col', 'hr', 'img', 'wbr']);

/** Paragraphs, lists, tables and whatever else stands for itself. */
function blocksOf(note: string): string[] {
  const html = note.replace(/^<html><body>|<\/body><\/html>$/g, '');
  const blocks: string[] = [];
  let [start, depth] = [0, 0];
  for (const { 0: tag, 1: slash, 2: name = '', index } of html.matchAll(TAG)) {
    if (!SINGLE.has(name.toLowerCase())) depth += slash ? -1 : 1;
    if (depth > 0) continue;
    const end = index + tag.length;
    blocks.push(html.slice(start, end));
    start = end;
  }
  return [...blocks, html.slice(start)].filter((block) => block !== '');
}

/** What can be read and seen, without its looks. */
const contentOf = (html: string) =>
  ` ${html.replace(TAG, (tag, _, name) => (name.toLowerCase() === 'img' ? tag : ' '))} `.replace(/\s+/g, ' ');

/**
 * The first one stays as it is; what only the other one tells follows. What the first one's writer knew before was taken out
 * on purpose.
 */
export function bothNotes(note: string, other: string, ...before: readonly string[]): string {
  const blocks = blocksOf(note);
  const known = [...new Set([note, ...before.flatMap(blocksOf)].map(contentOf))];
  const isNew = (block: string) => !known.some((content) => content.includes(contentOf(block)));
  const more = blocksOf(other).filter(isNew);
  return more.length > 0 ? `<html><body>${[...blocks, ...more].join('')}</body></html>` : note;
}
