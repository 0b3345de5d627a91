import { OVColor } from '../../../../foundation/colors.ts';
import { contrast, type Rgb, rgbOf } from '../../../../foundation/contrast.ts';

/** Large enough for a colour that somebody has chosen, too large for what can't be made out. */
const SEEN = 2.5;
/** How far the three channels of a colour differ at least: greys and blacks are but the ink and paper of other pages. */
const COLOURFUL = 40;

const PAPER: Rgb = [255, 255, 255];
const INK: Rgb = [0, 0, 0];

const pen = document.createElement('canvas').getContext('2d');

/** The colour, however it was written, if it says something and can be read in a note. */
function chosen(colour: string, beside: Rgb): string {
  if (!pen || !colour) return '';
  pen.fillStyle = '#000000';
  pen.fillStyle = colour;
  const { fillStyle } = pen;
  // What one can look through is written in another way.
  if (!fillStyle.startsWith('#')) return '';
  const rgb = rgbOf(OVColor.convertWebColorToOVColor(fillStyle));
  const isColourful = Math.max(...rgb) - Math.min(...rgb) >= COLOURFUL;
  return isColourful && contrast(rgb, beside) >= SEEN ? fillStyle : '';
}

/** Gives the colours to a copy; answers whether there were any. */
export function copyColours(copy: HTMLElement, element: HTMLElement): boolean {
  const { color, backgroundColor } = element.style;
  const ink = chosen(color || (element.getAttribute('color') ?? ''), PAPER);
  const marker = chosen(backgroundColor || (element.getAttribute('bgcolor') ?? ''), INK);
  if (ink) copy.style.color = ink;
  if (marker) copy.style.backgroundColor = marker;
  return ink !== '' || marker !== '';
}
