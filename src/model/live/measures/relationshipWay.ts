/** The ways in which a relationship can be led around something: out of each end on one of its sides. */
import { Bezier } from '../../../foundation/bezier.ts';
import { type MapPoint, Point, PolarPoint } from '../../../foundation/point.ts';
import { ERelationshipShape } from '../../properties/enums.ts';
import { cornersOf, type Ends, lineAngle, placeAtOutlines } from './relationshipLine.ts';

export interface Way {
  /** The sides on which the line leaves its ends, in radians as on the screen. */
  readonly from: number;
  readonly to: number;
  /** How far it goes out there, in map units. */
  readonly out: number;
}

export const isSameWay = (a: Way | null, b: Way | null): boolean =>
  a?.from === b?.from && a?.to === b?.to && a?.out === b?.out;

/** Elbows would become stars if they left their ends at right angles: they lean towards the other end, by this part. */
const LEAN = 0.25;

/** Of both control points, as `Bezier` counts them. */
export type Offsets = readonly [PolarPoint, PolarPoint];

export function offsetsOn({ from, to, out }: Way, ends: Ends, shape: ERelationshipShape): Offsets {
  const { ref1, ref2 } = ends;
  const [start, end] = [ref1.getRef1Point(from), ref2.getRef2Point(to)];
  const between = end.minus(start);
  // Lines that leave both ends on the same side turn at the same distance from both.
  const ahead = from === to ? between.x * Math.cos(from) + between.y * Math.sin(from) : 0;
  const lean = shape === ERelationshipShape.elbowLineShape ? LEAN : 0;
  const angle = lineAngle(ref1.getRef1Center(), ref2.getRef2Center(), shape);
  const offset = (side: number, distance: number, aside: Point) => {
    const control = pointAhead(aside, side, distance);
    return new PolarPoint(Bezier.lineAngle(Point.empty, control) - angle, Point.empty.distanceTo(control));
  };
  return [
    offset(from, out + Math.max(0, ahead), between.times(lean)),
    offset(to, out + Math.max(0, -ahead), between.times(-lean)),
  ];
}

export const pointAhead = ({ x, y }: Point, side: number, distance: number): Point =>
  new Point(x + distance * Math.cos(side), y + distance * Math.sin(side));

interface Line {
  /** Of a curve its ends and control points. */
  readonly corners: readonly MapPoint[];
  /** A curve is taken as straight between two of them. */
  readonly points: readonly MapPoint[];
}

const PIECES = 20;

export function lineWith(ends: Ends, shape: ERelationshipShape, offsets: Offsets): Line {
  const { ref1, ref2 } = ends;
  const bezier = new Bezier();
  [bezier.controlPPoint1, bezier.controlPPoint2] = offsets;
  const angle = lineAngle(ref1.getRef1Center(), ref2.getRef2Center(), shape);
  placeAtOutlines(bezier, ends, angle);
  bezier.reCalc(angle);
  const corners = cornersOf(shape, bezier, ref1.getYaspect(), ref2.getYaspect());
  if (corners) return { corners, points: corners };
  const points = Array.from({ length: PIECES + 1 }, (_, i) => bezier.pointOnBezier(i / PIECES));
  return { corners: bezier.get4Points(), points };
}

/** The cosine of the sharpest turn that still looks calm: a little more than a right angle. */
const SHARPEST = -0.45;

export function turnsBack({ corners }: Line): boolean {
  return corners.some((corner, i) => {
    const [before, after] = [corners[i - 1], corners[i + 1]];
    if (!before || !after) return false;
    const [a, b] = [corner.minus(before), after.minus(corner)];
    // Corners may lie on each other.
    return a.x * b.x + a.y * b.y < SHARPEST * Math.hypot(a.x, a.y) * Math.hypot(b.x, b.y) - 0.001;
  });
}
