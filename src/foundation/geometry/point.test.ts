/*
 * Checks points, polar points and sizes as text and as values. Texts hold whole numbers only, so a
 * trip through text loses precision, and `equals` with its tolerance makes up for part of that.
 * `toEqual` stands where the numbers must be exact, `toBe` where the very same object must come
 * back. NaN marks what could not be read, undefined what was absent.
 */
import { describe, expect, it } from 'vitest';
import { sameValue } from './coordinates.ts';
import { type MapPoint, type PagePoint, Point, PolarPoint, Size } from './point.ts';

describe('text forms', () => {
  it.each([
    [new Point(3.7, -3.7), '3,-3'],
    [new Point(Number.NaN, -0.3), '0,0'],
    [new Point(2 ** 32 + 5, Number.POSITIVE_INFINITY), '5,0'],
    // Calculating ends a hair below the whole numbers.
    [new Point(4.35 * 100, -4.35 * 100), '435,-435'],
    [new PolarPoint(1.005, 250), '1005,250'],
    [new PolarPoint(Math.PI / 2, 250), '1570,250'],
    [new PolarPoint(-Math.PI / 2, 75), '-1570,75'],
    [new PolarPoint(), '0,300'],
    [new Size(100.9, -5), '100,0'],
  ])('%# writes %s', (value, text) => {
    expect(value.toString()).toBe(text);
  });

  // Only a missing second piece becomes 0: the empty text still yields one empty piece, so x is
  // NaN and y is 0. Pieces after the second are ignored.
  it.each([
    ['12.7,-3.9', 12, -3],
    ['5', 5, 0],
    [' 7, 8', 7, 8],
    ['1,2,3', 1, 2],
    ['0x10,-0x10', 16, -16],
    ['5px,a', 5, Number.NaN],
    ['', Number.NaN, 0],
  ])('reads the point %j', (text, x, y) => {
    expect(Point.parse(text)).toEqual(new Point(x, y));
  });

  it('reads polar points and sizes', () => {
    expect(PolarPoint.parse('1570,250')).toEqual(new PolarPoint(1.57, 250));
    // Reading gives 1.57, about 0.0008 short of a quarter turn and so still within the tolerance
    // of 0.001.
    expect(PolarPoint.parse('1570,250').equals(new PolarPoint(Math.PI / 2, 250))).toBe(true);
    expect(PolarPoint.parse('1570').distance).toBeNaN();
    expect(Size.parse('-20,30')).toEqual(new Size(0, 30));
    // The clamp to 0 does not hide an unreadable number, since Math.max(0, NaN) is NaN; `tryParse`
    // relies on that.
    expect(Size.parse('100').height).toBeNaN();
  });

  it('tells absent texts from unreadable ones', () => {
    expect(Point.parseOptional('')).toBeUndefined();
    expect(Point.parseOptional(null)).toBeUndefined();
    expect(Size.parseOptional('a,b')?.width).toBeNaN();
    for (const text of ['', '100', 'a,b']) expect(Size.tryParse(text)).toBeUndefined();
    expect(Size.tryParse('4,3')).toEqual(new Size(4, 3));
  });
});

describe('values', () => {
  it('compares within 0.001, absent values included', () => {
    expect(new Point().equals(new Point(0.001, 0))).toBe(true);
    expect(new Point().equals(new Point(0.002, 0))).toBe(false);
    expect(sameValue<Point>(null, undefined)).toBe(true);
    expect(sameValue(undefined, new Point())).toBe(false);
    expect(sameValue(new Point(1, 2), new Point(1, 2))).toBe(true);
    expect(new Size(0.0005, 0).isEmpty).toBe(true);
    expect(new Size(0.002, 0).isEmpty).toBe(false);
  });

  it('keeps sizes at 0 or above', () => {
    expect(new Size(3, 3).minus(new Size(5, 1))).toEqual(new Size(0, 2));
    // 10 + 2 · -6 is -2 on both axes, which the constructor raises to 0.
    expect(new Size(10, 10).grownBy(-6)).toEqual(new Size());
    expect(new Point(-1, 5).toSize()).toEqual(new Size(0, 5));
  });

  it('picks by x, the second for the largest and the first for the smallest on a tie', () => {
    const [a, b] = [new Point(1, 1), new Point(1, 2)];
    expect(Point.maxByX(a, b)).toBe(b);
    expect(Point.minByX(a, b)).toBe(a);
  });

  it('measures angles and turns in place', () => {
    expect(new Point(1, 1).angle(new Point(1, 5))).toBeCloseTo(Math.PI / 2);
    // The difference is not brought back into one turn: nearly π minus nearly -π gives about
    // 6.281, not a small negative angle.
    expect(new Point().angle(new Point(-1, 0.001), new Point(-1, -0.001))).toBeCloseTo(2 * Math.PI, 2);
    expect(new Point(3, 4).insideCircle(new Point(), 5)).toBe(true);
    const polar = new PolarPoint(0, 10);
    // `turnBy` changes `polar` itself, so the lines below see the quarter turn.
    expect(polar.turnBy(Math.PI / 2)).toBe(polar);
    expect(polar.toPoint().equals(new Point(0, 10))).toBe(true);
    expect(polar.toPoint().toPolarPoint().equals(polar)).toBe(true);
  });

  it('keeps points of different spaces apart at compile time', () => {
    const onMap: MapPoint = new Point(1, 2);
    // @ts-expect-error a point of the map is none of the page
    const onPage: PagePoint = onMap;
    // At run time both names hold one object, so this line passes regardless; the separation is
    // checked by the type checker, which reports the directive above as unused if the assignment
    // ever compiles.
    expect(onPage).toBe(onMap);
  });
});
