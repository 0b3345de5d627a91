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
  const endLine = (line: TextLine) => {
    lines.push(line);
    allowed = Math.max(allowed, line.width);
  };
  for (const piece of pieces) {
    const [first = '', ...others] = piece.split(' ');
    let line = { text: first, width: widthOf(first) };
    for (const word of others) {
      const width = widthOf(word);
      const longer = line.width + space + width;
      if (longer > allowed) {
        endLine(line);
        line = { text: word, width };
      } else line = { text: `${line.text} ${word}`, width: longer };
    }
    endLine(line);
  }
  return lines;
}
