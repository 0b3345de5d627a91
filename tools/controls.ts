import { readFileSync } from 'node:fs';
import { FIGURES } from '../src/page/pictures/figures.ts';
import { TOOL_OUTLINES } from '../src/page/pictures/toolOutlines.ts';
import { CONTROLS, type Control } from '../src/page/toolbar/controls.ts';

/** Rows that open a list of choices show the current one, and a panel's main button has only its name. */
const NEEDS_NO_ICON = /class="(row opens|button main)"/;

/**
 * Compares the table of the page's controls with its markup and icons: each row needs an element, unless it is one of
 * the formats of files, and nearly each an icon; each button without a name of its own needs a row.
 */
export function checkControls(): string[] {
  const markup = readFileSync('src/page/editor.html', 'utf8');
  const elements = new Map([...markup.matchAll(/<[^>]*\bid="([^"]+)"[^>]*>/g)].map(([tag, id]) => [id, tag]));
  const controls = Object.entries<Control>(CONTROLS);
  const icons = { ...FIGURES, ...TOOL_OUTLINES };
  const withoutElement = controls
    .filter(([id, { imports, exports }]) => !(imports || exports || elements.has(id)))
    .map(([id]) => id);
  const withoutIcon = controls
    .filter(([id, { icon = id }]) => !(icon in icons || NEEDS_NO_ICON.test(elements.get(id) ?? '')))
    .map(([id]) => id);
  const nameless = [...markup.matchAll(/<button\b([^>]*)><\/button>/g)]
    .map(([, attributes = '']) => attributes)
    .filter((attributes) => !attributes.includes('aria-label='))
    .map((attributes) => /\bid="([^"]+)"/.exec(attributes)?.[1] ?? attributes);
  return [
    ...withoutElement.map((id) => `The control "${id}" has no element in editor.html`),
    ...withoutIcon.map((id) => `The control "${id}" has no icon in toolOutlines.ts, nor names another one's`),
    ...nameless.filter((id) => !(id in CONTROLS)).map((id) => `The button "${id}" has no row in controls.ts`),
  ];
}
