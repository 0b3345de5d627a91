/** Words as outlines, so that pictures look the same on machines with other fonts. */
import bold from './letters.data.json';
import plain from './plainLetters.data.json';

/** For each letter: how far it moves the pen, and its outline for a size of 100. */
type Letters = Record<string, [advance: number, outline: string] | undefined>;
const BOLD = bold as unknown as Letters;
/** Only the letters that the previews of map styles need. */
export const PLAIN = plain as unknown as Letters;

const CAPITAL_HEIGHT = 70.5;

/** How wide `text` comes out when its capitals are `height` high. */
export const widthOf = (text: string, height: number, letters = BOLD) =>
  ([...text].reduce((sum, letter) => sum + (letters[letter]?.[0] ?? 50), 0) * height) / CAPITAL_HEIGHT;

/** Writes `text` centred on (x, y); `height` is that of a capital. */
export function lettering(
  text: string,
  x: number,
  y: number,
  height: number,
  color: string,
  letters = BOLD,
): string {
  let pen = 0;
  let outlines = '';
  for (const letter of text) {
    const [advance, outline] = letters[letter] ?? [50, ''];
    outlines += `<path transform="translate(${pen})" d="${outline}"/>`;
    pen += advance;
  }
  const scale = height / CAPITAL_HEIGHT;
  const left = x - (pen * scale) / 2;
  return `<g fill="${color}" transform="translate(${left.toFixed(2)} ${y + height / 2}) scale(${scale.toFixed(4)})">${outlines}</g>`;
}
