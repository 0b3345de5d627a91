import { heightOf, withStandIn } from './fontStack.ts';

const known = new Map<string, number>();

/** How far below the top of its row the line lies on which the letters of a font stand. */
export function baselineOf(font: string): number {
  const measured = known.get(font) ?? measure(font);
  known.set(font, measured);
  return measured;
}

function measure(font: string): number {
  const context = document.createElement('canvas').getContext('2d');
  if (!context) return 0;
  context.font = withStandIn(font);
  const letter = context.measureText('H');
  context.textBaseline = 'top';
  const top = letter.actualBoundingBoxAscent - context.measureText('H').actualBoundingBoxAscent;
  return baselineIn(heightOf(font), top, letter);
}

type FontBox = Pick<TextMetrics, 'fontBoundingBoxAscent' | 'fontBoundingBoxDescent'>;

/**
 * `top` is how far above the letters' line the browser itself sees the top of a text. For Safari that is the top of the
 * font's tallest letters, which are higher than the font's size: there texts would stand too low.
 */
export function baselineIn(size: number, top: number, box: FontBox): number {
  const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } = box;
  return top < above ? top : (size * above) / (above + below);
}
