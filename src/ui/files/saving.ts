/** Saves the open map, to the service or to a file on the user's machine. */
import { outerWindow } from '../../foundation/browser/outerWindow.ts';
import { saveAs } from '../../foundation/browser/saveAs.ts';
import { isForReading } from '../../foundation/settings.ts';
import { base64 } from '../../foundation/texts/codecs.ts';
import { announce } from '../announce.ts';
import { backend } from '../backend.ts';
import { find } from '../dom.ts';
import type { ProgressKind } from '../hooks.ts';
import { NO_CONNECTION } from '../overlays/warnings.ts';
import type { PageActions } from '../pageActions.ts';
import { jsonFileName, nativeFileName, styleFileName } from './fileNames.ts';
import { post, TooLong } from './serviceCalls.ts';

const NOT_EXPORTED = 'Sorry, but the map could not be exported.';
const NO_ANSWER = 'The server does not answer. Please check your connection and try again.';

export function downloadJson(name: string): void {
  saveAs(jsonFileName(name), 'text/json', backend.coreSaveMap('false'));
}

/** Runs `flow` while a progress message shows. Returns whether it worked; if not, the user is told, and the map stays open. */
async function underProgress(
  page: PageActions,
  kind: ProgressKind,
  flow: () => Promise<void>,
): Promise<boolean> {
  page.ui.onProgressStarting(kind, false);
  try {
    await flow();
    return true;
  } catch (error) {
    page.ui.onProgressFinishing(kind, false);
    page.warn(error instanceof TooLong ? [NOT_EXPORTED, error.message] : NO_CONNECTION.paragraphs);
    return false;
  }
}

/** The service turns the map into a native file, which is downloaded. */
export async function downloadMap(): Promise<void> {
  const name = nativeFileName(outerWindow().document.title, backend.getActiveMapSuggestedName());
  const reply = await post(
    '/Editor/SaveAsAnonymous',
    backend.coreSaveMap('false'),
    backend.getActiveMapKey(),
  );
  const file: { base64?: string } = await reply.json();
  const bytes = base64.decodeToBytes(file.base64 ?? '');
  if (!bytes?.length) throw new Error('The service sent no file');
  saveAs(name, 'application/octet-stream', new Uint8Array(bytes));
}

/** Downloads a complete copy of the map, which "Open" in the menu can read. */
export async function exportMap(page: PageActions): Promise<void> {
  page.ui.onProgressStarting('export', true);
  try {
    await downloadMap();
    page.ui.onProgressFinishing('export', true);
  } catch (error) {
    page.ui.onProgressFinishing('export', true);
    page.warn([NOT_EXPORTED, error instanceof TooLong ? error.message : NO_ANSWER]);
  }
}

/** Downloads the map of a user without an account, and leaves the page if `close` is true. Returns whether it worked. */
export async function saveMapAnonymous(page: PageActions, close: boolean): Promise<boolean> {
  if (!(await underProgress(page, 'saving', downloadMap))) return false;
  // For these users, the core's save only notes that nothing is unsaved any more.
  if (!close) return page.saveMap();
  setTimeout(() => page.leave('anon'), 2000);
  return true;
}

/** Saves the open map, and goes on with it. Native hosts save themselves. */
export function saveAndStay(page: PageActions): void {
  if (isForReading(page.settings)) return;
  // An exported page can save its map only in a copy of itself.
  if (page.settings.standsAlone) backend.webExport('html_clone');
  if (!page.settings.web) return;
  if (backend.isDemoUser()) page.warn(['This is a demo: its map cannot be saved.']);
  else void tellSaved(backend.isAnonymousUser() ? saveMapAnonymous(page, false) : page.saveMap());
}

/** In milliseconds. */
const SIGN_STAYS = 2000;

/** Confirms the save, since the progress message may be gone before anybody has heard or seen it. */
async function tellSaved(saving: Promise<boolean>): Promise<void> {
  if (!(await saving)) return;
  announce('Saved');
  // Shown on the menu's button, where it covers nothing of the map.
  const menu = find('icon_hamburger');
  menu?.classList.add('saved');
  setTimeout(() => menu?.classList.remove('saved'), SIGN_STAYS);
}

export async function discardMapAnonymous(page: PageActions): Promise<void> {
  const done = await underProgress(page, 'closing', async () => {
    await post('/Editor/DiscardAnonymous', '', backend.getActiveMapKey());
  });
  if (done) setTimeout(() => page.leave('anon'), 1000);
}

export async function saveStyle(page: PageActions): Promise<void> {
  await underProgress(page, 'saving', async () => {
    const name = styleFileName(backend.getActiveMapName(), backend.getActiveMapSuggestedName());
    const reply = await post('/Editor/ConvertStyle', backend.coreSaveStyle());
    saveAs(name, 'text/xml', await reply.text());
    page.ui.onProgressFinishing('saving', false);
  });
}
