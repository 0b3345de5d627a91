/*
 * Checks rectangles, padding texts and thicknesses, mostly by comparing whole objects with
 * `toEqual`. Rectangles change in place, so several tests carry one through a chain of steps, and
 * each expectation there depends on the steps before it.
 */
import { describe, expect, it } from 'vitest';
import { Point, Size } from './point.ts';
import { pad, Rect } from './rect.ts';
import { Thickness } from './thickness.ts';

/**
 * A function rather than a shared constant, so that no test can alter the rectangle of another.
 */
const ten = () => new Rect(0, 0, 10, 10);

// The `toEqual` checks below mean something only while this holds: they must be able to see the
// fields.
it('tests tell different rectangles and sizes apart', () => {
  expect(ten()).not.toEqual(new Rect(0, 0, 10, 11));
  expect(new Size(10, 10)).not.toEqual(new Size(10, 11));
});

describe('Rect', () => {
  it('orders its corners and keeps its size at 0 or above', () => {
    expect(Rect.ofEdges(10, 0, 0, 10)).toEqual(ten());
    expect(Rect.around(new Point(3, 0), new Point(0, 4), new Point(10, 10), new Point(5, 5))).toEqual(ten());
    expect(new Rect(5, 5, -3, 4)).toEqual(Rect.at(new Point(5, 5), new Size(0, 4)));
  });

  it('moves by its position and centre and resizes from its top left corner', () => {
    const rect = ten();
    rect.x = 20;
    expect(rect).toEqual(new Rect(20, 0, 10, 10));
    rect.width = -5;
    expect(rect).toEqual(new Rect(20, 0, 0, 10));
    rect.setSize(new Size(4, 6));
    // Needs the new size first: half of 4 by 6 puts the top left corner at (-2, -3).
    rect.setCenter(new Point(0, 0));
    expect(rect.toString()).toBe('-2,-3:2,3');
    expect(rect.corners.join(' ')).toBe('-2,3 -2,-3 2,-3 2,3');
  });

  it('meets others at their edges', () => {
    const touching = new Rect(10, 0, 10, 10);
    expect(ten().contains(new Point(10, 5))).toBe(true);
    expect(ten().isIntersecting(touching)).toBe(true);
    expect(ten().isIntersecting(new Rect(10.1, 0, 1, 1))).toBe(false);
    touching.clipTo(ten());
    // A shared edge leaves a rectangle without width in its place; only sides that have passed
    // each other, as in the next clip, reset it to the origin.
    expect(touching).toEqual(new Rect(10, 0, 0, 10));
    touching.clipTo(new Rect(20, 20, 10, 10));
    expect(touching).toEqual(new Rect());
  });

  it('grows to hold points and rectangles', () => {
    // The empty rectangle counts as a point at the origin, so the origin stays inside whatever is
    // included.
    const rect = Rect.empty;
    rect.include(new Point(10, -5));
    rect.include(new Rect(-1, 0, 2, 20));
    expect(rect).toEqual(Rect.ofEdges(-1, -5, 10, 20));
    expect(new Rect(5, 5).isEmpty).toBe(false);
  });

  it('takes margins, also past its own middle', () => {
    // The left side moves to 8 and the right one to 2, and `ofEdges` puts them in order.
    expect(ten().shrunkBy(8)).toEqual(Rect.ofEdges(2, 2, 8, 8));
    const margin = new Thickness(1, 2, 3, 4);
    expect(ten().grownBy(margin)).toEqual(Rect.ofEdges(-1, -2, 13, 14));
    expect(ten().grownBy(margin).shrunkBy(margin)).toEqual(ten());
    expect(Rect.ofEdges(0.5, -0.7, 10.2, 1.9).toString()).toBe('0,0:10,1');
  });
});

// With '60' the corner moves to (60, 60) while the width, 100 - 120, stops at 0; unlike in
// `shrunkBy`, the sides do not change places. The space in '1, 2,3,4' makes the whole text
// invalid.
it.each([
  ['10', '10,10:90,40'],
  ['0,0,18,0', '0,0:82,50'],
  ['-5', '-5,-5:105,55'],
  ['60', '60,60:60,60'],
  ['10,10', '0,0:100,50'],
  ['1, 2,3,4', '0,0:100,50'],
  [undefined, '0,0:100,50'],
])('a padding of %j', (padding, text) => {
  expect(pad(new Rect(0, 0, 100, 50), padding).toString()).toBe(text);
});

it('compares thicknesses exactly', () => {
  expect(new Thickness(Number.NaN, 1, 2, 3).equals(new Thickness(Number.NaN, 1, 2, 3))).toBe(true);
  expect(new Thickness(1).equals(new Thickness(1, 1, 1, 1.0001))).toBe(false);
  // `isUniform` tolerates the difference of 0.0001 that `equals` rejects.
  expect(new Thickness(1, 1, 1, 1.0001).isUniform).toBe(true);
  expect(new Thickness(5).size).toEqual(new Size(10, 10));
});
