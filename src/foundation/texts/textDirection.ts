/** Invisible signs that count as a letter of their direction. */
const MARKS = { fromTheLeft: '\u200e', fromTheRight: '\u200f' };
const RIGHT_TO_LEFT = /[\u200f\p{sc=Hebrew}\p{sc=Arabic}\p{sc=Syriac}\p{sc=Thaana}\p{sc=Nko}]/u;
const FIRST_LETTER = /[\p{L}\u200e\u200f]/u;
/** A fast first test: includes all those scripts, and little else. */
const MAY_BE_RIGHT_TO_LEFT = /[\u200f\u0590-\u08ff\ufb1d-\ufefc]/;

/** Whether any of its letters run from right to left. */
export const hasRightToLeft = (text: string): boolean => MAY_BE_RIGHT_TO_LEFT.test(text);

/** Whether a line runs from right to left: its first letter decides. */
export const isRightToLeft = (line: string): boolean =>
  MAY_BE_RIGHT_TO_LEFT.test(line) && RIGHT_TO_LEFT.test(FIRST_LETTER.exec(line)?.[0] ?? '');

/** Returns a function for the lines that a text was wrapped to. It marks those that would not run in the text's direction. */
export function directionMarker(text: string): (line: string) => string {
  if (!hasRightToLeft(text)) return (line) => line;
  const isFromTheRight = isRightToLeft(text);
  const mark = isFromTheRight ? MARKS.fromTheRight : MARKS.fromTheLeft;
  return (line) => (isRightToLeft(line) === isFromTheRight ? line : mark + line);
}
