import { QLineF } from './line.ts';
import type { Point } from './point.ts';
import { RectF } from './rect.ts';

/** The middle of the first piece of an open line that passes nearer to the point than `minDist`. */
export function closestPoint(polyline: readonly Point[], point: Point, minDist: number): Point | null {
  let from: Point | undefined;
  for (const to of polyline) {
    if (from) {
      const piece = new QLineF(from, to);
      const distance = piece.isNull ? point.distanceTo(from) : piece.distanceToPoint(point);
      if (distance < minDist) return piece.getCenter();
    }
    from = to;
  }
  return null;
}

/** The smallest rectangle around the points; none without points. */
export function area(points: readonly Point[]): RectF | null {
  const [first] = points;
  if (!first) return null;
  const rect = RectF.around(first);
  for (const p of points) rect.union(p);
  return rect;
}

export function lengthOf(line: readonly Point[]): number {
  return line.reduce((length, point, i) => length + point.distanceTo(line[i - 1] ?? point), 0);
}

/** The piece of an open line that lies that long around its middle; all of a shorter line. */
export function middleOf(line: readonly Point[], length: number): Point[] {
  const [start, end] = [-1, 1].map((side) => (lengthOf(line) + side * length) / 2) as [number, number];
  const middle: Point[] = [];
  let at = 0;
  line.forEach((to, i) => {
    const from = line[i - 1];
    if (!from) return;
    const piece = from.distanceTo(to);
    const [first, last] = [Math.max(start, at), Math.min(end, at + piece)];
    const pointAt = (place: number) => from.plus(to.minus(from).times((place - at) / piece));
    if (first < last) middle.push(...(middle.length === 0 ? [pointAt(first)] : []), pointAt(last));
    at += piece;
  });
  return middle;
}

/** Whether an open line runs through the inside of the rectangle. */
export function isThrough(line: readonly Point[], rect: RectF): boolean {
  return line.some((to, i) => {
    const from = line[i - 1];
    return from !== undefined && isPieceThrough(from, to, rect);
  });
}

function isPieceThrough(from: Point, to: Point, { left, top, right, bottom }: RectF): boolean {
  // Most pieces lie to one side of it.
  if (Math.max(from.x, to.x) <= left || Math.min(from.x, to.x) >= right) return false;
  if (Math.max(from.y, to.y) <= top || Math.min(from.y, to.y) >= bottom) return false;
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  // The part of the piece that lies between the sides, and between top and bottom.
  const [x1, x2] = partBetween(from.x, dx, left, right);
  const [y1, y2] = partBetween(from.y, dy, top, bottom);
  return Math.max(0, x1, y1) < Math.min(1, x2, y2);
}

function partBetween(from: number, way: number, low: number, high: number): [number, number] {
  if (way === 0) return from > low && from < high ? [0, 1] : [1, 0];
  const [a, b] = [(low - from) / way, (high - from) / way];
  return a < b ? [a, b] : [b, a];
}
