/*
 * Checks crossings, distances and the changes of a segment, with one horizontal segment from 0,0
 * to 10,0 as the usual measure. Segments without length get a test of their own, since their
 * direction is undefined.
 */
import { describe, expect, it } from 'vitest';
import { IntersectType, Line } from './line.ts';
import { Point } from './point.ts';

const line = (x1: number, y1: number, x2: number, y2: number) =>
  new Line(new Point(x1, y1), new Point(x2, y2));

describe('Line', () => {
  it.each([
    ['crossing', line(5, -5, 5, 5), IntersectType.boundedIntersection, '5,0'],
    ['crossing in its extension', line(20, -5, 20, 5), IntersectType.unboundedIntersection, '20,0'],
    ['crossing beyond its own end', line(5, 5, 5, 9), IntersectType.unboundedIntersection, '5,0'],
    ['meeting end to end', line(10, 0, 15, 9), IntersectType.boundedIntersection, '10,0'],
    ['parallel', line(0, 5, 10, 5), IntersectType.noIntersection, '0,0'],
  ])('finds a line %s', (_, other, type, at) => {
    // Starts away from 0,0 so that the parallel row proves the point is reset.
    const crossing = new Point(7, 7);
    expect(line(0, 0, 10, 0).intersect(other, crossing)).toBe(type);
    expect(crossing.toString()).toBe(at);
  });

  // Beyond an end the distance runs to that end: (-3, 4) lies 3 and 4 away from the start, which
  // gives 5.
  it.each([
    [5, 3, 3],
    [-3, 4, 5],
    [13, -4, 5],
  ])('measures the distance to (%d, %d)', (x, y, distance) => {
    expect(line(0, 0, 10, 0).distanceToPoint(new Point(x, y))).toBe(distance);
  });

  it('has no distance, unit or length to set without a length', () => {
    const dot = line(1, 1, 1, 1);
    expect(dot.distanceToPoint(new Point(9, 9))).toBe(0);
    expect(dot.unitVector().p2.x).toBeNaN();
    // Ends this close count as one spot, so the length isn't set; otherwise `p2.x` would become
    // 10.
    const nearlyNull = line(0, 0, 0.001, 0);
    nearlyNull.setLength(10);
    expect(nearlyNull.p2.x).toBe(0.001);
  });

  it('keeps its start when it turns or changes length', () => {
    expect(line(0, 0, 10, 0).normalVector().toString()).toBe('0,0:0,-10');
    expect(line(1, 1, 4, 5).unitVector().length).toBeCloseTo(1);
    const segment = line(1, 1, 4, 5);
    // The length is 5, so the factor 2 stretches 3,4 to 6,8 and the end moves to 7,9.
    segment.setLength(10);
    expect(segment.equals(line(1, 1, 7, 9))).toBe(true);
  });
});
