import { backend } from '../backend.ts';
import type { ConstraintWarning } from '../hooks.ts';
import { showAlert } from '../overlays/alert.ts';
import { showMessage } from '../overlays/messages.ts';
import { ALL_LOST, CHANGES_KEPT, noticeOf } from '../overlays/warnings.ts';
import type { PageActions } from '../pageActions.ts';
import { downloadMap } from './saving.ts';

const KEPT = 'A copy with your changes is among your downloads: "Open" in the menu brings it back.';

/** How long an error is shown before the page leaves the map, in milliseconds. */
const READING = 5000;

/** Downloads a changed map that can no longer be saved, before the page leaves it, and says so in the message. */
export async function rescueMap(page: PageActions, message: HTMLElement): Promise<void> {
  if (!page.hasUnsavedChanges()) return;
  try {
    await downloadMap();
  } catch {
    // Then the changes are lost, as the message says.
    return;
  }
  const lost = [...message.children].find(({ textContent }) => textContent === ALL_LOST);
  if (lost) lost.textContent = KEPT;
}

/** Tells what the user must know, and leaves a map that can be saved no more. */
export function tellWarning(page: PageActions, warning: ConstraintWarning): void {
  page.endSaving(false);
  if (warning.isKept) {
    showMessage(CHANGES_KEPT);
    return;
  }
  const notice = noticeOf(warning);
  if (!notice) return;
  const { paragraphs, leaveFor, discards } = notice;
  const message = showAlert(leaveFor ? 'danger' : 'warning', paragraphs);
  if (!leaveFor) return;
  void rescueMap(page, message);
  page.allowLeaving();
  setTimeout(() => (discards ? backend.webCleanMap() : page.leave(leaveFor)), READING);
}
