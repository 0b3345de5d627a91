/** Links to the map, for those who are to write in it, and for those who are to see it. */
import { backend } from '../backend.ts';
import { show } from '../dom.ts';
import { showNews } from '../overlays/news.ts';
import { showShared } from '../overlays/shareDialog.ts';
import type { Page } from '../page.ts';
import { saveAndStay } from './saving.ts';

const ONLY_HERE =
  'This page is a copy of a shared map: nobody else sees what you change here. “Save a copy” keeps it. To write in the map itself, ask for its link for writing.';

/** Exported pages that were shared know their link. */
const ownLink = (): string =>
  (globalThis as { tessaly_global_social_htmlUrl?: string }).tessaly_global_social_htmlUrl ?? '';

/** Somebody has written on this copy. */
let isChanged = false;

/** The first change on a copy tells that it is one. */
export function noteChange(canUndo: boolean): void {
  if (ownLink() && canUndo && !isChanged) showNews(ONLY_HERE);
  isChanged = canUndo;
}

function showOwn(page: Page): void {
  // A file that was saved from the shared page may hold anything.
  const isAsShared = !isChanged && location.pathname === new URL(ownLink()).pathname;
  showShared({
    link_to_copy: ownLink(),
    ...(!isAsShared && { changed_copy: () => saveAndStay(page) }),
  });
}

export function share(page: Page): void {
  if (ownLink()) showOwn(page);
  else backend.socialization();
}

/** The map has been shared, and this is the address of the copy. */
export function showLinks(copy: string): void {
  const map = new URL(`/UserSpace/Open/${backend.getActiveMapKey()}`, location.href);
  showShared({ link_to_map: map.href, link_to_copy: copy });
}

/** A shared page offers its link, and shows it at once to whoever has just made it. */
export function showOwnLink(page: Page): void {
  if (!ownLink()) return;
  show('social_share', true);
  if (new URLSearchParams(location.search).get('openSocialDialog') !== '1') return;
  // The map opens first, and takes the keyboard.
  setTimeout(() => showOwn(page));
}
