/*
 * Compares the closed ring of corners around a line of text, rounded to whole units, for several
 * alignments, baselines and turns.
 */
import { expect, it } from 'vitest';
import { Point } from '../foundation/geometry/point.ts';
import { TextRect } from './textRect.ts';

// Last row: the corner (0, -12), turned by 30 degrees, lands on (6, -10.39) and rounds to 6,-10.
it.each([
  [10, 20, 0, 'left', 'bottom', 30, 12, '10,8 40,8 40,20 10,20 10,8'],
  [0, 0, 0, 'end', 'top', 30, 12, '-30,12 0,12 0,0 -30,0 -30,12'],
  [0, 0, Math.PI / 2, 'center', 'middle', 40, 10, '5,-20 5,20 -5,20 -5,-20 5,-20'],
  [0, 0, Math.PI / 2, 'justify', 'alphabetic', 40, 10, '5,-20 5,20 -5,20 -5,-20 5,-20'],
  [0, 0, Math.PI / 6, 'start', 'bottom', 30, 12, '6,-10 32,5 26,15 0,0 6,-10'],
])('at (%d, %d) turned by %d, %s and %s', (x, y, angle, align, baseline, width, height, ring) => {
  const corners = TextRect.create(new Point(x, y), angle, align, baseline, width, height);
  expect(corners.map((p) => `${Math.round(p.x)},${Math.round(p.y)}`).join(' ')).toBe(ring);
});
