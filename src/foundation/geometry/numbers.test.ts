/*
 * Swaps `random.next` for a fixed draw, 0 or just below 1, to check number and point helpers at
 * the ends of their ranges. The swap is undone after each test. `randomPointLeftFirst` remembers
 * its first call in module state, so no earlier test here may call it.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { random } from '../random.ts';
import {
  parseBool,
  parseOptionalInt,
  pointOnEllipse,
  randomBelow,
  randomBetween,
  randomPoint,
  randomPointLeftFirst,
  randomUpTo,
} from './numbers.ts';
import { Point } from './point.ts';

const real = random.next;
afterEach(() => {
  random.next = real;
});

describe('random numbers and places', () => {
  it('draws whole numbers with both ends as told', () => {
    // 0.999999 · 6 floors to 5, 0.999999 · 5 to 4, and 3 + 4 gives 7.
    random.next = () => 0.999999;
    expect([randomUpTo(5), randomBelow(5), randomBetween(3, 7)]).toEqual([5, 4, 7]);
    random.next = () => 0;
    expect([randomUpTo(5), randomBelow(5), randomBetween(3, 7)]).toEqual([0, 0, 3]);
  });

  it('draws points around the origin', () => {
    random.next = () => 0;
    expect(randomPoint()).toEqual(new Point(-2000, -1500));
    expect(randomPoint(10)).toEqual(new Point(-5, -5));
  });

  it('places the first point on a circle to the left', () => {
    random.next = () => 0;
    // The sine of Math.PI is not quite 0, hence the tolerant `equals`; the next point, at 0
    // degrees, comes out exact.
    expect(randomPointLeftFirst(new Point(100, 100), 400).equals(new Point(-300, 100))).toBe(true);
    expect(randomPointLeftFirst(new Point(100, 100), 400)).toEqual(new Point(500, 100));
  });

  // At 45 degrees the distance is 5000 / √6250 ≈ 63.25, and 63.25 · 0.7071 gives 44.72 on both
  // axes.
  it.each([
    [0, 100, 0],
    [Math.PI, -100, 0],
    [Math.PI / 4, 44.72, 44.72],
    [(3 * Math.PI) / 4, -44.72, 44.72],
    [-Math.PI / 2, 0, -50],
    [-Math.PI * 0.75 - 2 * Math.PI, -44.72, -44.72],
  ])('finds the point of an ellipse at %d', (angle, x, y) => {
    const point = pointOnEllipse(100, 50, angle);
    expect(point.x).toBeCloseTo(x, 2);
    expect(point.y).toBeCloseTo(y, 2);
  });
});

it('reads stored flags and numbers', () => {
  expect(['TRUE', 'true', '1', ' true', '', null].map(parseBool)).toEqual([
    true,
    true,
    false,
    false,
    false,
    false,
  ]);
  expect([null, '', '12.5', 7].map(parseOptionalInt)).toEqual([undefined, Number.NaN, 12, 7]);
});
