/**
 * The width of a sample text in fonts that are common in maps. Where a computer lacks such a font, this tells how much wider or
 * narrower its fallback font is.
 */
import { fontSizeOf } from './fontStack.ts';

/** The sample text. Its letters are about as frequent as in most texts. */
export const SAMPLE_TEXT = 'on Monday I make a list of all the things which are to be done before they come';

/**
 * The width of the sample text in each font, relative to the font size: in plain letters, and in bold ones. For fonts that
 * aren't listed, nothing is corrected.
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

/** The width that the sample text has in the original font of a CSS font text; undefined for fonts that aren't listed. */
export function originalWidth(font: string): number | undefined {
  const [format = '', name = ''] = font.split('px ');
  const width = WIDTHS[name]?.[format.includes('bold') ? 1 : 0];
  return width && width * fontSizeOf(font);
}
