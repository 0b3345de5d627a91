/** What a page leaves to the one that takes its place in the same window, after an update. */
import type { InHand } from './handover.ts';

interface ForNextPage {
  readonly mapKey: string;
  readonly inHand: InHand | undefined;
  /** The user has asked for a save that this page cannot do. */
  readonly isSaveWaiting: boolean;
}

const PLACE = 'for the next page';

export function leaveForNextPage(left: ForNextPage): void {
  try {
    sessionStorage.setItem(PLACE, JSON.stringify(left));
  } catch {
    // Where pages can keep nothing, the map opens as always.
  }
}

export function takeFromLastPage(mapKey: string): ForNextPage | undefined {
  try {
    const left: ForNextPage | null = JSON.parse(sessionStorage.getItem(PLACE) ?? 'null');
    sessionStorage.removeItem(PLACE);
    return left?.mapKey === mapKey ? left : undefined;
  } catch {
    return undefined;
  }
}
