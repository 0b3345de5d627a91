import { readFileSync } from 'node:fs';
import { FIGURES } from '../src/page/pictures/figures.ts';
import { TOOL_OUTLINES } from '../src/page/pictures/toolOutlines.ts';
import { CONTROLS, type Control } from '../src/page/toolbar/controls.ts';

const ICONS = { ...FIGURES, ...TOOL_OUTLINES };

/** Rows that open a list of choices show the current one, and a panel's main button has only its name. */
const NEEDS_NO_ICON = /class="(row opens|button main)"/;

/**
 * Compares the table of the page's controls with its markup and icons: each row needs an element, unless it is one of
 * the formats of files, and nearly each an icon. Buttons without a row, which panels look after, need a name and an icon.
 */
export function checkControls(): string[] {
  const markup = readFileSync('src/page/editor.html', 'utf8');
  const elements = new Map([...markup.matchAll(/<[^>]*\bid="([^"]+)"[^>]*>/g)].map(([tag, id]) => [id, tag]));
  const faults: string[] = [];
  for (const [id, { icon = id, imports, exports }] of Object.entries<Control>(CONTROLS)) {
    const element = elements.get(id);
    if (!element && !imports && !exports) faults.push(`The control "${id}" has no element in editor.html`);
    if (!(icon in ICONS || NEEDS_NO_ICON.test(element ?? '')))
      faults.push(`The control "${id}" has no icon in toolOutlines.ts, nor names another one's`);
  }
  for (const [button, attributes = '', content] of markup.matchAll(/<button\b([^>]*)>(<\/button>)?/g)) {
    const read = (name: string) => new RegExp(`\\b${name}="([^"]+)"`).exec(attributes)?.[1];
    const id = read('id') ?? button;
    if (id in CONTROLS) continue;
    if (content && !read('aria-label')) faults.push(`The button "${id}" has no row in controls.ts`);
    const icon = read('data-icon') ?? (read('class') === 'tool' ? read('id') : undefined);
    if (icon && !(icon in ICONS)) faults.push(`The button "${id}" has no icon in toolOutlines.ts`);
  }
  return faults;
}
