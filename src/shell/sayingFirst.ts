import { TooMuch } from '../exchange/amounts.ts';
import { TimeStuff } from '../foundation/timers.ts';
import type { PageHooks, ProgressKind } from '../page/hooks.ts';

/** In milliseconds, until the message is seen: nothing is drawn while the page is busy. */
const PAUSE = 50;

/** For work that keeps the page busy for a while. More than a map takes is refused, and the user is told. */
export async function sayingFirst(
  frontEnd: Pick<PageHooks, 'onProgressStarting' | 'onProgressFinishing' | 'showConstraintWarning'>,
  kind: ProgressKind,
  work: () => void,
): Promise<void> {
  frontEnd.onProgressStarting(kind, false);
  await TimeStuff.delay(PAUSE);
  try {
    work();
    frontEnd.onProgressFinishing(kind, false);
  } catch (error) {
    frontEnd.onProgressFinishing(kind, false);
    if (!(error instanceof TooMuch)) throw error;
    frontEnd.showConstraintWarning({ message: [error.message, 'Your map is unchanged.'] });
  }
}
