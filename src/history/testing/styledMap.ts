import { createSettings } from '../../foundation/settings.ts';
import { GlobalStyleLibrary } from '../../model/live/styleLibrary.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { styleLibrary } from '../../model/properties/styles/library.ts';
import type { DMapDocument } from '../../model/records/mapDocument.ts';

const OUTLINE = 'C\n  A\n    A1\n    A2\n      A21\n    (A3)\n  B\n    B1\n  D\nF\n  F1\n  F2';
const STYLES = new GlobalStyleLibrary(styleLibrary(), createSettings());

/** A dozen topics in one of the 28 built-in styles. */
export const styledMap = (style: number): DMapDocument =>
  mapOf(OUTLINE, { mapStyles: STYLES.getStyle(style) });
