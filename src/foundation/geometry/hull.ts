/**
 * Hulls around groups of points, growing them, and the crossings of a polygon with a ray. A polygon is a list of points; its last
 * one joins its first.
 */

import { copyPoints, Point } from './point.ts';
import { boundsOf, passesThrough } from './polyline.ts';
import { Rect } from './rect.ts';

/**
 * The convex hull, from the top point down the left side to the bottom and up the right side. A point on a
 * straight edge becomes a corner when it comes first in the list: the waves of a boundary begin there anew.
 */
export function convexHull(points: readonly Point[]): Point[] {
  if (points.length < 3) return [];
  const rim = outermostPoints(points);
  let [top] = rim;
  if (!top) return [];
  let bottom = top;
  for (const p of rim) {
    if (p.y < top.y) top = p;
    if (p.y > bottom.y) bottom = p;
  }

  const hull = [top];
  addSide('left', rim, top, bottom, hull);
  const left = hull.length;
  addSide('right', rim, top, bottom, hull);
  return copyPoints([...hull.slice(0, left), ...hull.slice(left, -1).reverse()]);
}

/** Adds the hull's corners on one side, from below the top point to the bottom point, an edge at a time. */
function addSide(
  side: 'left' | 'right',
  points: readonly Point[],
  top: Point,
  bottom: Point,
  hull: Point[],
): void {
  const sign = side === 'left' ? 1 : -1;
  let current = top;
  // Never more edges than points: rounding must not send the walk to and fro on one level.
  for (let edges = 0; edges < points.length && !current.equals(bottom); edges++) {
    const start = current;
    let best = sign * leftward(start, bottom);
    // On the right side the edge to the bottom point has no corners in between.
    let along = side === 'left' ? [] : [bottom];
    for (const p of points) {
      const turn = sign * leftward(start, p);
      if (turn < best || Number.isNaN(turn) || p.equals(start)) continue;
      if (turn > best) along = [];
      best = turn;
      along.push(p);
    }
    let reached = 0;
    for (const p of along) {
      const distance = start.distanceTo(p);
      if (distance <= reached || p.equals(current)) continue;
      reached = distance;
      current = p;
      hull.push(p);
      if (p.equals(bottom)) break;
    }
  }
}

/** How far a way down turns to the left: -1 is right, 0 straight down, 1 left. NaN for no way, or one up. */
function leftward(from: Point, to: Point): number {
  const dx = to.x - from.x;
  const dy = to.y - from.y;
  return dy < 0 ? Number.NaN : -dx / (Math.abs(dx) + dy);
}

/**
 * A cheap first sieve, since the walk looks at every point for each corner: drops what lies inside the
 * upright rectangle between the four points farthest out diagonally. Points that are not finite go too.
 */
function outermostPoints(points: readonly Point[]): Point[] {
  const finite = points.filter(({ x, y }) => Number.isFinite(x) && Number.isFinite(y));
  let [leftTop] = finite;
  if (!leftTop) return [];
  let [rightTop, leftBottom, rightBottom] = [leftTop, leftTop, leftTop];
  for (const p of finite) {
    if (p.x + p.y < leftTop.x + leftTop.y) leftTop = p;
    if (p.x + p.y > rightBottom.x + rightBottom.y) rightBottom = p;
    if (p.x - p.y < leftBottom.x - leftBottom.y) leftBottom = p;
    if (p.x - p.y > rightTop.x - rightTop.y) rightTop = p;
  }
  const left = Math.max(leftTop.x, leftBottom.x);
  const right = Math.min(rightTop.x, rightBottom.x);
  const top = Math.max(leftTop.y, rightTop.y);
  const bottom = Math.min(leftBottom.y, rightBottom.y);
  return finite.filter(({ x, y }) => !(x > left && x < right && y > top && y < bottom));
}

/**
 * Moves every edge by the offset, outward for a polygon in the order of `convexHull`. Corner i of the result
 * belongs to corner i of the polygon.
 */
export function offsetPolygon(points: readonly Point[], offset: number): Point[] {
  const normals = points.map((p, i) => outwardNormal(p, points[i + 1] ?? points[0] ?? p));
  return points.map((p, i) => {
    const before = normals.at(i - 1) ?? p;
    const after = normals[i] ?? p;
    const sum = before.plus(after);
    // The moved edges cross here. Between edges that double back, or without length, take the middle.
    const cosine = before.x * after.x + before.y * after.y;
    const known = before.length > 0 && after.length > 0 && cosine > -1 + 1e-12;
    return p.plus(sum.times(offset / (known ? 1 + cosine : 2)));
  });
}

/** Length 1, or 0 for an edge without length. */
function outwardNormal(from: Point, to: Point): Point {
  if (from.equals(to)) return new Point();
  const length = from.distanceTo(to);
  return new Point((from.y - to.y) / length, (to.x - from.x) / length);
}

/** The corners of the smallest upright rectangle around the points, from the left bottom on, up and round. */
export function sortedCorners(points: readonly Point[]): Point[] {
  return boundsOf(points)?.corners ?? [];
}

/** Grows a list of corners from `sortedCorners` on every side. */
export function rectangleWithOffset(corners: readonly Point[], offset: number): Point[] {
  const grown = copyPoints(corners);
  const [leftBottom, leftTop, rightTop, rightBottom] = grown;
  if (leftBottom && leftTop && rightTop && rightBottom) {
    leftBottom.x -= offset;
    leftBottom.y += offset;
    leftTop.x -= offset;
    leftTop.y -= offset;
    rightTop.x += offset;
    rightTop.y -= offset;
    rightBottom.x += offset;
    rightBottom.y += offset;
  }
  return grown;
}

/** Even-odd rule. */
export function isPointInPolygon(polygon: readonly Point[], { x, y }: Point): boolean {
  let inside = false;
  let from = polygon.at(-1);
  for (const to of polygon) {
    if (from && to.y > y !== from.y > y && x < ((from.x - to.x) * (y - to.y)) / (from.y - to.y) + to.x) {
      inside = !inside;
    }
    from = to;
  }
  return inside;
}

/** Rectangles of that height, one below the other, that together cover about the same area as a convex polygon. */
export function rowsIn(polygon: readonly Point[], height: number): Rect[] {
  const bounds = boundsOf(polygon);
  const rows: Rect[] = [];
  for (let top = bounds?.top ?? 0; bounds && top < bounds.bottom; top += height) {
    const bottom = Math.min(top + height, bounds.bottom);
    const y = (top + bottom) / 2;
    const ends = polygon.flatMap((from, i) => {
      const to = polygon[i + 1] ?? polygon[0] ?? from;
      return from.y > y === to.y > y ? [] : from.x + ((to.x - from.x) * (y - from.y)) / (to.y - from.y);
    });
    rows.push(Rect.ofEdges(Math.min(...ends), top, Math.max(...ends), bottom));
  }
  return rows;
}

/** Whether the line of a polygon runs through a rectangle, or around it. */
export const isThroughOrAround = (polygon: readonly Point[], rect: Rect): boolean =>
  passesThrough([...polygon, ...polygon.slice(0, 1)], rect) || isPointInPolygon(polygon, rect.getCenter());

/** Crossings farther away are not seen. */
const RAY_LENGTH = 20000;

/** Where the ray from the centre (radians) leaves the polygon for good; the centre itself if it never does. */
export function findClosestPoint(center: Point, angle: number, polygon: readonly Point[]): Point {
  const ux = Math.cos(angle);
  const uy = Math.sin(angle);
  let farthest = 0;
  let from = polygon.at(-1);
  for (const to of polygon) {
    if (from) {
      const dx = to.x - from.x;
      const dy = to.y - from.y;
      const cx = from.x - center.x;
      const cy = from.y - center.y;
      const slant = ux * dy - uy * dx;
      const distance = (cx * dy - cy * dx) / slant;
      const along = (cx * uy - cy * ux) / slant;
      // A hair beyond the ends: a ray through a corner must not slip between its two edges.
      if (along >= -1e-9 && along <= 1 + 1e-9 && distance > farthest && distance <= RAY_LENGTH) {
        farthest = distance;
      }
    }
    from = to;
  }
  return new Point(center.x + ux * farthest, center.y + uy * farthest);
}
