import { describe, expect, it } from 'vitest';
import { pointsText } from '../testing/pathText.ts';
import { Bezier } from './bezier.ts';
import { Point } from './point.ts';
import { Rect } from './rect.ts';

function curve(start: Point, end: Point): Bezier {
  const bezier = new Bezier();
  bezier.startPoint = start;
  bezier.endPoint = end;
  bezier.recalculate();
  return bezier;
}

const at = (x: number, y: number) => new Point(x, y);

describe('Bezier', () => {
  it('bulges to the left of its direction, by default', () => {
    const right = curve(at(0, 0), at(100, 0));
    expect(pointsText([right.controlPoint1, right.controlPoint2])).toBe('0,-250 100,-250');
    const left = curve(at(100, 0), at(0, 0));
    expect(pointsText([left.controlPoint1, left.controlPoint2])).toBe('100,250 0,250');
    expect(Bezier.lineAngle(at(100, 0), at(0, 0))).toBe(-Math.PI);
  });

  it('keeps its shape when an end moves', () => {
    const bezier = curve(at(0, 0), at(100, 0));
    bezier.endPoint = at(0, 100);
    bezier.recalculate();
    expect(pointsText([bezier.controlPoint1, bezier.controlPoint2])).toBe('250,0 250,100');
  });

  it.each([
    [1, true, at(33, -70)],
    [2, true, at(-20, 45)],
    [2, false, at(300, 7)],
  ])('puts control point %i where it is dragged (line angle: %s)', (cp, calcLineAngle, point) => {
    const bezier = curve(at(10, 20), at(-90, 75));
    const angle = bezier.setControlPoint(cp, point, calcLineAngle);
    bezier.recalculate(angle);
    expect(bezier.getControlPoint(cp).equals(point)).toBe(true);
  });

  it('keeps a control point in place when its end moves from a centre to the outline', () => {
    const bezier = curve(at(0, 0), at(100, 0));
    const angle = bezier.setControlPoint(1, at(0, -80), true);
    bezier.startPoint = at(0, -20);
    bezier.updateOffset(1, at(0, 0));
    bezier.recalculate(angle);
    expect(pointsText([bezier.controlPoint1])).toBe('0,-80');
  });

  it('refuses control points that do not exist, and falls back to the default offset', () => {
    const bezier = curve(at(0, 0), at(100, 0));
    expect(bezier.setControlPoint(3, at(5, 5), true)).toBeNull();
    expect(bezier.setOffset(3, null)).toBe(false);
    bezier.setControlPoint(1, at(5, 5), true);
    expect(bezier.setOffset(1, null)).toBe(true);
    expect(String(bezier.controlOffset1)).toBe('1570,250');
  });

  it('is hit at the first chord near enough, strictly', () => {
    const bezier = curve(at(0, 0), at(300, 0));
    bezier.controlPoint1 = at(100, 0);
    bezier.controlPoint2 = at(200, 0);
    // The chord from 147 to 150 comes before the one that starts right at the pointer.
    expect(bezier.closestHit(at(150, 4.9), 5)?.x).toBeCloseTo(148.5);
    expect(bezier.closestHit(at(150, 5), 5)).toBeNull();
    expect(pointsText([bezier.getFirstPointIn(new Rect(29, -1, 50, 2)) ?? at(0, 0)])).toBe('30,0');
    const spot = new Bezier();
    spot.controlPoint1 = spot.controlPoint2 = at(0, 0);
    expect(spot.closestHit(at(3, 0), 5)).toEqual(at(0, 0));
  });

  it('gives its handles to a pointer within 10, the first one first', () => {
    const bezier = new Bezier();
    bezier.controlPoint1 = at(0, 0);
    bezier.controlPoint2 = at(5, 0);
    expect([at(-10, 0), at(10, 0), at(14, 0), at(16, 0)].map((p) => bezier.controlPointAt(p))).toEqual([
      1, 1, 2, 0,
    ]);
  });
});
