/** The colours chosen last, newest first; all pickers share them, also after the page was left. */
import { readColour } from './colourText.ts';

const KEY = 'colorPicker.txt';
const MAX_COLOURS = 10;

/** Returns undefined where the page may not use the store, as in some shared pages: there, the mere access throws. */
function storeOfPage(): Storage | undefined {
  try {
    return localStorage;
  } catch {
    return undefined;
  }
}

export function recentColours(store: Pick<Storage, 'getItem'> | undefined = storeOfPage()): string[] {
  const texts = store?.getItem(KEY)?.split(';') ?? [];
  return texts
    .map(readColour)
    .filter((colour) => colour !== undefined)
    .slice(0, MAX_COLOURS);
}

export function rememberColour(
  colour: string,
  store: Pick<Storage, 'getItem' | 'setItem'> | undefined = storeOfPage(),
): void {
  const others = recentColours(store).filter((other) => other !== colour);
  try {
    store?.setItem(KEY, [colour, ...others].slice(0, MAX_COLOURS).join(';'));
  } catch {
    // If the store is full or forbidden, only this list is lost, and the colour is chosen all the same.
  }
}
