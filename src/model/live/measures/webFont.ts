import { roundToEven } from '../../../foundation/geometry/numbers.ts';
import type { CellsOf } from '../../properties/cell.ts';
import type { FONT_FIELDS } from '../../properties/fields.ts';
import type { FontFormatName } from '../../properties/fontFormats.ts';

/** Map units for each point of a font's size. */
export const UNITS_PER_POINT = 1.33;

/** The visible properties of a font: that of a topic, of a label, or of an entry in the map's style. */
export type ShownFont = Pick<CellsOf<typeof FONT_FIELDS>, FontFormatName>;

/** Only damaged maps have larger letters, and drawing them could freeze the page. */
const MAX_POINTS = 2000;

export const pointsOf = ({ size }: Pick<ShownFont, 'size'>): number => Math.min(size.getValue(), MAX_POINTS);

/** A font as the drawing surface takes it, such as "italic normal bold 13px Arial". */
export function getCssFont(font: ShownFont): string {
  const style = font.italic.getValue() ? 'italic' : 'normal';
  const weight = font.bold.getValue() ? 'bold' : 'normal';
  return `${style} normal ${weight} ${roundToEven(pointsOf(font) * UNITS_PER_POINT)}px ${font.name.getValue()}`;
}
