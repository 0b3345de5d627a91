/** The ways to close the map, for each kind of user and host. */
import { backend } from '../backend.ts';
import { discardMapAnonymous, saveMapAnonymous, saveStyle } from '../files/saving.ts';
import { confirmSave } from '../overlays/confirmSave.ts';
import type { PageActions } from '../pageActions.ts';

/** How long the progress message shows before the page is left, in milliseconds. */
const DELAY = 1000;

function discard(page: PageActions): void {
  page.ui.onProgressStarting('closing', false);
  setTimeout(() => (backend.isAnonymousUser() ? discardMapAnonymous(page) : backend.webCleanMap()), DELAY);
}

async function ask(page: PageActions): Promise<void> {
  const answer = await confirmSave();
  if (answer === 'discard') discard(page);
  else if (answer === 'save' && backend.isAnonymousUser()) await saveMapAnonymous(page, true);
  else if (answer === 'save') backend.webSaveMap('true');
}

function goBackToHost(page: PageActions): void {
  if (page.hasUnsavedChanges()) backend.externalDoSaveAndGoBack();
  else backend.externalDoDiscardAndGoBack();
}

export function closeMap(page: PageActions): void {
  if (backend.isDemoUser()) {
    page.leave('/Account/Login');
    return;
  }
  backend.machinaQuit();
  if (!page.settings.web && !backend.isAnonymousUser()) goBackToHost(page);
  else if (!page.hasUnsavedChanges() || backend.droppedByDiscard() === 'nothing') discard(page);
  else void ask(page);
}

/** Saves unsaved changes without asking first. Users without an account stay on the map. */
export function saveAndClose(page: PageActions): void {
  backend.machinaQuit();
  if (backend.isAnonymousUser()) void saveMapAnonymous(page, false);
  else if (!page.settings.web) goBackToHost(page);
  else if (page.settings.saveStyleOnSaveButton) void saveStyle(page);
  else if (page.hasUnsavedChanges()) backend.webSaveMap('true');
  else discard(page);
}
