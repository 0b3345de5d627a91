/**
 * Remembers in the window which items were cut, so that a paste on the next page moves them. If it made new items instead, text
 * that other users have added to the cut ones meanwhile would exist twice.
 */
import { recall, remember } from '../../../foundation/browser/windowMemory.ts';
import type { Guid } from '../../../foundation/guid.ts';
import type { MindMap } from '../map.ts';
import { type ClipboardData, clipboard } from './clipboard.ts';
import { idsIn } from './move.ts';

const NAME = 'cut';

interface EarlierCut {
  /** Identifies what was cut. */
  readonly guid: Guid;
  readonly map: Guid;
}

export function rememberCut({ id, journal }: MindMap): void {
  const { object } = clipboard;
  if (!object || !remember(NAME, { guid: object.guid, map: id })) return;
  const ids = idsIn(object);
  const forget = journal.onChange(({ cause, created }) => {
    // Forgets the cut once its items are back, by a paste or an undo.
    if (cause === 'sync' || ![...created].some((item) => ids.has(item.id))) return;
    forget();
    remember(NAME, undefined);
  });
}

/** Calls `paste`. If `object` was cut on an earlier page and not pasted yet, it counts as cut on this page. */
export function pasteWithEarlierCut(object: ClipboardData, paste: () => void): void {
  const earlier = clipboard.cut ? undefined : recall<EarlierCut>(NAME);
  if (!earlier || earlier.guid !== object.guid) {
    paste();
    return;
  }
  clipboard.cut = { object, map: earlier.map };
  paste();
  // On later pages, another paste makes copies.
  remember(NAME, undefined);
}
