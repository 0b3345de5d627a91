/*
 * Checks easing, colour and view matrix calculations against numbers worked out by hand. Nearly
 * all cases call functions directly, passing elapsed time and duration as plain arguments, so they
 * need no clock. The last case runs a real animation on a hand-driven frame loop and collects the
 * matrices it shows.
 */
import { describe, expect, it } from 'vitest';
import { HSLColor } from '../foundation/colors/colors.ts';
import * as EasingEquations from '../foundation/easing.ts';
import { Matrix } from '../foundation/geometry/matrix.ts';
import { Point } from '../foundation/geometry/point.ts';
import { interpolatedColor } from './colorTween.ts';
import { fakeLoop } from './testing/fakeFrames.ts';
import { pointBy } from './tweens.ts';
import {
  animateMatrix,
  interpolated,
  parallaxByFactor,
  resetAt,
  rotatedAt,
  scaledAndMoved,
  scaledAt,
  valuesOf,
} from './viewMatrix.ts';

it.each([
  ['back', EasingEquations.backEaseOut, 110],
  ['elastic', EasingEquations.elasticEaseOut, 137],
])('flicks %s beyond the target and rests on it', (_name, ease, farthest) => {
  const between = pointBy(ease);
  // One sample for each millisecond from 0 to 100. The way is 100 long too, so x reads as a
  // percentage and a farthest value of 110 means 10 % beyond the target.
  const xs = Array.from({ length: 101 }, (_, ms) => between(new Point(), new Point(100, 0), ms, 100).x);
  expect(Math.round(Math.max(...xs))).toBe(farthest);
  expect(xs.at(-1)).toBeCloseTo(100);
});

describe('colours', () => {
  const BLACK = new HSLColor(0, 0, 0);
  const RED = new HSLColor(0, 1, 0.5);
  const WHITE = new HSLColor(0, 0, 1);

  // With black at just one end, white takes its place: black to red starts at luminosity 1, not 0,
  // and is halfway to red's 0.5 at 150 ms, which gives 0.75.
  it.each([
    ['black to red', BLACK, RED, 0, 1],
    ['black to red', BLACK, RED, 150, 0.75],
    ['red to black', RED, BLACK, 150, 0.75],
    ['red to black', RED, BLACK, 300, 1],
    ['black to black', BLACK, BLACK, 150, 0.5],
    ['red to white', RED, WHITE, 200, 1],
  ])('goes through white from %s', (_name, from, to, ms, luminosity) => {
    expect(interpolatedColor(from, to, ms, 300).luminosity).toBeCloseTo(luminosity);
  });
});

describe('view matrices', () => {
  it('takes a view apart', () => {
    // The offset is the place minus the scaled centre: 400 - 2 * 10 = 380 and 300 - 2 * 20 = 260.
    const values = valuesOf(resetAt(new Point(400, 300), new Point(10, 20), 2));
    expect(values).toEqual({ translation: new Point(380, 260), scaleX: 2, scaleY: 2, rotation: 0 });
    expect(valuesOf(Matrix.identity.rotate(0.5)).rotation).toBeCloseTo(0.5);
    const turned = rotatedAt(resetAt(new Point(), new Point(), 3), new Point(), 0.5);
    expect(valuesOf(turned).rotation).toBeCloseTo(-0.5);
    // Turning leaves m11 at 3 * cos 0.5, about 2.63; the scale is the length of (m11, m12), so it
    // is still 3.
    expect(scaledAndMoved(valuesOf(turned)).m11).toBeCloseTo(3);
  });

  it('keeps the centre in place while it turns or scales', () => {
    const center = new Point(7, -3);
    const start = resetAt(new Point(400, 300), new Point(10, 20), 2);
    for (const moved of [rotatedAt(start, center, 1), scaledAt(start, center, 4)]) {
      // The centre is in map units, and both matrices must leave it at (394, 254) on the page.
      expect(moved.transform(center).equals(start.transform(center))).toBe(true);
    }
  });

  it('moves a parallax background against the map, and not at rest', () => {
    const rest = new Point(400, 300);
    const values = { translation: new Point(500, 300), scaleX: 2, scaleY: 2, rotation: Math.PI / 2 };
    // Moved 100 to the right at scale 2: -0.25 * 100 / 2 = -12.5 along x, which the turn back by a
    // quarter puts on y as 12.5.
    expect(parallaxByFactor(values, rest).equals(new Point(0, 12.5))).toBe(true);
    expect(parallaxByFactor({ ...values, translation: rest }, rest).length).toBe(0);
  });

  it('glides to the last matrix, also when cut short', () => {
    const { loop, frames } = fakeLoop();
    const to = new Matrix(3, 0, 0, 3, 10, 10);
    const shown: Matrix[] = [];
    animateMatrix(loop, Matrix.identity, to, (matrix) => shown.push(matrix));
    // A single frame at 150 ms, half of the default 300, where the easing is at exactly 0.5.
    // Shorter steps would make the first matrix an earlier one.
    frames.run(150, 150);
    expect(shown[0]?.equals(interpolated(Matrix.identity, to, 0.5))).toBe(true);
    // No further frame runs here, so the last matrix has to come from the ending itself.
    loop.animation.end();
    expect(shown.at(-1)?.equals(to)).toBe(true);
  });
});
