import { roundToEven } from '../../foundation/numbers.ts';
import type { PFont } from './textParts.ts';

/** Map units for each point of a font's size. */
const POINT = 1.33;

/** A font as the drawing surface takes it, such as "italic normal bold 13px Arial". */
export function getWebFont({ name, size, bold, italic }: PFont): string {
  const style = italic.getValue() ? 'italic' : 'normal';
  const weight = bold.getValue() ? 'bold' : 'normal';
  return `${style} normal ${weight} ${roundToEven(size.getValue() * POINT)}px ${name.getValue()}`;
}
