/** White signs that say what a coloured dot or ring does. Their measures are relative to the size of the sign. */
import type { MapPoint } from '../../foundation/geometry/point.ts';
import type { Pen } from '../canvas/pen.ts';

interface Sign {
  readonly lines?: readonly (readonly [x1: number, y1: number, x2: number, y2: number])[];
  readonly circles?: readonly (readonly [x: number, y: number, radius: number])[];
}

const WHITE = '#FFFFFF';
const LINE = 0.13;

/** Two topics with a line between them. */
export const HANG: Sign = {
  lines: [[-0.2, 0, 0.2, 0]],
  circles: [
    [-0.38, 0, 0.15],
    [0.38, 0, 0.15],
  ],
};

/** Two topics beside each other, and no line between them. */
export const BESIDE: Sign = {
  circles: [
    [-0.28, 0, 0.15],
    [0.28, 0, 0.15],
  ],
};

/** Scissors. */
export const CUT: Sign = {
  lines: [
    [-0.17, 0.2, 0.45, -0.3],
    [-0.17, -0.2, 0.45, 0.3],
  ],
  circles: [
    [-0.3, 0.3, 0.15],
    [-0.3, -0.3, 0.15],
  ],
};

export function drawSign(
  pen: Pen,
  { lines = [], circles = [] }: Sign,
  { x, y }: MapPoint,
  size: number,
): void {
  pen.resetAlpha();
  pen.setCap('round');
  for (const [x1, y1, x2, y2] of lines)
    pen.strokeLine(x + x1 * size, y + y1 * size, x + x2 * size, y + y2 * size, WHITE, LINE * size);
  for (const [dx, dy, radius] of circles)
    pen.strokeCircle(x + dx * size, y + dy * size, radius * size, WHITE, LINE * size);
  pen.setCap();
}
