export type CanvasPicture =
  | 'myInd_link'
  | 'myInd_note'
  | 'myInd_cp'
  | 'mySprite_qmenuleft2x'
  | 'mySprite_qmenuright2x'
  | 'mySprite_altmenu'
  | 'mySprite_readermenu';

const found = new Map<CanvasPicture, HTMLImageElement>();

/** A picture that the page contains for drawing on the map, by the id of its element; undefined if it is missing. */
export function canvasPicture(id: CanvasPicture): HTMLImageElement | undefined {
  const known = found.get(id);
  if (known) return known;
  const element = document.getElementById(id);
  if (!(element instanceof HTMLImageElement)) return undefined;
  found.set(id, element);
  return element;
}
