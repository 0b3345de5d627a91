import { fromWebColor } from '../../../foundation/colors/colors.ts';
import { contrast, type Rgb, rgbOf } from '../../../foundation/colors/contrast.ts';

/** Least contrast of a colour that is copied: with less, a text can't be read. */
const MIN_CONTRAST = 2.5;
/** Least difference between the channels of a colour that is copied. Greys and blacks are only the defaults of other pages. */
const MIN_DIFFERENCE = 40;

const PAPER: Rgb = [255, 255, 255];
const INK: Rgb = [0, 0, 0];

const pen = document.createElement('canvas').getContext('2d');

/** The colour as `#rrggbb`, if it is colourful and can be read in a note; empty otherwise. */
function readableColor(color: string, beside: Rgb): string {
  if (!pen || !color) return '';
  pen.fillStyle = '#000000';
  pen.fillStyle = color;
  const { fillStyle } = pen;
  // The canvas writes translucent colours in another way.
  if (!fillStyle.startsWith('#')) return '';
  const rgb = rgbOf(fromWebColor(fillStyle));
  const isColorful = Math.max(...rgb) - Math.min(...rgb) >= MIN_DIFFERENCE;
  return isColorful && contrast(rgb, beside) >= MIN_CONTRAST ? fillStyle : '';
}

/** Copies the colours of an element. Returns whether there were any. */
export function copyColors(copy: HTMLElement, element: HTMLElement): boolean {
  const { color, backgroundColor } = element.style;
  const ink = readableColor(color || (element.getAttribute('color') ?? ''), PAPER);
  const marker = readableColor(backgroundColor || (element.getAttribute('bgcolor') ?? ''), INK);
  if (ink) copy.style.color = ink;
  if (marker) copy.style.backgroundColor = marker;
  return ink !== '' || marker !== '';
}
