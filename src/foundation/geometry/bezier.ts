import { Point, PolarPoint } from './point.ts';
import { closestPoint } from './polyline.ts';
import { Rect } from './rect.ts';

/** How near a pointer must be to a control point to grab it, in map units. */
const GRAB_RADIUS = 10;
const SAMPLES = 100;

/**
 * The curve of a relationship. Its control points are kept as offsets from the ends, turned with the line
 * from start to end, so that the curve keeps its shape when an end moves; `recalculate` gives the absolute points.
 *
 * The offsets count angles with y pointing up (counter-clockwise on the screen), unlike everything else here.
 *
 * `cp` is the number of a control point: 1 belongs to the start, 2 to the end. Users see these points as handles of the line.
 */
export class Bezier {
  startPoint = new Point();
  endPoint = new Point();
  /** Holds only the offset until `recalculate` is called. */
  controlPoint1: Point;
  controlPoint2: Point;
  middlePoint25 = new Point();
  middlePoint50 = new Point();
  middlePoint75 = new Point();

  constructor(
    public controlOffset1 = Bezier.defaultOffset(),
    public controlOffset2 = controlOffset1.getCopy(),
  ) {
    this.controlPoint1 = controlOffset1.toPoint();
    this.controlPoint2 = controlOffset2.toPoint();
  }

  /** The flatter curve that follows the pointer while a relationship is being drawn. */
  static forPreview(): Bezier {
    return new Bezier(Bezier.previewOffset());
  }

  static defaultOffset(): PolarPoint {
    return new PolarPoint(Math.PI / 2, 250);
  }

  static previewOffset(): PolarPoint {
    return new PolarPoint(Math.PI / 2, 75);
  }

  /** Puts the control point on the straight line between the ends. */
  static straightOffset(cp: number): PolarPoint {
    return new PolarPoint(cp === 2 ? Math.PI : 0, 75);
  }

  static lineAngle(startPoint: Point, endPoint: Point): number {
    // Negated as a whole: a level line to the left must give -π, not π, as stored angles are relative to it.
    return Math.atan2(-(endPoint.y - startPoint.y), endPoint.x - startPoint.x);
  }

  /** Brings the absolute points up to date; `lineAngle` stands in for the direction from start to end. */
  recalculate(lineAngle: number | null = null): void {
    const angle = lineAngle ?? Bezier.lineAngle(this.startPoint, this.endPoint);
    this.controlPoint1 = fromOffset(this.startPoint, this.controlOffset1, angle);
    this.controlPoint2 = fromOffset(this.endPoint, this.controlOffset2, angle);
    this.middlePoint25 = this.pointOnBezier(0.25);
    this.middlePoint50 = this.pointOnBezier(0.5);
    this.middlePoint75 = this.pointOnBezier(0.75);
  }

  /**
   * Moves a control point to an absolute point. Returns the line angle from which its offset was measured (0 unless asked to
   * calculate it), for the `recalculate` that must follow; null for a control point that does not exist.
   */
  setControlPoint(cp: number, point: Point, calcLineAngle: boolean): number | null {
    if (cp !== 1 && cp !== 2) return null;
    const angle = calcLineAngle ? Bezier.lineAngle(this.startPoint, this.endPoint) : 0;
    const from = this.getEnd(cp);
    this.setOffset(cp, new PolarPoint(Bezier.lineAngle(from, point) - angle, from.distanceTo(point)));
    return angle;
  }

  /** Shortens an offset by the distance that its end has moved from an item's centre to its outline. */
  updateOffset(cp: number, center: Point): void {
    const offset = cp === 1 ? this.controlOffset1 : this.controlOffset2;
    offset.distance -= this.getEnd(cp).distanceTo(center);
  }

  /** Without an offset the default one; false for a control point that does not exist. */
  setOffset(cp: number, offset: PolarPoint | null | undefined): boolean {
    const copy = offset?.getCopy() ?? Bezier.defaultOffset();
    if (cp === 1) this.controlOffset1 = copy;
    else if (cp === 2) this.controlOffset2 = copy;
    else return false;
    return true;
  }

  getControlPoint(cp: number): Point {
    return (cp === 1 ? this.controlPoint1 : this.controlPoint2).getCopy();
  }

  getOffset(cp: number): PolarPoint {
    return (cp === 1 ? this.controlOffset1 : this.controlOffset2).getCopy();
  }

  /** The start or end point from which the control point is measured. */
  getEnd(cp: number): Point {
    return (cp === 1 ? this.startPoint : this.endPoint).getCopy();
  }

  pointOnBezier(t: number): Point {
    return pointOnCurve(this.startPoint, this.controlPoint1, this.controlPoint2, this.endPoint, t);
  }

  /** A fast first test: false if the point is farther than `distance` from the box around the curve and its control points. */
  isNear(point: Point, distance: number): boolean {
    const { startPoint, controlPoint1, controlPoint2, endPoint } = this;
    return isNearCurve(startPoint, controlPoint1, controlPoint2, endPoint, point, distance);
  }

  /** The middle of the first of 100 chords that passes nearer to the point than `minDist`. */
  closestHit(point: Point, minDist: number): Point | null {
    const { startPoint, controlPoint1, controlPoint2, endPoint } = this;
    return hitCurve(startPoint, controlPoint1, controlPoint2, endPoint, point, minDist);
  }

  /** The first of 101 points of the curve that lies in the rectangle. */
  getFirstPointIn(rect: Rect): Point | null {
    return this.get101Points().find((p) => rect.contains(p)) ?? null;
  }

  /** The control point that a pointer grabs there, 0 for none. */
  controlPointAt(point: Point, radius = GRAB_RADIUS): 0 | 1 | 2 {
    if (point.insideCircle(this.controlPoint1, radius)) return 1;
    return point.insideCircle(this.controlPoint2, radius) ? 2 : 0;
  }

  /** The line of the elbow shape. */
  get7Points(): Point[] {
    return [
      this.startPoint,
      this.middlePoint25,
      this.controlPoint1,
      this.middlePoint50,
      this.controlPoint2,
      this.middlePoint75,
      this.endPoint,
    ];
  }

  /** The line of the angled shape. */
  get4Points(): Point[] {
    return [this.startPoint, this.controlPoint1, this.controlPoint2, this.endPoint];
  }

  get101Points(): Point[] {
    return sampleCurve(this.startPoint, this.controlPoint1, this.controlPoint2, this.endPoint);
  }

  /** Squares of 10 by 10 along the curve. */
  get101Rects(): Rect[] {
    return this.get101Points().map(({ x, y }) => new Rect(x - 5, y - 5, 10, 10));
  }
}

function fromOffset(base: Point, offset: PolarPoint, lineAngle: number): Point {
  const angle = lineAngle + offset.angle;
  return new Point(base.x + offset.distance * Math.cos(angle), base.y - offset.distance * Math.sin(angle));
}

/** The point of a cubic curve at `t`; exactly its ends at 0 and 1. */
export function pointOnCurve(start: Point, control1: Point, control2: Point, end: Point, t: number): Point {
  const s = 1 - t;
  const a = s * s * s;
  const b = 3 * t * s * s;
  const c = 3 * t * t * s;
  const d = t * t * t;
  return new Point(
    a * start.x + b * control1.x + c * control2.x + d * end.x,
    a * start.y + b * control1.y + c * control2.y + d * end.y,
  );
}

function sampleCurve(start: Point, control1: Point, control2: Point, end: Point): Point[] {
  const points: Point[] = [];
  for (let i = 0; i <= SAMPLES; i++) points.push(pointOnCurve(start, control1, control2, end, i / SAMPLES));
  return points;
}

/** The middle of the first of a cubic curve's 100 chords that passes nearer to the point than `minDist`. */
export function hitCurve(
  start: Point,
  control1: Point,
  control2: Point,
  end: Point,
  point: Point,
  minDist: number,
): Point | null {
  if (!isNearCurve(start, control1, control2, end, point, minDist)) return null;
  return closestPoint(sampleCurve(start, control1, control2, end), point, minDist);
}

/**
 * A curve stays within the box of its four points. Most curves of a map are far from the pointer, so this is asked
 * thousands of times before anything else.
 */
function isNearCurve(a: Point, b: Point, c: Point, d: Point, { x, y }: Point, distance: number): boolean {
  return (
    x >= Math.min(a.x, b.x, c.x, d.x) - distance &&
    x <= Math.max(a.x, b.x, c.x, d.x) + distance &&
    y >= Math.min(a.y, b.y, c.y, d.y) - distance &&
    y <= Math.max(a.y, b.y, c.y, d.y) + distance
  );
}
