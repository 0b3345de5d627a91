/** Links to the map, for those who are to write in it, and for those who are to see it. */
import { ownLink } from '../../foundation/ownLink.ts';
import { backend } from '../backend.ts';
import { show } from '../dom.ts';
import { showNews } from '../overlays/news.ts';
import { showShared } from '../overlays/shareDialog.ts';
import type { Page } from '../page.ts';
import { saveAndStay } from './saving.ts';

const ONLY_HERE =
  'This page is a copy of a shared map: nobody else sees what you change here, until you share it again. To write in the map itself, ask for its link for writing.';

/** Somebody has written on this copy. */
let isChanged = false;
/** Where that is seen since it was shared from here; the next "Share" renews it. */
let newLink = '';

/** The first change on a copy tells that it is one. */
export function noteChange(canUndo: boolean): void {
  if (ownLink() && canUndo && !isChanged) showNews(ONLY_HERE);
  isChanged = canUndo;
}

/** Not in a file that was saved from the shared page, which may hold anything. */
const isAtOwnLink = (): boolean => location.pathname === new URL(ownLink()).pathname;

/** What has changed on this copy can be saved, and its link shows nothing of that. */
const showWithFile = (page: Page): void =>
  showShared({ link_to_copy: newLink || ownLink(), changed_copy: () => saveAndStay(page) });

export function share(page: Page): void {
  if (ownLink() && !isAtOwnLink()) showWithFile(page);
  // What was written a moment ago is no step yet that could be undone.
  else if (!ownLink() || newLink || isChanged || page.hasUnsavedChanges()) backend.socialization();
  else showShared({ link_to_copy: ownLink() });
}

/** The map has been shared, and this is the address of the copy; none when a changed copy cannot be shared from here. */
export function showLinks(page: Page, copy: string): void {
  if (!copy) showWithFile(page);
  else if (ownLink()) {
    newLink = copy;
    showShared({ link_to_copy: copy });
  } else {
    const map = new URL(`/UserSpace/Open/${backend.getActiveMapKey()}`, location.href);
    showShared({ link_to_map: map.href, link_to_copy: copy });
  }
}

/** A shared page offers its link, and shows it at once to whoever has just made it. */
export function showOwnLink(page: Page): void {
  if (!ownLink()) return;
  show('social_share', true);
  if (new URLSearchParams(location.search).get('openSocialDialog') !== '1') return;
  // The map opens first, and takes the keyboard.
  setTimeout(() => share(page));
}
