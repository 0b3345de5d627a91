import { roundToEven } from '../../../foundation/numbers.ts';
import type { FONT_FIELDS } from '../../properties/fields.ts';
import type { CellsOf } from '../../properties/property.ts';

/** Map units for each point of a font's size. */
export const POINT = 1.33;

/** What of a font can be seen: that of a topic, a label or an entry of the map's style. */
export type ShownFont = Pick<CellsOf<typeof FONT_FIELDS>, 'name' | 'size' | 'bold' | 'italic'>;

/** A font as the drawing surface takes it, such as "italic normal bold 13px Arial". */
export function getWebFont({ name, size, bold, italic }: ShownFont): string {
  const style = italic.getValue() ? 'italic' : 'normal';
  const weight = bold.getValue() ? 'bold' : 'normal';
  return `${style} normal ${weight} ${roundToEven(size.getValue() * POINT)}px ${name.getValue()}`;
}
