const FROM_THE_RIGHT = /[\p{sc=Hebrew}\p{sc=Arabic}\p{sc=Syriac}\p{sc=Thaana}\p{sc=Nko}]/u;
const FIRST_LETTER = /\p{L}/u;
/** All those scripts, and little else: most texts need no closer look. */
const MAY_BE = /[\u0590-\u08ff\ufb1d-\ufefc]/;

/** Whether any of its letters run from right to left. */
export const hasRightToLeft = (text: string): boolean => MAY_BE.test(text);

/** Whether a line runs from right to left: its first letter decides. */
export const isRightToLeft = (line: string): boolean =>
  MAY_BE.test(line) && FROM_THE_RIGHT.test(FIRST_LETTER.exec(line)?.[0] ?? '');
