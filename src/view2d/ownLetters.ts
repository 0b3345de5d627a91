/**
 * How wide letters are in the fonts that maps often have. Where a computer lacks one, this tells how much wider or narrower
 * the letters are that stand in for it.
 */
import { heightOf } from './fontStack.ts';

/** Has letters as often as most texts have them. */
export const LINE = 'on Monday I make a list of all the things which are to be done before they come';

/**
 * How wide that line is in each font, in heights of the font: in plain letters, and in bold ones. In other fonts texts wrap as if
 * nothing stood in for them.
 */
const WIDTHS: Readonly<Record<string, readonly [plain: number, bold?: number]>> = {
  Arial: [35.1, 37.7],
  'Comic Sans MS': [37.4],
  Georgia: [34.8, 40.3],
  Tahoma: [35.5, 40],
  'Times New Roman': [32, 33.8],
  'Trebuchet MS': [36.1, 37.4],
  Verdana: [40.4, 44.9],
};

/** The width of that line in the font of a font text. */
export function ownWidth(font: string): number | undefined {
  const [format = '', name = ''] = font.split('px ');
  const width = WIDTHS[name]?.[format.includes('bold') ? 1 : 0];
  return width && width * heightOf(font);
}
