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

function keep({ ports }: MindMap): string {
  const { object } = clipboard;
  const xml = object ? clipboardToXml(object, ports.settings.mapModelHost) : '';
  // If there is no room for it, the older content must go as well, or the next page would paste that.
  if (!remember(NAME, xml)) remember(NAME, undefined);
  return xml;
}

/** Returns the copied items as XML, which takes long to write for thousands of them. It is empty if there are none. */
export function copyAndKeep(map: MindMap): string {
  copySelected(map);
  return keep(map);
}

/** Returns the same as `copyAndKeep`. */
export function cutAndKeep(map: MindMap): string {
  cutSelected(map);
  rememberCut(map);
  return keep(map);
}

/** Calls `paste` when the page's own clipboard is filled, if need be with what an earlier page has copied. */
export function pasteKept(paste: () => void): void {
  clipboard.object ??= clipboardFromXml(recall<string>(NAME) ?? '');
  if (clipboard.object) pasteWithEarlierCut(clipboard.object, paste);
}
