/** Shares the map by links: to the map itself, for people who edit it, and to a copy, for people who only look at it. */
import { ownLink } from '../../foundation/browser/ownLink.ts';
import { backend } from '../backend.ts';
import { show } from '../dom.ts';
import { showMessage } from '../overlays/messages.ts';
import { showShared } from '../overlays/shareDialog.ts';
import type { PageActions } from '../pageActions.ts';
import { saveAndStay } from './saving.ts';

const ONLY_HERE =
  'This page is a copy of a shared map: nobody else sees what you change here, and it is lost when the page closes, unless you share it again. To write in the map itself, ask for its link for writing.';

/** Whether there are changes that can be undone. This only matters on a page that is a published copy. */
let hasUndoSteps = false;
/** The address of the changed copy, once it was shared from here. The next "Share" makes a new one. */
let newLink = '';

/** At the first change on a published copy, tells the user what becomes of it. */
export function warnAtFirstChange(canUndo: boolean): void {
  if (ownLink() && canUndo && !hasUndoSteps) showMessage(ONLY_HERE);
  hasUndoSteps = canUndo;
}

/** False in a file that was saved from the published page, whose map may be any other by now. */
const isAtOwnLink = (): boolean => location.pathname === new URL(ownLink()).pathname;

/** Offers the link of the copy, which lacks the latest changes, together with a button that saves these. */
const showWithFile = (page: PageActions): void =>
  showShared({ link_to_copy: newLink || ownLink(), changed_copy: () => saveAndStay(page) });

export function share(page: PageActions): void {
  if (ownLink() && !isAtOwnLink()) showWithFile(page);
  // `hasUndoSteps` leaves out what was written a moment ago, which can't be undone yet.
  else if (!ownLink() || newLink || hasUndoSteps || page.hasUnsavedChanges()) backend.socialization();
  else showShared({ link_to_copy: ownLink() });
}

/** Shows the links of a map that was just shared. `copy` is empty when this page, a changed copy, can't be shared from here. */
export function showLinks(page: PageActions, copy: string): void {
  if (!copy) showWithFile(page);
  else if (ownLink()) {
    newLink = copy;
    showShared({ link_to_copy: copy });
  } else {
    const map = new URL(`/UserSpace/Open/${backend.getActiveMapKey()}`, location.href);
    showShared({ link_to_map: map.href, link_to_copy: copy });
  }
}

/** Offers the link of a published page. */
export function showOwnLink(): void {
  if (ownLink()) show('social_share', true);
}
