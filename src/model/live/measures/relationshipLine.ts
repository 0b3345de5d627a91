/** How a relationship runs between its ends, as its shape and the offsets of its control points want it. */
import { Bezier } from '../../../foundation/bezier.ts';
import { normalPolyLine } from '../../../foundation/connector.ts';
import type { MapPoint } from '../../../foundation/point.ts';
import { ERelationshipShape } from '../../properties/enums.ts';
import type { IConnectable } from '../item.ts';

export interface Ends {
  readonly ref1: IConnectable;
  readonly ref2: IConnectable;
}

/** The direction from which offsets are counted. The control points of level and upright runs don't turn with the line. */
export function lineAngle(start: MapPoint, end: MapPoint, shape: ERelationshipShape): number {
  return shape === ERelationshipShape.normalAngledLineShape ? 0 : Bezier.lineAngle(start, end);
}

/** Each end is met in the direction of its own control point. Outlines count angles clockwise. */
export function placeAtOutlines(bezier: Bezier, { ref1, ref2 }: Ends, angle: number): void {
  bezier.startPoint = ref1.getRef1Point(-(angle + bezier.controlPPoint1.angle));
  bezier.endPoint = ref2.getRef2Point(-(angle + bezier.controlPPoint2.angle));
}

/** The corners of the line; nothing for a curve. The slopes of the ends tell level runs on which side to leave them. */
export function cornersOf(
  shape: ERelationshipShape,
  bezier: Bezier,
  slope1: number,
  slope2: number,
): MapPoint[] | undefined {
  switch (shape) {
    case ERelationshipShape.straightLineShape:
      return [bezier.startPoint, bezier.endPoint];
    case ERelationshipShape.elbowLineShape:
      return bezier.get7Points();
    case ERelationshipShape.angledLineShape:
      return bezier.get4Points();
    case ERelationshipShape.normalAngledLineShape:
      return normalPolyLine(bezier, slope1, slope2);
    default:
      return undefined;
  }
}
