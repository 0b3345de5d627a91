/**
 * Keeps what was copied or cut last for the next page in the same window. The "Edit" menu does not use the system clipboard, and
 * tablets unload pages in the background: what was cut would be lost, since undo does not work on the next page.
 */
import { recall, remember } from '../../../foundation/browser/windowMemory.ts';
import type { MindMap } from '../map.ts';
import { clipboard, clipboardFromXml, clipboardToXml } from './clipboard.ts';
import { copySelected, cutSelected } from './copyTree.ts';
import { pasteWithEarlierCut, rememberCut } from './earlierCut.ts';

const NAME = 'copied';

function keep(): void {
  const { object } = clipboard;
  // If there is no room for it, the older content must go as well, or the next page would paste that.
  if (!remember(NAME, object && clipboardToXml(object))) remember(NAME, undefined);
}

export function copyAndKeep(map: MindMap): void {
  copySelected(map);
  keep();
}

export function cutAndKeep(map: MindMap): void {
  cutSelected(map);
  rememberCut(map);
  keep();
}

/** Calls `paste` when the page's own clipboard is filled, if need be with what an earlier page has copied. */
export function pasteKept(paste: () => void): void {
  clipboard.object ??= clipboardFromXml(recall<string>(NAME) ?? '');
  if (clipboard.object) pasteWithEarlierCut(clipboard.object, paste);
}
