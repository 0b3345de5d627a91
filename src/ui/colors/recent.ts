/** The colours chosen last, newest first; all pickers share them, also after the page was left. */
import { readColor } from './colorText.ts';

const KEY = 'colorPicker.txt';
const MAX_COLORS = 10;

/** Returns undefined where the page may not use the store, as in some shared pages: there, the mere access throws. */
function storeOfPage(): Storage | undefined {
  try {
    return localStorage;
  } catch {
    return undefined;
  }
}

export function recentColors(store: Pick<Storage, 'getItem'> | undefined = storeOfPage()): string[] {
  const texts = store?.getItem(KEY)?.split(';') ?? [];
  return texts
    .map(readColor)
    .filter((color) => color !== undefined)
    .slice(0, MAX_COLORS);
}

export function rememberColor(
  color: string,
  store: Pick<Storage, 'getItem' | 'setItem'> | undefined = storeOfPage(),
): void {
  const others = recentColors(store).filter((other) => other !== color);
  try {
    store?.setItem(KEY, [color, ...others].slice(0, MAX_COLORS).join(';'));
  } catch {
    // If the store is full or forbidden, only this list is lost, and the colour is chosen all the same.
  }
}
