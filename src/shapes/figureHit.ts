import { pointOnCurve } from '../foundation/geometry/bezier.ts';
import { isPointInPolygon } from '../foundation/geometry/hull.ts';
import { Point } from '../foundation/geometry/point.ts';
import { boundsOf, closestPoint } from '../foundation/geometry/polyline.ts';
import type { Rect } from '../foundation/geometry/rect.ts';
import type { OutlinePath, PathTarget } from './outlinePath.ts';

/** Straight pieces that stand in for one curve. */
const PIECES = 8;

/** The corners of a figure that consists of one ring, with the first again at the end. */
interface Ring {
  readonly corners: readonly Point[];
  readonly area: Rect | null;
}

/** Cached for each path, since paths are tested at every move of the pointer. */
const rings = new WeakMap<OutlinePath, Ring>();

function ringOf(path: OutlinePath): Ring {
  const known = rings.get(path);
  if (known) return known;
  const ring: Point[] = [];
  const add = (x: number, y: number) => ring.push(new Point(x, y));
  const addCurve = (start: Point, cp1: Point, cp2: Point, end: Point) => {
    for (let i = 1; i <= PIECES; i++) ring.push(pointOnCurve(start, cp1, cp2, end, i / PIECES));
  };
  const recorder: PathTarget = {
    moveTo: add,
    lineTo: add,
    quadraticCurveTo(cx, cy, x, y) {
      const [start, end, control] = [ring.at(-1) ?? new Point(x, y), new Point(x, y), new Point(cx, cy)];
      const towardsControl = (from: Point) => from.plus(control.minus(from).times(2 / 3));
      addCurve(start, towardsControl(start), towardsControl(end), end);
    },
    bezierCurveTo(c1x, c1y, c2x, c2y, x, y) {
      const end = new Point(x, y);
      addCurve(ring.at(-1) ?? end, new Point(c1x, c1y), new Point(c2x, c2y), end);
    },
    arc(x, y, radius) {
      for (let i = 1; i <= 4 * PIECES; i++) {
        const angle = (i * Math.PI) / (2 * PIECES);
        add(x + radius * Math.cos(angle), y + radius * Math.sin(angle));
      }
    },
    closePath() {
      const [first] = ring;
      if (first) ring.push(first);
    },
  };
  path.draw(recorder);
  const made = { corners: ring, area: boundsOf(ring) };
  rings.set(path, made);
  return made;
}

/** Whether the outline of a figure passes nearer than that. */
export const isNearOutline = (path: OutlinePath, point: Point, distance: number): boolean =>
  closestPoint(ringOf(path).corners, point, distance) !== null;

/** Whether a figure covers a point, drawn with a line that reaches that far out. */
export function isOnFigure(path: OutlinePath, point: Point, lineThick: number): boolean {
  const { corners, area } = ringOf(path);
  if (!area?.grownBy(lineThick).contains(point)) return false;
  return isPointInPolygon(corners, point) || closestPoint(corners, point, lineThick) !== null;
}
