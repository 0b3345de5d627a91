import { HexBase } from 'vanilla-colorful/lib/entrypoints/hex';
import { HexAlphaBase } from 'vanilla-colorful/lib/entrypoints/hex-alpha';

const AREAS = { 'colour-area': HexBase, 'colour-area-with-opacity': HexAlphaBase };

/** Where any colour can be pointed at. */
export function colourArea(withOpacity: boolean): HexBase | HexAlphaBase {
  const name = withOpacity ? 'colour-area-with-opacity' : 'colour-area';
  if (!customElements.get(name)) customElements.define(name, AREAS[name]);
  return withOpacity ? new HexAlphaBase() : new HexBase();
}
