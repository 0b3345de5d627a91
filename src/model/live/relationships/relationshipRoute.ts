/** How a relationship can be led around something: it leaves each of its ends on a chosen side. */
import { Bezier } from '../../../foundation/geometry/bezier.ts';
import { type MapPoint, Point, PolarPoint } from '../../../foundation/geometry/point.ts';
import { RelationshipShape } from '../../properties/enums.ts';
import { bendsOf } from './relationshipBends.ts';
import {
  cornersOf,
  type Ends,
  flattenElbow,
  lineAngle,
  type Offsets,
  placeAtOutlines,
} from './relationshipLine.ts';

export interface RelationshipRoute {
  /** The sides on which the line leaves its ends, in radians as on the screen. */
  readonly from: number;
  readonly to: number;
  /** How far it goes out there, in map units. */
  readonly outFrom: number;
  readonly outTo: number;
}

export const isSameRoute = (a: RelationshipRoute | null, b: RelationshipRoute | null): boolean =>
  a?.from === b?.from && a?.to === b?.to && a?.outFrom === b?.outFrom && a?.outTo === b?.outTo;

/** The offsets of both control points, in the form of `Bezier`. Without a route these are the automatic ones. */
export function offsetsOn(route: RelationshipRoute | null, ends: Ends, shape: RelationshipShape): Offsets {
  if (!route) return bendsOf(ends, shape);
  const { ref1, ref2 } = ends;
  const { from, to, outFrom, outTo } = route;
  const angle = lineAngle(ref1.getOutgoingCenter(), ref2.getIncomingCenter(), shape);
  // Lines that leave both ends on the same side turn at the same distance from both.
  const ahead = from === to ? distanceAhead(ref1.getOutgoingPoint(from), ref2.getIncomingPoint(to), from) : 0;
  return [
    new PolarPoint(-from - angle, outFrom + Math.max(0, ahead)),
    new PolarPoint(-to - angle, outTo + Math.max(0, -ahead)),
  ];
}

/** How much further the second point lies in the direction of that side. */
const distanceAhead = (first: Point, second: Point, side: number): number =>
  (second.x - first.x) * Math.cos(side) + (second.y - first.y) * Math.sin(side);

export const pointAhead = ({ x, y }: Point, side: number, distance: number): Point =>
  new Point(x + distance * Math.cos(side), y + distance * Math.sin(side));

/** Where a curve is sampled, from 0 to 1. The points near both ends give the direction in which it leaves them. */
const SAMPLES = [0, 0.01, ...Array.from({ length: 11 }, (_, i) => (i + 1) / 12), 0.99, 1];

/** Returns a function that computes the line's points. Its arguments add to the distances by which the line leaves its ends. */
export function linesOn(
  route: RelationshipRoute | null,
  ends: Ends,
  shape: RelationshipShape,
): (further1?: number, further2?: number) => readonly MapPoint[] {
  const { ref1, ref2 } = ends;
  const bezier = new Bezier(...offsetsOn(route, ends, shape));
  const { controlOffset1: offset1, controlOffset2: offset2 } = bezier;
  const [start1, start2] = [offset1.distance, offset2.distance];
  const angle = lineAngle(ref1.getOutgoingCenter(), ref2.getIncomingCenter(), shape);
  placeAtOutlines(bezier, ends, angle);
  const [heightRatio1, heightRatio2] = [ref1.getHeightRatio(), ref2.getHeightRatio()];
  return (further1 = 0, further2 = 0) => {
    offset1.distance = start1 + further1;
    offset2.distance = start2 + further2;
    bezier.recalculate(angle);
    if (shape === RelationshipShape.elbowLineShape) flattenElbow(bezier);
    return (
      cornersOf(shape, bezier, heightRatio1, heightRatio2) ??
      SAMPLES.map((part) => bezier.pointOnBezier(part))
    );
  };
}

/** The cosines of the sharpest turns that still look calm: at a corner, and from one straight part of a curve to the next. */
const SHARPEST = { corner: -0.45, curve: 0.2 };

export function turnsBack(line: readonly MapPoint[], shape: RelationshipShape): boolean {
  const sharpest = SHARPEST[shape === RelationshipShape.bezierLineShape ? 'curve' : 'corner'];
  return line.some((corner, i) => {
    const [before, after] = [line[i - 1], line[i + 1]];
    if (!before || !after) return false;
    const [ax, ay, bx, by] = [
      corner.x - before.x,
      corner.y - before.y,
      after.x - corner.x,
      after.y - corner.y,
    ];
    // The tolerance is for corners that lie on each other.
    return ax * bx + ay * by < sharpest * Math.sqrt((ax * ax + ay * ay) * (bx * bx + by * by)) - 0.001;
  });
}
