import { ALL_LOST } from '../overlays/warnings.ts';
import type { Page } from '../page.ts';
import { downloadMap } from './saving.ts';

const KEPT = 'A copy with your changes is among your downloads: "Open" in the menu brings it back.';

/** The page has to leave a map that can be saved no more: its changes go into a file, and the message tells so. */
export async function rescueMap(page: Page, message: HTMLElement): Promise<void> {
  if (!page.hasUnsavedChanges()) return;
  try {
    await downloadMap();
  } catch {
    // Then they are lost, as the message says.
    return;
  }
  const lost = [...message.children].find(({ textContent }) => textContent === ALL_LOST);
  if (lost) lost.textContent = KEPT;
}
