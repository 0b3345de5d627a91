/*
 * Checks how transforms combine, map points, invert and print. Most cases depend on order: a plain
 * call acts after what the matrix already does, and one named with prepend acts before it.
 * Expected places are small enough to follow by hand.
 */
import { describe, expect, it } from 'vitest';
import { Matrix } from './matrix.ts';
import { Point } from './point.ts';

/**
 * Each chain below counts on starting from an untouched identity.
 */
const identity = () => Matrix.identity;

describe('Matrix', () => {
  // The first two rows differ only in order: (0 + 10) * 2 = 20 against 0 * 2 + 10 = 10. Likewise
  // `rotateAtPrepend` first takes 5,0 to 5,10, and the scale then doubles that to 10,20.
  it.each([
    ['append', identity().translate(10, 0).scale(2, 2), [0, 0], [20, 0]],
    ['prepend', identity().translate(10, 0).scalePrepend(2, 2), [0, 0], [10, 0]],
    ['scale about a point', identity().scaleAt(2, 2, 10, 10), [11, 10], [12, 10]],
    ['turn clockwise on screen', identity().rotate(Math.PI / 2), [1, 0], [0, 1]],
    ['turn about a point', identity().rotateAt(Math.PI, 5, 5), [5, 0], [5, 10]],
    ['turn about a point first', identity().scale(2, 2).rotateAtPrepend(Math.PI, 5, 5), [5, 0], [10, 20]],
    ['scale about a point first', identity().translate(1, 1).scaleAtPrepend(3, 3, 5, 5), [6, 5], [9, 6]],
    ['skew', identity().skew(Math.PI / 4, 0), [0, 2], [2, 2]],
    [
      'skew first',
      identity()
        .scale(3, 1)
        .skewPrepend(0, Math.PI / 4),
      [2, 0],
      [6, 2],
    ],
    ['first first', Matrix.multiply(identity().scale(2, 2), identity().translate(1, 0)), [1, 1], [3, 2]],
  ])('%s', (_, matrix, [x, y], [mappedX = 0, mappedY = 0]) => {
    const mapped = matrix.transform(new Point(x, y));
    expect(mapped.x).toBeCloseTo(mappedX);
    expect(mapped.y).toBeCloseTo(mappedY);
  });

  it('maps single points and whole lists alike', () => {
    const matrix = identity().scale(2, 2).translate(1, 0);
    const points = [new Point(1, 1), new Point(0, 3)];
    // A list is changed in place, so the result is read from `points` itself.
    matrix.transform(points);
    expect(points).toEqual([new Point(3, 2), new Point(1, 6)]);
    expect(Matrix.multiply(new Point(1, 1), matrix)).toEqual(points[0]);
  });

  it('prepends what it is given', () => {
    // These two don't commute, so a mixed-up order would show.
    const first = new Matrix(1, 2, 3, 4, 5, 6);
    const then = new Matrix(2, 1, 0, 3, 7, 8);
    expect(then.getCopy().prepend(first)).toEqual(first.getCopy().append(then));
  });

  it('inverts, or leaves itself alone and says why not', () => {
    const matrix = new Matrix(2, 1, 3, 4, 5, 6);
    const back = matrix
      .getCopy()
      .invert()
      .transform(matrix.transform(new Point(7, 8)));
    expect(back.equals(new Point(7, 8))).toBe(true);
    // The determinant is 1 * 4 - 2 * 2 = 0, so there is no way back.
    const flat = new Matrix(1, 2, 2, 4, 0, 0);
    expect(() => flat.invert()).toThrow('Transform is not invertible.');
    expect(flat).toEqual(new Matrix(1, 2, 2, 4, 0, 0));
    // A tiny determinant, here 1e-18, must still count as invertible.
    expect(new Matrix(1e-9, 0, 0, 1e-9, 0, 0).hasInverse).toBe(true);
  });

  it('writes its numbers as short as they can be', () => {
    expect(identity().toString()).toBe('Identity');
    expect(identity().toCssString()).toBe('1,0,0,1,0,0');
    expect(identity().translate(10, 1e-7).toString()).toBe('1,0,0,1,10,1e-7');
    expect(new Matrix(2, 0, 0, 2, 0, 0).invert().toString()).toBe('0.5,0,0,0.5,0,0');
  });
});
