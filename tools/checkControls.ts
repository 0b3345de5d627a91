import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { EXPORTED } from '../src/importExport/formatTable.ts';
import { CHOICE_PICTURES } from '../src/ui/pictures/choicePictures.ts';
import { PANEL_OUTLINES } from '../src/ui/pictures/panelOutlines.ts';
import { TOOL_OUTLINES } from '../src/ui/pictures/toolOutlines.ts';
import { CONTROLS, type Control } from '../src/ui/toolbar/controls.ts';

const ICONS = { ...CHOICE_PICTURES, ...PANEL_OUTLINES, ...TOOL_OUTLINES };

/** Rows that open a list of choices show the current one, and a panel's main button has only its name. */
const NEEDS_NO_ICON = /class="(row opens|button main)"/;

/** Elements for a picture search and a help menu, which only the pages of hosts may have. */
const OF_HOSTS = /^(research|imageProviders|span_researchWord|btn_researchImage|help_menu)/;

type Elements = ReadonlyMap<string, string>;

/** Each row of the table needs an element, and nearly each an icon. */
function* checkRows(elements: Elements): Iterable<string> {
  for (const [id, { icon = id }] of Object.entries<Control>(CONTROLS)) {
    const element = elements.get(id);
    if (!element) yield `The control "${id}" has no element in editor.html`;
    if (!(icon in ICONS || NEEDS_NO_ICON.test(element ?? '')))
      yield `The control "${id}" has no icon in toolOutlines.ts or panelOutlines.ts, nor names another one's`;
  }
}

/** Buttons without a row in the table need a name in the markup, and code that handles them. */
function* checkOtherButtons(markup: string, code: string): Iterable<string> {
  for (const [button, attributes = '', isEmpty] of markup.matchAll(/<button\b([^>]*)>(<\/button>)?/g)) {
    const read = (name: string) => new RegExp(`\\b${name}="([^"]+)"`).exec(attributes)?.[1];
    const id = read('id');
    if (id && id in CONTROLS) continue;
    const isTool = id && read('class') === 'tool';
    const icon = read('data-icon') ?? (isTool ? id : undefined);
    if (isEmpty && !read('aria-label')) yield `The button "${id ?? button}" has no row in controls.ts`;
    else if (isEmpty && isTool && !code.includes(`'${id}'`))
      yield `Nothing in the page's code answers the button "${id}"`;
    if (icon && !(icon in ICONS))
      yield `The button "${id ?? button}" has no icon in toolOutlines.ts or panelOutlines.ts`;
  }
}

/** Finds elements that the code names but the page lacks. The code ignores them, as hosts may leave some elements out. */
function* checkLookUps(elements: Elements, code: string): Iterable<string> {
  const absent = readFileSync('src/ui/toolbar/absent.ts', 'utf8').matchAll(/'([\w-]+)'/g);
  const exports = EXPORTED.map((format) => `export${format.id}`);
  for (const [, id = ''] of [...absent, ...code.matchAll(/\b(?:find|show|onClick)\('([\w-]+)'/g)]) {
    if (!(elements.has(id) || exports.includes(id) || OF_HOSTS.test(id)))
      yield `The page's code asks for "${id}", which editor.html lacks`;
  }
}

/** Compares the table of the page's controls with its markup, its icons and its code. */
export function checkControls(): string[] {
  const markup = readFileSync('src/ui/editor.html', 'utf8');
  const elements = new Map(
    [...markup.matchAll(/<[^>]*\bid="([^"]+)"[^>]*>/g)].map(([tag, id = '']) => [id, tag]),
  );
  const files = readdirSync('src/ui', { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.test)\.ts$/.test(file))
    .map((file) => join('src/ui', file));
  // This table names controls that the font panel handles.
  const code = [...files, 'src/model/properties/fontFormats.ts']
    .map((file) => readFileSync(file, 'utf8'))
    .join('\n');
  return [...checkRows(elements), ...checkOtherButtons(markup, code), ...checkLookUps(elements, code)];
}
