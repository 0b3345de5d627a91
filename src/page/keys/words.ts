/** Of scripts that part their words by blanks. */
const LETTER = String.raw`(?![\p{Ideographic}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}])[\p{L}\p{M}\p{N}]`;
const ENDS_IN_WORD = new RegExp(`${LETTER}$`, 'u');
const BEGINS_IN_WORD = new RegExp(`^${LETTER}`, 'u');

/** Whether two pieces of a text part a word. */
export const isInWord = (before: string, after: string): boolean =>
  ENDS_IN_WORD.test(before) && BEGINS_IN_WORD.test(after);
