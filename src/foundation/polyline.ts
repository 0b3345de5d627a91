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
