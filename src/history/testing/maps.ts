import { createSettings } from '../../foundation/settings.ts';
import { GlobalStyleLibrary } from '../../model/live/styles/styleLibrary.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { styleLibrary } from '../../model/properties/styles/builtInStyles.ts';
import type { MapRecord } from '../../model/records/mapDocument.ts';
import { fullMap, idOf } from '../../model/records/testing/fullMap.ts';

const OUTLINE = 'C\n  A\n    A1\n    A2\n      A21\n    (A3)\n  B\n    B1\n  D\nF\n  F1\n  F2';
const STYLES = new GlobalStyleLibrary(styleLibrary(), createSettings());

/** A dozen topics in one of the 28 built-in styles. */
export const styledMap = (style: number): MapRecord => mapOf(OUTLINE, { mapStyles: STYLES.getStyle(style) });

/** `fullMap` as the editor stores it: no two pictures have the same address, and custom properties are numbered. */
export function storedFullMap(): MapRecord {
  const map = fullMap();
  const { mapImages, backgroundImage, foregroundImage } = map;
  for (const image of [...(mapImages?.images ?? []), backgroundImage, foregroundImage]) {
    if (image) image.link = undefined;
  }
  for (const { customProperties } of map.topics) {
    for (const [index, property] of customProperties.entries()) property.orderIndex = index;
  }
  return { ...map, bgImage: idOf('background'), bgImageId: idOf('background') };
}
