import { delay } from '../foundation/timers.ts';
import { TooMuch } from '../importExport/amounts.ts';
import type { ProgressKind, UiHooks } from '../ui/hooks.ts';

/** Time for the browser to draw the message before the work blocks the page, in milliseconds. */
const DELAY = 50;

/** Shows a progress message, then runs work that blocks the page. Tells the user when the map cannot hold the result. */
export async function withProgress(
  ui: Pick<UiHooks, 'onProgressStarting' | 'onProgressFinishing' | 'showConstraintWarning'>,
  kind: ProgressKind,
  work: () => void,
): Promise<void> {
  ui.onProgressStarting(kind, false);
  await delay(DELAY);
  try {
    work();
    ui.onProgressFinishing(kind, false);
  } catch (error) {
    ui.onProgressFinishing(kind, false);
    if (!(error instanceof TooMuch)) throw error;
    ui.showConstraintWarning({ message: [error.message, 'Your map is unchanged.'] });
  }
}
