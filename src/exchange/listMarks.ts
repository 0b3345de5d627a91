/** The signs before the items of a list: on a map each item is a topic, and needs none. */

/** Text processors hand on a list with the marks of its items; some tell its levels by these alone. */
const LIST_MARK = /^([ \t]*)([•◦▪‣●○■]|o(?=\t))[ \t]+/gm;
const MARKS_BY_LEVEL = ['•', 'o', '▪'];

/** Signs that are also typed by hand, and may belong to the text. */
const TYPED_MARK = /^([ \t]*)(?:[-*–]|(\d{1,3})[.)])[ \t]+/gm;

/** Several lines begin so, and no number is left out from 1 on: "3. May" is a day. */
function isList(text: string): boolean {
  const marks = [...text.matchAll(TYPED_MARK)];
  const numbers = marks.flatMap(([, , number]) => (number ? [Number(number)] : []));
  const known = new Set([0, ...numbers]);
  return marks.length > 1 && numbers.every((number) => known.has(number - 1));
}

export function withoutListMarks(text: string): string {
  const levels = (_: string, indent: string, mark: string) =>
    indent || '\t'.repeat(Math.max(0, MARKS_BY_LEVEL.indexOf(mark)));
  const plain = text.replace(LIST_MARK, levels);
  return isList(plain) ? plain.replace(TYPED_MARK, '$1') : plain;
}
