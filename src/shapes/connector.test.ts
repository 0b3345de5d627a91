import { describe, expect, it } from 'vitest';
import { Bezier } from '../foundation/geometry/bezier.ts';
import { Point } from '../foundation/geometry/point.ts';
import { pointsText } from '../foundation/testing/pathText.ts';
import { drawnRunEnd, firstRunEnd, orthogonalLine, orthogonalMiddle } from './connector.ts';

/** Start, control points and end, as in "0,0 100,0 100,100 200,100". */
function curve(text: string): Bezier {
  const bezier = new Bezier();
  const [start, cp1, cp2, end] = text.split(' ').map((pair) => {
    const [x, y] = pair.split(',').map(Number);
    return new Point(x, y);
  });
  if (start && cp1 && cp2 && end) {
    Object.assign(bezier, { startPoint: start, controlPoint1: cp1, controlPoint2: cp2, endPoint: end });
  }
  return bezier;
}

describe('orthogonalLine', () => {
  it.each([
    ['towards each other', '0,0 100,0 100,100 200,100', '0,0 100,0 100,0 100,100 200,100', '100,0'],
    ['past each other', '0,0 150,0 50,100 200,100', '0,0 150,0 150,50 50,50 50,100 200,100', '100,50'],
    ['up past each other', '0,0 0,-50 90,20 90,-90', '0,0 0,-50 45,-50 45,20 90,20 90,-90', '45,-15'],
    ['down past each other', '0,0 0,50 90,-20 90,90', '0,0 0,50 45,50 45,-20 90,-20 90,90', '45,15'],
    ['both to the right', '0,0 60,0 90,50 40,50', '0,0 60,0 90,0 90,50 40,50', '90,0'],
    ['right, then from above', '0,0 30,0 90,50 90,80', '0,0 30,0 90,0 90,50 90,80', '90,0'],
    ['close parallel runs become one', '0,0 0,50 5,150 5,200', '0,0 0,50 0,150 -0.01,150 0.01,200', '0,150'],
    ['just too far apart for that', '0,0 0,50 5.5,150 5.5,200', '0,0 0,50 0,150 5.5,150 5.5,200', '0,150'],
  ])('%s', (_name, bezier, line, middle) => {
    const route = orthogonalLine(curve(bezier), 1, 1);
    expect(pointsText(route)).toBe(line);
    expect(pointsText([orthogonalMiddle(route) ?? new Point()])).toBe(middle);
  });
});

it.each([
  ['100,100', 1, '0,100'],
  ['100,100', 1.01, '100,0'],
  ['0,-70', 100, '0,-70'],
  ['-70,10', 1, '-70,0'],
])('a control point at %s leaves an item of aspect %d at %s', (control, aspect, exit) => {
  const bezier = curve(`0,0 ${control} 0,0 500,500`);
  expect(pointsText([firstRunEnd(bezier, 1, aspect) ?? new Point()])).toBe(exit);
});

it('moves only the second exit onto the line of the first', () => {
  const bezier = curve('0,0 0,50 5,150 5,200');
  expect(pointsText([drawnRunEnd(bezier, 1, 1) ?? new Point()])).toBe('0,50');
  expect(pointsText([drawnRunEnd(bezier, 2, 1) ?? new Point()])).toBe('-0.01,150');
  expect(pointsText([firstRunEnd(bezier, 2, 1) ?? new Point()])).toBe('5,150');
  expect(drawnRunEnd(bezier, 3, 1)).toBeNull();
});
