/*
 * Checks the hull around points, growing polygons and boxes, and the tests with a ray or a point.
 * Results are mostly compared as text, so the order of the corners counts as much as their places.
 * That order matters beyond the hull itself, because growing relies on it to tell outside from
 * inside.
 */
import { describe, expect, it } from 'vitest';
import { pointsText } from '../testing/pathText.ts';
import {
  convexHull,
  findClosestPoint,
  isPointInPolygon,
  offsetPolygon,
  rectangleWithOffset,
  sortedCorners,
} from './hull.ts';
import { Point } from './point.ts';

const points = (text: string) => text.split(' ').filter(Boolean).map(Point.parse);
/**
 * Runs the other way round than a hull, so `offsetPolygon` would shrink it. The ray and the inside
 * test don't depend on the direction.
 */
const square = points('0,0 10,0 10,10 0,10');

describe('convexHull', () => {
  // Corners on one line are taken in list order, and only while the distance grows. With 0,5
  // before 0,10 both stay; with 0,10 first the side has already reached the bottom, and 0,5 is
  // dropped.
  it.each([
    ['a square, down its left side first', '0,0 10,0 10,10 0,10', '0,0 0,10 10,10 10,0'],
    ['points inside', '0,0 5,5 10,0 10,10 3,7 0,10', '0,0 0,10 10,10 10,0'],
    ['a point listed twice', '0,0 0,0 10,0 10,10 10,10 0,10', '0,0 0,10 10,10 10,0'],
    ['a point on an edge, listed before the edge ends', '0,0 0,5 0,10 10,10 10,0', '0,0 0,5 0,10 10,10 10,0'],
    ['a point on an edge, listed after', '0,0 0,10 0,5 10,10 10,0', '0,0 0,10 10,10 10,0'],
    ['a slanted figure', '5,0 0,4 2,9 8,10 9,3 5,5', '5,0 0,4 2,9 8,10 9,3'],
    ['points on one level', '3,1 7,1 5,1', '3,1'],
    ['two points', '0,0 5,5', ''],
    ['unreadable points', 'a,b 0,0 10,0 10,10 c,5 0,10', '0,0 0,10 10,10 10,0'],
    ['nothing but unreadable points', 'a,b a,b a,b', ''],
  ])('wraps %s', (_name, list, hull) => {
    expect(pointsText(convexHull(points(list)))).toBe(hull);
  });

  it('holds every point of a big cloud', () => {
    const cloud = Array.from({ length: 2000 }, (_, i) => new Point(i * Math.cos(i), i * Math.sin(i * 1.3)));
    // Grown a little because the hull's corners are points of the cloud, and the even-odd rule
    // counts points on the outline differently by side: in a square from 0 to 10, (0, 5) is inside
    // and (10, 5) is not.
    const around = offsetPolygon(convexHull(cloud), 0.001);
    expect(cloud.every((p) => isPointInPolygon(around, p))).toBe(true);
  });
});

describe('growing', () => {
  it.each([
    ['a square', '0,0 0,10 10,10 10,0', '-1,-1 -1,11 11,11 11,-1'],
    ['a point on a straight edge', '0,0 0,5 0,10 10,10 10,0', '-1,-1 -1,5 -1,11 11,11 11,-1'],
    ['a line, which has no outside', '0,0 0,10', '0,0 0,10'],
  ])('moves the edges of %s out', (_name, polygon, grown) => {
    expect(pointsText(offsetPolygon(points(polygon), 1))).toBe(grown);
  });

  it('does not fling out a corner between edges that are parallel but for rounding', () => {
    // 0.1 + 0.2 is slightly more than 0.3, so the two left edges are almost but not quite
    // parallel. The divisor 1 + cosine stays near 2, and the corner moves by just the offset.
    const a = new Point(0.1 + 0.2, 0);
    const grown = offsetPolygon([a, new Point(0.3, 100), new Point(0.1 + 0.2, 200), new Point(90, 100)], 10);
    expect(grown[1]?.equals(new Point(-9.7, 100))).toBe(true);
  });

  it('boxes points, and grows the box', () => {
    const box = sortedCorners(points('3,4 -1,10 5,-2'));
    expect(pointsText(box)).toBe('-1,10 -1,-2 5,-2 5,10');
    expect(pointsText(rectangleWithOffset(box, 2))).toBe('-3,12 -3,-4 7,-4 7,12');
    expect(sortedCorners([])).toEqual([]);
  });
});

describe('findClosestPoint', () => {
  const center = new Point(5, 5);
  // The notch lies between x = 10 and 15, so a ray along y = 5 crosses the outline at 10, 15 and
  // 20, and the farthest wins.
  const notched = points('0,0 20,0 20,10 15,10 15,4 10,4 10,10 0,10');
  it.each([
    ['crosses an edge', center, 0, square, '10,5'],
    ['passes through a corner', center, Math.PI / 4, square, '10,10'],
    ['leaves the outline twice: the last time counts', center, 0, notched, '20,5'],
    ['points away from the outline', new Point(20, 5), 0, square, '20,5'],
    ['has nothing to cross', center, 0, [new Point(9, 5)], '5,5'],
  ])('answers when the ray %s', (_name, from, angle, polygon, found) => {
    expect(pointsText([findClosestPoint(from, angle, polygon)])).toBe(found);
  });
});

it('tells what lies in a polygon', () => {
  expect(isPointInPolygon(square, new Point(5, 5))).toBe(true);
  expect(isPointInPolygon(square, new Point(15, 5))).toBe(false);
  expect(isPointInPolygon([], new Point(0, 0))).toBe(false);
});
