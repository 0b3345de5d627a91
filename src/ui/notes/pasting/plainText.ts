/** Text without any format, such as a terminal's: it keeps its lines and their indentation. */
import { make } from '../../dom.ts';

const HARD = '\u00a0';

/** Browsers show one blank where several stand, and none at the beginning of a line. */
const hardenSpaces = (line: string): string =>
  line.replaceAll('\t', '    ').replace(/^ /, HARD).replace(/ {2}/g, ` ${HARD}`);

export const linesOf = (text: string): string[] => text.split(/\r\n?|\n/);

export const keepSpaces = (text: string): Node[] =>
  linesOf(text).flatMap((line, at) => [...(at > 0 ? [make('br')] : []), new Text(hardenSpaces(line))]);

const ADDRESS = /^https?:\/\/\S+$/i;

/** Empty lines separate paragraphs, as in mails. */
export function fromPlainText(text: string): HTMLElement[] {
  const whole = text.replace(/^([ \t]*\r?\n)+|\s+$/g, '');
  if (ADDRESS.test(whole)) return [make('p', '', Object.assign(make('a', '', whole), { href: whole }))];
  const paragraphs = whole.split(/(?:\r\n?|\n)(?:[ \t]*(?:\r\n?|\n))+/);
  return paragraphs.map((paragraph) => make('p', '', ...keepSpaces(paragraph)));
}
