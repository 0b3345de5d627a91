/** Removes bullets and numbers from the lines of a pasted list, since each line becomes a topic. */

/** Bullets as text processors copy them. In some lists, only the kind of bullet tells the level. */
const LIST_MARK = /^([ \t]*)([•◦▪‣●○■]|o(?=\t))[ \t]+/gm;
const MARKS_BY_LEVEL = ['•', 'o', '▪'];

/** Marks that people also type themselves, and that may belong to the text. */
const TYPED_MARK = /^([ \t]*)(?:[-*–]|(\d{1,3})[.)])[ \t]+/gm;

/** A single line without its bullet or number, whether or not that belongs to its text. */
export const withoutMark = (line: string): string => line.replace(LIST_MARK, '').replace(TYPED_MARK, '');

/**
 * The number of a first section, as in "2.1 Aim". It belongs to the text, and so do the numbers of the chapters around it. Others
 * may be times or prices, such as "9.30 Coffee".
 */
const FIRST_SECTION = /^[ \t]*\d{1,3}(\.\d{1,3})*\.1\.?[ \t]/m;

/** Whether several lines begin with such a mark, with numbers from 1 without a gap: "3. May" may be a date. */
function isList(text: string): boolean {
  const marks = [...text.matchAll(TYPED_MARK)];
  const numbers = marks.flatMap(([, , number]) => (number ? [Number(number)] : []));
  const known = new Set([0, ...numbers]);
  return marks.length > 1 && numbers.every((number) => known.has(number - 1));
}

/** Numbers stay in files: there they may belong to the texts of a map, such as "1. Week" and "2. Week". */
export function withoutListMarks(text: string, isFile: boolean): string {
  const levels = (_: string, indent: string, mark: string) =>
    indent || '\t'.repeat(Math.max(0, MARKS_BY_LEVEL.indexOf(mark)));
  const plain = text.replace(LIST_MARK, levels);
  if (!isList(plain)) return plain;
  const keepsNumbers = isFile || FIRST_SECTION.test(plain);
  return plain.replace(TYPED_MARK, (mark, indent, number) => (keepsNumbers && number ? mark : indent));
}
