import { Line } from './line.ts';
import type { Point } from './point.ts';
import { Rect } from './rect.ts';

/** The middle of the first piece of an open line that passes nearer to the point than `minDist`. */
export function closestPoint(polyline: readonly Point[], point: Point, minDist: number): Point | null {
  let from: Point | undefined;
  for (const to of polyline) {
    if (from) {
      const segment = new Line(from, to);
      const distance = segment.isNull ? point.distanceTo(from) : segment.distanceToPoint(point);
      if (distance < minDist) return segment.getCenter();
    }
    from = to;
  }
  return null;
}

/** The smallest rectangle around the points; none without points. */
export function boundsOf(points: readonly Point[]): Rect | null {
  const [first] = points;
  if (!first) return null;
  let { x: left, y: top } = first;
  let { x: right, y: bottom } = first;
  for (const { x, y } of points) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x);
    bottom = Math.max(bottom, y);
  }
  return Rect.ofEdges(left, top, right, bottom);
}

export function lengthOf(line: readonly Point[]): number {
  let length = 0;
  let from: Point | undefined;
  for (const to of line) {
    if (from) length += to.distanceTo(from);
    from = to;
  }
  return length;
}

/** The part of this length around the middle of an open line; all of a shorter line. */
export function middleOf(line: readonly Point[], length: number): Point[] {
  const [start, end] = [-1, 1].map((side) => (lengthOf(line) + side * length) / 2) as [number, number];
  const middle: Point[] = [];
  let at = 0;
  line.forEach((to, i) => {
    const from = line[i - 1];
    if (!from) return;
    const segment = from.distanceTo(to);
    const [first, last] = [Math.max(start, at), Math.min(end, at + segment)];
    const pointAt = (place: number) => from.plus(to.minus(from).times((place - at) / segment));
    if (first < last) middle.push(...(middle.length === 0 ? [pointAt(first)] : []), pointAt(last));
    at += segment;
  });
  return middle;
}

/** Whether an open line runs through the inside of the rectangle, or passes it within `distance`. */
export function passesThrough(line: readonly Point[], rect: Rect, distance = 0): boolean {
  const left = rect.left - distance;
  const top = rect.top - distance;
  const right = rect.right + distance;
  const bottom = rect.bottom + distance;
  let from: Point | undefined;
  for (const to of line) {
    if (from && segmentPassesThrough(from, to, left, top, right, bottom)) return true;
    from = to;
  }
  return false;
}

/** Creates no objects, since it is called very often. */
function segmentPassesThrough(
  from: Point,
  to: Point,
  left: number,
  top: number,
  right: number,
  bottom: number,
): boolean {
  // Most pieces lie to one side of it.
  if ((from.x <= left && to.x <= left) || (from.x >= right && to.x >= right)) return false;
  if ((from.y <= top && to.y <= top) || (from.y >= bottom && to.y >= bottom)) return false;
  // Where the piece meets the sides, and top and bottom: 0 is its start, 1 its end.
  const dx = to.x - from.x;
  const dy = to.y - from.y;
  const x1 = (left - from.x) / dx;
  const x2 = (right - from.x) / dx;
  const y1 = (top - from.y) / dy;
  const y2 = (bottom - from.y) / dy;
  const enters = Math.max(0, Math.min(x1, x2), Math.min(y1, y2));
  return enters < Math.min(1, Math.max(x1, x2), Math.max(y1, y2));
}
