/** Where the control points of a relationship stand that nobody has moved: the nearer its ends, the flatter the line. */
import { Bezier } from '../../../foundation/geometry/bezier.ts';
import { PolarPoint } from '../../../foundation/geometry/point.ts';
import { RelationshipShape } from '../../properties/enums.ts';
import type { Ends, Offsets } from './relationshipLine.ts';

interface AutomaticBend {
  /** From the line between the ends, in radians; mirrored at the second end. */
  angle: number;
  /** Part of the way between the two outlines. */
  part: number;
  min: number;
  max?: number;
}

const CURVE: AutomaticBend = { angle: 0.7, part: 0.4, min: 20, max: 250 };
const BENDS: { readonly [S in RelationshipShape]?: AutomaticBend } = {
  [RelationshipShape.elbowLineShape]: { angle: 0.12, part: 0.33, min: 20 },
  [RelationshipShape.angledLineShape]: { angle: 0.5, part: 0.3, min: 20 },
};

/** Lines of level and upright pieces turn halfway between the sides that face each other, but at least this far from the ends. */
const MIN_EXIT = 10;

/** The offsets of the control points, as `Bezier` counts them, where nothing is in the line's way. */
export function bendsOf({ ref1, ref2 }: Ends, shape: RelationshipShape): Offsets {
  if (ref1 === ref2) {
    const turned = (angle: number) => Bezier.defaultOffset().turnBy(angle);
    return [turned(Math.PI / 4), turned(-Math.PI / 4)];
  }
  if (shape === RelationshipShape.straightLineShape)
    return [Bezier.straightOffset(1), Bezier.straightOffset(2)];
  if (shape === RelationshipShape.normalAngledLineShape) return facingOffsets({ ref1, ref2 });
  const { angle, part, min, max = Number.POSITIVE_INFINITY } = BENDS[shape] ?? CURVE;
  const distance = Math.min(max, Math.max(min, part * distanceBetween({ ref1, ref2 })));
  return [new PolarPoint(angle, distance), new PolarPoint(Math.PI - angle, distance)];
}

/** From outline to outline; 0 for items that overlap. */
function distanceBetween({ ref1, ref2 }: Ends): number {
  const [from, to] = [ref1.getOutgoingCenter(), ref2.getIncomingCenter()];
  const angle = from.angle(to);
  const [start, end] = [ref1.getOutgoingPoint(angle), ref2.getIncomingPoint(angle + Math.PI)];
  return Math.max(0, from.distanceTo(to) - from.distanceTo(start) - to.distanceTo(end));
}

/** Outlines count angles clockwise, offsets the other way round. */
const SIDES = [0, Math.PI / 2, Math.PI, 1.5 * Math.PI];

function facingOffsets({ ref1, ref2 }: Ends): Offsets {
  const gaps = SIDES.map((side) => {
    const [start, end] = [ref1.getOutgoingPoint(side), ref2.getIncomingPoint(side + Math.PI)];
    return { side, gap: (end.x - start.x) * Math.cos(side) + (end.y - start.y) * Math.sin(side) };
  });
  const { side, gap } = gaps.reduce((widest, next) => (next.gap > widest.gap ? next : widest));
  const distance = Math.max(MIN_EXIT, gap / 2);
  return [new PolarPoint(-side, distance), new PolarPoint(Math.PI - side, distance)];
}
