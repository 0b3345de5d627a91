/**
 * Splits the HTML of a note into lines: one for each paragraph, list item and table row, and one for each list or table around
 * them. Each line begins with its depth. Any lines can be removed, and `noteOf` still makes valid HTML of the others.
 */

const TAG = /<(\/?)([a-z]\w*)(?:"[^"]*"|'[^']*'|[^'">])*>/gi;
/** Elements without an end tag. */
const SINGLE: ReadonlySet<string> = new Set(['br', 'col', 'hr', 'img', 'wbr']);
const ITEM = 'li';
/** Elements whose content is split into lines of its own. */
const CONTAINERS: ReadonlySet<string> = new Set(['ol', 'ul', ITEM, 'table', 'thead', 'tbody', 'tfoot']);

export function linesOf(note: string): string[] {
  const html = note.replace(/^<html><body>|<\/body><\/html>$/g, '');
  const lines: string[] = [];
  const containers: string[] = [];
  // Where the line begins, how deep, and how many elements are open in it.
  let start = 0;
  let depth = 0;
  let open = 0;
  const endLine = (end: number, next = end) => {
    if (html.slice(start, end).trim()) lines.push(`${depth} ${html.slice(start, end)}`);
    start = next;
    depth = containers.length;
  };
  for (const { 0: tag, 1: slash, 2: written = '', index } of html.matchAll(TAG)) {
    const name = written.toLowerCase();
    const end = index + tag.length;
    if (open > 0 || !CONTAINERS.has(name)) {
      if (!SINGLE.has(name)) open = Math.max(0, open + (slash ? -1 : 1));
      if (open === 0 && containers.at(-1) !== ITEM) endLine(end);
    } else if (slash) {
      if (containers.includes(name)) containers.length = containers.lastIndexOf(name);
      endLine(index, end);
    } else {
      endLine(index);
      containers.push(name);
      if (name !== ITEM) endLine(end);
    }
  }
  endLine(html.length);
  return lines;
}

/** How deep a line lies. */
export const depthOf = (line: string): number => Number.parseInt(line, 10);

const FIRST_NAME = /^\d+ +<(\w+)/;
/** The element to put around an item or row whose own list or table was removed. */
const MISSING: Readonly<Record<string, string>> = { li: 'ul', tr: 'table' };

/** Makes the HTML of a note from its lines. Leaves out empty lists and tables. */
export function noteOf(lines: readonly string[]): string {
  const containers: { readonly depth: number; readonly name: string; readonly start: number; end: number }[] =
    [];
  let html = '';
  const openTags = (depth: number, name: string, text: string) => {
    const start = html.length;
    html += text;
    if (CONTAINERS.has(name)) containers.push({ depth, name, start, end: html.length });
  };
  const leave = (depth: number) => {
    for (let last = containers.at(-1); last && last.depth >= depth; last = containers.at(-1)) {
      const isEmpty = last.name !== ITEM && html.length === last.end;
      html = isEmpty ? html.slice(0, last.start) : `${html}</${last.name}>`;
      containers.pop();
    }
  };
  for (const line of lines) {
    const depth = depthOf(line);
    leave(depth);
    const name = FIRST_NAME.exec(line)?.[1]?.toLowerCase() ?? '';
    const missing = containers.at(-1)?.depth === depth - 1 ? undefined : MISSING[name];
    if (missing) openTags(depth - 1, missing, `<${missing}>`);
    openTags(depth, name, line.slice(line.indexOf(' ') + 1));
  }
  leave(0);
  return html && `<html><body>${html}</body></html>`;
}
