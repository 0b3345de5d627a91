import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { FIGURES } from '../src/page/pictures/figures.ts';
import { TOOL_OUTLINES } from '../src/page/pictures/toolOutlines.ts';
import { CONTROLS, type Control } from '../src/page/toolbar/controls.ts';

const ICONS = { ...FIGURES, ...TOOL_OUTLINES };

/** Rows that open a list of choices show the current one, and a panel's main button has only its name. */
const NEEDS_NO_ICON = /class="(row opens|button main)"/;

/** Pages of hosts may have a search for pictures; the editor's own goes without. */
const OF_HOSTS = /^(research|imageProviders|span_researchWord|btn_researchImage)/;

/** The elements that the page's code asks for, and does nothing without. */
function lookedUp(): string[] {
  const files = readdirSync('src/page', { recursive: true, encoding: 'utf8' });
  return files
    .filter((file) => /(?<!\.test)\.ts$/.test(file))
    .flatMap((file) => {
      const names = file.endsWith('absent.ts') ? /'([\w-]+)'/g : /\b(?:find|show|onClick)\('([\w-]+)'/g;
      return [...readFileSync(join('src/page', file), 'utf8').matchAll(names)].map(([, id = '']) => id);
    });
}

/**
 * Compares the table of the page's controls with its markup and icons: each row needs an element, unless it is one of
 * the formats of files, and nearly each an icon. Buttons without a row, which panels look after, need a name and an icon,
 * and what the code looks up must be there.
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
  for (const id of lookedUp()) {
    if (!(elements.has(id) || id in CONTROLS || OF_HOSTS.test(id)))
      faults.push(`The page's code asks for "${id}", which editor.html lacks`);
  }
  return faults;
}
