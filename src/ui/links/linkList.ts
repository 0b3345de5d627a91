import { backend } from '../backend.ts';
import { byId, make } from '../dom.ts';
import type { Prepare } from '../panels/panels.ts';
import { openableAddress, readRows } from './linkRows.ts';

/** Fills the links panel for readers: with those links of the selected topic that a browser can open, and no fields. */
export const listLinks: Prepare = () => {
  const links = readRows(backend.getValueForLinks() ?? '').flatMap((row) => {
    const href = openableAddress(row);
    const link = make('a', 'row', row.description || row.text);
    return href
      ? Object.assign(link, { href, target: '_blank', rel: 'noopener noreferrer', tabIndex: 0 })
      : [];
  });
  byId('links_container').replaceChildren(...links);
  const title = byId('link_panel').querySelector('h2');
  if (title) title.textContent = 'Links';
  return links.length > 0;
};
