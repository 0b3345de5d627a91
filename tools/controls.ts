import { readFileSync } from 'node:fs';
import { CONTROLS } from '../src/page/toolbar/controls.ts';

/**
 * Compares the table of the page's controls with its markup: each row needs an element, and each button without a name
 * of its own a row.
 */
export function checkControls(): string[] {
  const markup = readFileSync('src/page/editor.html', 'utf8');
  const ids = new Set([...markup.matchAll(/\bid="([^"]+)"/g)].map(([, id]) => id));
  const rows = Object.keys(CONTROLS);
  const nameless = [...markup.matchAll(/<button\b([^>]*)><\/button>/g)]
    .map(([, attributes = '']) => attributes)
    .filter((attributes) => !attributes.includes('aria-label='))
    .map((attributes) => /\bid="([^"]+)"/.exec(attributes)?.[1] ?? attributes);
  return [
    ...rows.filter((id) => !ids.has(id)).map((id) => `The control "${id}" has no element in editor.html`),
    ...nameless
      .filter((id) => !rows.includes(id))
      .map((id) => `The button "${id}" has no row in controls.ts`),
  ];
}
