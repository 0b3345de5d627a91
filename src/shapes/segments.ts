/** Outlines in segments. Each segment goes on from where the one before it ends. */
import { Point } from '../foundation/geometry/point.ts';
import { arcTo, type Ellipse, type PathTarget, type Side } from './outlinePath.ts';

export enum SegmentType {
  lineSegment = 0,
  bezierSegment = 1,
  quadraticSegment = 2,
}

export interface LineSegment {
  readonly segmentType: SegmentType.lineSegment;
  readonly endPoint: Point;
}

export interface BezierSegment {
  readonly segmentType: SegmentType.bezierSegment;
  readonly controlPoint1: Point;
  readonly controlPoint2: Point;
  readonly endPoint: Point;
}

export interface QuadraticSegment {
  readonly segmentType: SegmentType.quadraticSegment;
  readonly controlPoint1: Point;
  readonly endPoint: Point;
}

export type Segment = LineSegment | BezierSegment | QuadraticSegment;

/** Adds segments to a path that ends where the first one begins. Skips segments of unknown kinds. */
export function addInto<Segments extends readonly Segment[]>(segments: Segments, path: PathTarget): Segments {
  for (const segment of segments) {
    const { x, y } = segment.endPoint;
    if (segment.segmentType === SegmentType.lineSegment) path.lineTo(x, y);
    else if (segment.segmentType === SegmentType.quadraticSegment) {
      path.quadraticCurveTo(segment.controlPoint1.x, segment.controlPoint1.y, x, y);
    } else if (segment.segmentType === SegmentType.bezierSegment) {
      const { controlPoint1, controlPoint2 } = segment;
      path.bezierCurveTo(controlPoint1.x, controlPoint1.y, controlPoint2.x, controlPoint2.y, x, y);
    }
  }
  return segments;
}

/** Quarter arcs of an ellipse, from one of its sides to the next ones: a segment each. */
export function arcsOf(ellipse: Ellipse, from: Side, ...sides: Side[]): BezierSegment[] {
  const arcs: BezierSegment[] = [];
  const bezierCurveTo: PathTarget['bezierCurveTo'] = (c1x, c1y, c2x, c2y, x, y) => {
    arcs.push({
      segmentType: SegmentType.bezierSegment,
      controlPoint1: new Point(c1x, c1y),
      controlPoint2: new Point(c2x, c2y),
      endPoint: new Point(x, y),
    });
  };
  arcTo({ bezierCurveTo }, ellipse, from, ...sides);
  return arcs;
}
