/*
 * Wraps texts with a simple measure of width, so that the expected lines can be worked out by
 * hand, and compares each line together with its width.
 */
import { expect, test } from 'vitest';
import { getTextLines } from './textLines.ts';

/** A word is as wide as its number says, a space 4, and any other sign 30. */
const widthOf = (text: string) => {
  if (text === ' ') return 4;
  return /^\d*$/.test(text) ? Number(text) : 30 * [...new Intl.Segmenter().segment(text)].length;
};
const wrapped = (text: string, maxWidth = 100) =>
  getTextLines(text, maxWidth, widthOf).map(({ text: line, width }) => `${line}=${width}`);

test.each([
  ['words wrap', '40 40 40 40', ['40 40=84', '40 40=84']],
  ['a word that fits on a line is not cut', '10 95', ['10=10', '95=95']],
  ['a word is cut where it is too wide for a line', '10 abcde 10', ['10=10', 'abc=90', 'de 10=74']],
  ['signs of several characters stay whole', '👩‍👩‍👧e\u0301🇫🇷x', ['👩‍👩‍👧e\u0301🇫🇷=90', 'x=30']],
  ['Chinese and Japanese wrap between characters', '東京都に行く', ['東京都=90', 'に行く=90']],
  ['Thai wraps between its words', 'ไปจอดรถ(ที่)นี้', ['ไป=60', 'จอด=90', 'รถ=60', '(ที่)=90', 'นี้=30']],
  ['Thai does so beside Chinese, too', 'ไปจอดรถ東京', ['ไป=60', 'จอด=90', 'รถ東=90', '京=30']],
  [
    'no line begins with a closing sign, or ends with an opening one',
    '東京都。大「阪」ラー',
    ['東京=60', '都。大=90', '「阪」=90', 'ラー=60'],
  ],
  [
    'all lines of a text have the direction of its first letter',
    'של abc של 90',
    ['של=60', '\u200fabc=90', 'של=60', '\u200f90=90'],
  ],
  ['all kinds of line breaks', '1\r\n2\n\n3\r4', ['1=1', '2=2', '=0', '3=3', '4=4']],
  ['no text is one empty line', '', ['=0']],
  ['spaces in a row stay', '1  2', ['1  2=11']],
  ['a space behind a full line begins no other one', '40 56 \n10', ['40 56 =100', '10=10']],
])('%s', (_name, text, lines) => expect(wrapped(text)).toEqual(lines));

test('without a maximum only line breaks count', () => {
  // Without wrapping a paragraph is measured whole: `150 40` is not all digits, so its six signs
  // count 30 each, which makes 180.
  expect(wrapped('150 40\n1', 0)).toEqual(['150 40=180', '1=1']);
});

test('a text as long as a book takes as long for each line as a short one', { timeout: 10_000 }, () => {
  const book = 'word '.repeat(300_000);
  // Ten words and nine spaces take 49 of 50, and an eleventh would need 54. The empty word behind
  // the last space brings the last line to 50, which still fits.
  expect(getTextLines(book, 50, ({ length }) => length)).toHaveLength(30_000);
});
