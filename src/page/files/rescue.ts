import { ALL_LOST } from '../overlays/warnings.ts';
import type { Page } from '../page.ts';
import { downloadMap } from './saving.ts';

const KEPT = 'A copy with your changes is among your downloads: "Open" in the menu brings it back.';

/** Downloads a changed map that can no longer be saved, before the page leaves it, and says so in the message. */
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
