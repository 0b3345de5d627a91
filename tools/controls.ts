import { readFileSync } from 'node:fs';
import { FIGURES } from '../src/page/pictures/figures.ts';
import { TOOL_OUTLINES } from '../src/page/pictures/toolOutlines.ts';
import { CONTROLS, type Control } from '../src/page/toolbar/controls.ts';

/** Rows that open a list of choices show the current one, and a panel's main button has only its name. */
const NEEDS_NO_ICON = /class="(row opens|button main)"/;

/**
 * Compares the table of the page's controls with its markup and icons: each row needs an element and nearly each an
 * icon, and each button without a name of its own a row.
 */
export function checkControls(): string[] {
  const markup = readFileSync('src/page/editor.html', 'utf8');
  const elements = new Map([...markup.matchAll(/<[^>]*\bid="([^"]+)"[^>]*>/g)].map(([tag, id]) => [id, tag]));
  const rows = Object.keys(CONTROLS);
  const icons = { ...FIGURES, ...TOOL_OUTLINES };
  const withoutIcon = Object.entries<Control>(CONTROLS)
    .filter(([id, { icon = id }]) => !(icon in icons || NEEDS_NO_ICON.test(elements.get(id) ?? '')))
    .map(([id]) => id);
  const nameless = [...markup.matchAll(/<button\b([^>]*)><\/button>/g)]
    .map(([, attributes = '']) => attributes)
    .filter((attributes) => !attributes.includes('aria-label='))
    .map((attributes) => /\bid="([^"]+)"/.exec(attributes)?.[1] ?? attributes);
  return [
    ...rows
      .filter((id) => !elements.has(id))
      .map((id) => `The control "${id}" has no element in editor.html`),
    ...withoutIcon.map((id) => `The control "${id}" has no icon in toolOutlines.ts, nor names another one's`),
    ...nameless
      .filter((id) => !rows.includes(id))
      .map((id) => `The button "${id}" has no row in controls.ts`),
  ];
}
