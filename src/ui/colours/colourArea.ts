import { HexBase } from 'vanilla-colorful/lib/entrypoints/hex';
import { HexAlphaBase } from 'vanilla-colorful/lib/entrypoints/hex-alpha';

const AREAS = { 'colour-area': HexBase, 'colour-area-with-opacity': HexAlphaBase };

/** Creates an area in which any colour can be chosen by pointing at it. */
export function colourArea(withOpacity: boolean): HexBase | HexAlphaBase {
  const name = withOpacity ? 'colour-area-with-opacity' : 'colour-area';
  if (!customElements.get(name)) customElements.define(name, AREAS[name]);
  return withOpacity ? new HexAlphaBase() : new HexBase();
}
