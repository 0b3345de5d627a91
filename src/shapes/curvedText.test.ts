import { describe, expect, it } from 'vitest';
import { Bezier } from '../foundation/geometry/bezier.ts';
import { Point } from '../foundation/geometry/point.ts';
import { pointsText } from '../foundation/testing/pathText.ts';
import { CurvedText } from './curvedText.ts';

const line = new Bezier();
line.controlPoint1 = new Point(100, 0);
line.controlPoint2 = new Point(200, 0);
line.endPoint = new Point(300, 0);

describe('CurvedText', () => {
  it.each([
    ['in the middle', true, [0, 40, 70, 100], '100,0 140,0 170,0 200,0'],
    ['from the end', false, [0, 40, 70, 100], '200,0 160,0 130,0 100,0'],
    ['from the first end, when it is too long', true, [0, 100, 200, 300, 400], '0,0 100,0 200,0 300,0 400,0'],
    ['the same from the end', false, [0, 100, 200, 300, 400], '300,0 200,0 100,0 0,0 -100,0'],
    ['exactly as long as the curve', true, [0, 150, 300], '0,0 150,0 300,0'],
  ])('lays text %s', (_name, forward, widths, points) => {
    const text = new CurvedText(line, forward, widths);
    expect(pointsText(text.points)).toBe(points);
    for (const angle of text.angles) expect(Math.cos(angle)).toBeCloseTo(forward ? 1 : -1);
  });

  it('rings the letters on the side where they stand', () => {
    expect(pointsText(new CurvedText(line, true, [0, 40, 70, 100]).polygon(10))).toBe(
      '100,0 140,0 170,0 200,0 200,-10 170,-10 140,-10 100,-10',
    );
    expect(pointsText(new CurvedText(line, false, [0, 40, 70, 100]).polygon(10))).toBe(
      '200,0 160,0 130,0 100,0 100,-10 130,-10 160,-10 200,-10',
    );
  });

  it('spaces letters by length, not by the curve parameter, and turns each along its chord', () => {
    const arc = new Bezier();
    arc.controlPoint1 = new Point(0, -300);
    arc.controlPoint2 = new Point(20, -300);
    arc.endPoint = new Point(300, 0);
    const text = new CurvedText(arc, true, [0, 20, 40, 60]);
    const [a, b, c, d] = text.points;
    if (!a || !b || !c || !d) throw new Error('four points');
    for (const step of [a.distanceTo(b), b.distanceTo(c), c.distanceTo(d)]) expect(step).toBeCloseTo(20, 0);
    expect(text.angles[1]).toBeCloseTo(b.angle(c));
  });
});
