/** Computes the line between the ends of a relationship from its shape and the offsets of its control points. */
import { Bezier } from '../../../foundation/geometry/bezier.ts';
import { clamp } from '../../../foundation/geometry/numbers.ts';
import type { MapPoint, Point, PolarPoint } from '../../../foundation/geometry/point.ts';
import { orthogonalLine } from '../../../shapes/connector.ts';
import { RelationshipShape } from '../../properties/enums.ts';
import type { Connectable } from '../item.ts';

export interface Ends {
  readonly ref1: Connectable;
  readonly ref2: Connectable;
}

/** The offset of the first control point from the first end, and of the second one from the second end. */
export type Offsets = readonly [PolarPoint, PolarPoint];

/** The angle that offsets are relative to. It is 0 for lines of level and upright pieces, which don't turn with their ends. */
export function lineAngle(start: MapPoint, end: MapPoint, shape: RelationshipShape): number {
  return shape === RelationshipShape.normalAngledLineShape ? 0 : Bezier.lineAngle(start, end);
}

/** Lets the line start and end on the items' outlines, towards its control points. Outlines count angles clockwise. */
export function placeAtOutlines(bezier: Bezier, { ref1, ref2 }: Ends, angle: number): void {
  bezier.startPoint = ref1.getOutgoingPoint(-(angle + bezier.controlOffset1.angle));
  bezier.endPoint = ref2.getIncomingPoint(-(angle + bezier.controlOffset2.angle));
}

/** How far a corner of an elbow line may lie beside the straight piece between two control points, as a part of its length. */
const MAX_KINK = 0.04;

/**
 * The corners of elbow lines lie on the curve. With control points that are far out, such a line would look like a star, so
 * the corners are moved close to the straight pieces. Not for lines whose control points the user has placed.
 */
export function flattenElbow(bezier: Bezier): void {
  const { startPoint, controlPoint1, controlPoint2, endPoint } = bezier;
  bezier.middlePoint25 = flattened(startPoint, controlPoint1, bezier.middlePoint25);
  bezier.middlePoint50 = flattened(controlPoint1, controlPoint2, bezier.middlePoint50);
  bezier.middlePoint75 = flattened(controlPoint2, endPoint, bezier.middlePoint75);
}

function flattened(from: Point, to: Point, corner: Point): Point {
  const [segment, toCorner] = [to.minus(from), corner.minus(from)];
  const part = (segment.x * toCorner.x + segment.y * toCorner.y) / (segment.length ** 2 || 1);
  const closest = from.plus(segment.times(clamp(part, 0, 1)));
  const offset = corner.minus(closest);
  const maxOffset = MAX_KINK * segment.length;
  return offset.length <= maxOffset ? corner : closest.plus(offset.times(maxOffset / offset.length));
}

/**
 * The corners of the line; undefined for a curve. Lines of level and upright pieces leave an end on a side that depends on
 * its height ratio.
 */
export function cornersOf(
  shape: RelationshipShape,
  bezier: Bezier,
  heightRatio1: number,
  heightRatio2: number,
): MapPoint[] | undefined {
  switch (shape) {
    case RelationshipShape.straightLineShape:
      return [bezier.startPoint, bezier.endPoint];
    case RelationshipShape.elbowLineShape:
      return bezier.get7Points();
    case RelationshipShape.angledLineShape:
      return bezier.get4Points();
    case RelationshipShape.normalAngledLineShape:
      return orthogonalLine(bezier, heightRatio1, heightRatio2);
    default:
      return undefined;
  }
}
