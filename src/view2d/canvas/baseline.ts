import { fontSizeOf, withStandIn } from './fontStack.ts';

const known = new Map<string, number>();

/** The distance from the top of a line of text to its baseline. */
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
  return baselineIn(fontSizeOf(font), top, letter);
}

type FontBox = Pick<TextMetrics, 'fontBoundingBoxAscent' | 'fontBoundingBoxDescent'>;

/**
 * `top` is the distance from the baseline to what the browser takes for the top of a text. For Safari that is the top of the
 * font's tallest letters, which exceed the font size, so texts would be too low: there, the distance is calculated instead.
 */
export function baselineIn(size: number, top: number, box: FontBox): number {
  const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } = box;
  return top < above ? top : (size * above) / (above + below);
}
