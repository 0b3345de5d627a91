import { Guid } from '../../../foundation/guid.ts';
import { CLASSIC_STYLES } from './classic.ts';
import { MODERN_STYLES } from './modern.ts';
import { type StoredMapStyle, toMapStyle } from './styleForm.ts';

interface StoredStyleLibrary {
  defaultStyleId: Guid;
  guid: Guid;
  mapStyles: StoredMapStyle[];
}

/** The 28 built-in map styles as one stored record: the page's `ovglobal_StyleLibrary`. Their order is their number. */
export function styleLibrary(): StoredStyleLibrary {
  return {
    defaultStyleId: Guid.from('02a0e50c-5d65-4feb-918f-8647ab8ec671'),
    guid: Guid.from('645c80de-fa9e-4028-bb8e-0ee0a8351043'),
    mapStyles: [...CLASSIC_STYLES, ...MODERN_STYLES].map(toMapStyle),
  };
}
