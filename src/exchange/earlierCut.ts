/**
 * A page that closes forgets what was cut there. The next one in the same window still knows it: what others have written on
 * it meanwhile would be there twice if a paste made it anew.
 */
import type { GuidD } from '../foundation/guid.ts';
import { recall, remember } from '../foundation/windowMemory.ts';
import { type ClipboardData, clipboard } from '../model/live/clipboard/clipboard.ts';
import { idsIn } from '../model/live/clipboard/move.ts';
import type { PMapDocument } from '../model/live/map.ts';

const NAME = 'cut';

interface EarlierCut {
  /** Identifies what was cut. */
  readonly guid: GuidD;
  readonly map: GuidD;
}

export function rememberCut({ guID, journal }: PMapDocument): void {
  const { object } = clipboard;
  if (!object || !remember(NAME, { guid: object.guid, map: guID })) return;
  const ids = idsIn(object);
  const forget = journal.onChange(({ cause, created }) => {
    // Pasted or taken back.
    if (cause === 'others' || ![...created].some((item) => ids.has(item.guID))) return;
    forget();
    remember(NAME, undefined);
  });
}

/** Pastes what an earlier page has cut and not pasted yet, if this is it. */
export function asEarlierCut(object: ClipboardData, paste: () => void): void {
  const earlier = clipboard.cut ? undefined : recall<EarlierCut>(NAME);
  if (!earlier || earlier.guid !== object.guid) {
    paste();
    return;
  }
  const { map } = earlier;
  clipboard.cut = { object, map, isEarlier: true };
  paste();
  clipboard.cut = { object, map };
  // Later pages copy it.
  remember(NAME, undefined);
}
