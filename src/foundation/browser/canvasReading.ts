/** To prevent tracking, some browsers return invented pixels when a page reads a canvas. This finds out whether they do. */

const COLORS = [
  [255, 0, 0],
  [0, 128, 0],
  [0, 0, 255],
  [200, 100, 50],
] as const;

/** Some browsers change each colour by less than this, which nobody sees. */
const UNSEEN = 8;

/** Not cached, since the user may allow it while the page is open. */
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
