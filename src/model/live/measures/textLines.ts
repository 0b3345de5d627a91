export interface TextLine {
  readonly text: string;
  readonly width: number;
}

const LINE_BREAK = /\r\n|\r|\n/;

/**
 * Breaks a text at its line breaks, and between words where a line would grow wider than allowed. Words are never cut:
 * one that is too wide on its own lets the lines after it grow as wide. Below a width of 1 nothing is wrapped.
 */
export function getTextLines(text: string, maxWidth: number, widthOf: (text: string) => number): TextLine[] {
  const pieces = text.split(LINE_BREAK);
  if (maxWidth < 1) return pieces.map((piece) => ({ text: piece, width: widthOf(piece) }));
  const space = text.includes(' ') ? widthOf(' ') : 0;
  const lines: TextLine[] = [];
  let allowed = maxWidth;
  for (const piece of pieces) {
    const [first = '', ...others] = piece.split(' ');
    let line = { start: 0, end: first.length, width: widthOf(first) };
    const endLine = () => {
      lines.push({ text: piece.slice(line.start, line.end), width: line.width });
      allowed = Math.max(allowed, line.width);
    };
    for (const word of others) {
      const [start, width] = [line.end + 1, widthOf(word)];
      const end = start + word.length;
      const longer = line.width + space + width;
      if (longer > allowed) {
        endLine();
        line = { start, end, width };
      } else line = { start: line.start, end, width: longer };
    }
    endLine();
  }
  return lines;
}
