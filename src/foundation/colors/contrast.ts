import { getAlpha, readColorByte } from './colors.ts';

/** Red, green and blue, from 0 to 255. */
export type Rgb = readonly [r: number, g: number, b: number];

export const rgbOf = (color: string): Rgb => [
  readColorByte(color, 2),
  readColorByte(color, 4),
  readColorByte(color, 6),
];

/** The colour that is seen where one colour lies over another. */
export function blendOver(top: string, [r, g, b]: Rgb): Rgb {
  const alpha = getAlpha(top) ?? 1;
  const [topR, topG, topB] = rgbOf(top);
  const mix = (above: number, below: number) => above * alpha + below * (1 - alpha);
  return [mix(topR, r), mix(topG, g), mix(topB, b)];
}

function luminance([r, g, b]: Rgb): number {
  const linear = (channel: number) => {
    const c = channel / 255;
    return c <= 0.03928 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4;
  };
  return 0.2126 * linear(r) + 0.7152 * linear(g) + 0.0722 * linear(b);
}

/** From 1 for equal colours to 21 for black on white. */
export function contrast(a: Rgb, b: Rgb): number {
  const [la, lb] = [luminance(a), luminance(b)];
  return (Math.max(la, lb) + 0.05) / (Math.min(la, lb) + 0.05);
}

/** Texts need at least this much to be read with ease. */
export const READABLE = 4.5;
const DARK = '0x16181d';
const LIGHT = '0xffffff';

/** The colour itself where it can be read on what lies behind it, else a dark or a light one. */
export function readableOn(color: string, behind: Rgb): string {
  if (contrast(rgbOf(color), behind) >= READABLE) return color;
  return contrast(rgbOf(DARK), behind) >= contrast(rgbOf(LIGHT), behind) ? DARK : LIGHT;
}
