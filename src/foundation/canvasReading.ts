/** Some browsers protect people from being recognised, and answer with invented pixels when a page reads what it has drawn. */

const COLORS = [
  [255, 0, 0],
  [0, 128, 0],
  [0, 0, 255],
  [200, 100, 50],
] as const;

/** Others change each colour so little that nobody sees it. */
const UNSEEN = 8;

/** Whoever has allowed it meanwhile need not load the page again. */
export function canReadCanvas(): boolean {
  const canvas = document.createElement('canvas');
  const pen = canvas.getContext('2d');
  for (const [at, color] of COLORS.entries()) {
    if (pen) pen.fillStyle = `rgb(${color})`;
    pen?.fillRect(at, 0, 1, 1);
  }
  const { data } = pen?.getImageData(0, 0, COLORS.length, 1) ?? { data: [] };
  return COLORS.every((color, at) =>
    color.every((value, channel) => Math.abs(value - (data[4 * at + channel] ?? 0)) < UNSEEN),
  );
}

/** Its message is for the user, in whole sentences. */
export class UnreadableCanvas extends Error {
  constructor() {
    super(
      'To protect you from being tracked, your browser lets no page make pictures. You may be able to allow it beside the address of this page.',
    );
  }
}
