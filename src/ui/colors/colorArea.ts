import { HexBase } from 'vanilla-colorful/lib/entrypoints/hex';
import { HexAlphaBase } from 'vanilla-colorful/lib/entrypoints/hex-alpha';

const AREAS = { 'color-area': HexBase, 'color-area-with-opacity': HexAlphaBase };

/** Creates an area in which any colour can be chosen by pointing at it. */
export function colorArea(withOpacity: boolean): HexBase | HexAlphaBase {
  const name = withOpacity ? 'color-area-with-opacity' : 'color-area';
  if (!customElements.get(name)) customElements.define(name, AREAS[name]);
  return withOpacity ? new HexAlphaBase() : new HexBase();
}
