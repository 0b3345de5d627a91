import { roundToEven } from '../../../foundation/numbers.ts';
import type { FONT_FIELDS } from '../../properties/fields.ts';
import type { FontFormatName } from '../../properties/fontFormats.ts';
import type { CellsOf } from '../../properties/property.ts';

/** Map units for each point of a font's size. */
export const POINT = 1.33;

/** What of a font can be seen: that of a topic, a label or an entry of the map's style. */
export type ShownFont = Pick<CellsOf<typeof FONT_FIELDS>, FontFormatName>;

/** Larger letters would fill a wall; only a damaged map has them, and drawing them could freeze the page. */
const MOST_POINTS = 2000;

export const pointsOf = ({ size }: Pick<ShownFont, 'size'>): number => Math.min(size.getValue(), MOST_POINTS);

/** A font as the drawing surface takes it, such as "italic normal bold 13px Arial". */
export function getWebFont(font: ShownFont): string {
  const style = font.italic.getValue() ? 'italic' : 'normal';
  const weight = font.bold.getValue() ? 'bold' : 'normal';
  return `${style} normal ${weight} ${roundToEven(pointsOf(font) * POINT)}px ${font.name.getValue()}`;
}
