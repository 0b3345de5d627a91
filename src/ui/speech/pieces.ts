/** How much a voice gets at a time: longer texts fit into no address, and some voices break off. */
const MAX_LENGTH = 1000;

/** Ends at a space, where there is one. */
const PART = new RegExp(`.{1,${MAX_LENGTH}}(?:\\s|$)|.{1,${MAX_LENGTH}}`, 'gsu');

const cut = (line: string) => (line.length <= MAX_LENGTH ? [line] : (line.match(PART) ?? []));

/** Divides a text into pieces of as many whole lines as fit. Only a line that is too long is divided itself. */
export function piecesOf(text: string): string[] {
  const pieces: string[] = [];
  for (const line of (text.match(/[^\n]*\n|[^\n]+$/g) ?? []).flatMap(cut)) {
    const last = pieces.at(-1);
    if (last !== undefined && last.length + line.length <= MAX_LENGTH)
      pieces[pieces.length - 1] = last + line;
    else pieces.push(line);
  }
  return pieces;
}
