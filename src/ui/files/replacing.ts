import { backend } from '../backend.ts';
import { confirmSave } from '../overlays/confirmSave.ts';
import type { PageActions } from '../pageActions.ts';
import { saveMapAnonymous } from './saving.ts';

/** Whether a file may replace the open map. Asks about unsaved changes there, and saves them first if the user wants that. */
export async function mayReplaceMap(page: PageActions): Promise<boolean> {
  if (!page.hasUnsavedChanges()) return true;
  const answer = await confirmSave(backend.keepsUnsaved() ? 'replaceDialog' : 'closeDialog');
  if (answer !== 'save') return answer === 'discard';
  if (backend.isAnonymousUser()) return saveMapAnonymous(page, false);
  if (page.settings.web) return page.saveMap();
  // Only the native host can save the map, and it leaves the editor then.
  backend.externalDoSaveAndGoBack();
  return false;
}
