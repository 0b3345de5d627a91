/** A letter or digit of a script that separates words by spaces. */
const LETTER = String.raw`(?![\p{Ideographic}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}])[\p{L}\p{M}\p{N}]`;
const ENDS_IN_WORD = new RegExp(`${LETTER}$`, 'u');
const BEGINS_IN_WORD = new RegExp(`^${LETTER}`, 'u');

/** Whether a text that is divided into these two pieces is divided within a word. */
export const isInWord = (before: string, after: string): boolean =>
  ENDS_IN_WORD.test(before) && BEGINS_IN_WORD.test(after);
