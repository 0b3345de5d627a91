/** What a page leaves to the one that takes its place in the same window, after an update or a reload. */
import { recall, remember } from '../../foundation/browser/windowMemory.ts';
import type { EditingState } from './handover.ts';

/** Its members keep their names, since the next page may be of a later version. */
interface ForNextPage {
  readonly mapKey: string;
  readonly inHand: EditingState | undefined;
  /** The window loads the next page itself while the user may be typing, and browsers lose keys that are pressed meanwhile. */
  readonly mayLackKeys?: boolean;
  /** The user has asked for a save, which this page could not finish. */
  readonly isSaveWaiting?: boolean;
}

const STORAGE_NAME = 'for the next page';

export const storeForNextPage = (left: ForNextPage): boolean => remember(STORAGE_NAME, left);

export function takeFromLastPage(mapKey: string): ForNextPage | undefined {
  const left = recall<ForNextPage>(STORAGE_NAME);
  if (left) remember(STORAGE_NAME, undefined);
  return left?.mapKey === mapKey ? left : undefined;
}
