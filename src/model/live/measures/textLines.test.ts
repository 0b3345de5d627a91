import { expect, test } from 'vitest';
import { getTextLines } from './textLines.ts';

/** A word is as wide as its number says, a space 4. */
const widthOf = (text: string) => (text === ' ' ? 4 : Number.parseInt(text, 10) || 0);
const wrapped = (text: string, maxWidth = 100) =>
  getTextLines(text, maxWidth, widthOf).map(({ text: line, width }) => `${line}=${width}`);

test.each([
  ['words wrap', '40 40 40 40', ['40 40=84', '40 40=84']],
  ['a word is not cut', '10 95', ['10=10', '95=95']],
  ['a wide word lets later lines grow', '150 40 40 40 40', ['150=150', '40 40 40=128', '40=40']],
  ['all kinds of line breaks', '1\r\n2\n\n3\r4', ['1=1', '2=2', '=0', '3=3', '4=4']],
  ['no text is one empty line', '', ['=0']],
  ['spaces in a row stay', '1  2', ['1  2=11']],
])('%s', (_name, text, lines) => expect(wrapped(text)).toEqual(lines));

test('without a maximum only line breaks count', () => {
  expect(wrapped('150 40\n1', 0)).toEqual(['150 40=150', '1=1']);
});
