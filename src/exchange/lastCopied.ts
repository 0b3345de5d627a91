/**
 * What was copied or cut last also waits in the window for the page that comes next. The menu "Edit" has no other clipboard,
 * and tablets drop pages that nobody looks at: what was cut there would be gone, and no undo brings it back.
 */
import { recall, remember } from '../foundation/windowMemory.ts';
import { clipboard, clipboardFromXml, clipboardToXml } from '../model/live/clipboard/clipboard.ts';
import { copySelected, cutSelected } from '../model/live/clipboard/copyTree.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { asEarlierCut, rememberCut } from './earlierCut.ts';

const NAME = 'copied';

function keep(): void {
  const { object } = clipboard;
  // Where there is no room for it, nothing older may stand in its place.
  if (!remember(NAME, object && clipboardToXml(object))) remember(NAME, undefined);
}

export function copyAndKeep(map: PMapDocument): void {
  copySelected(map);
  keep();
}

export function cutAndKeep(map: PMapDocument): void {
  cutSelected(map);
  rememberCut(map);
  keep();
}

/** `paste` takes what the page has on its clipboard. */
export function pasteKept(paste: () => void): void {
  clipboard.object ??= clipboardFromXml(recall<string>(NAME) ?? '');
  if (clipboard.object) asEarlierCut(clipboard.object, paste);
}
