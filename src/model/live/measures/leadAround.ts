/** Leads a relationship around the texts that it would run through, as a person would who draws it. */
import type { MapPoint } from '../../../foundation/point.ts';
import { area, isThrough, lengthOf } from '../../../foundation/polyline.ts';
import { RectF } from '../../../foundation/rect.ts';
import { ERelationshipShape } from '../../properties/enums.ts';
import { type IConnectable, isTopic } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import { bendOf } from './relationshipBends.ts';
import type { Ends } from './relationshipLine.ts';
import { lineWith, offsetsOn, pointAhead, turnsBack, type Way } from './relationshipWay.ts';

const SIDES = [0, Math.PI / 2, Math.PI, 1.5 * Math.PI];
/** How far out a line may go, in map units; each is about a fifth further than the one before it. */
const OUT = [24, 29, 35, 42, 50, 60, 72, 86, 103, 124, 149, 179, 215, 258] as const;
/** No line runs further from its ends than this. */
const REACH = 260;

/** From the line to the texts beside it. A label may stand between them. */
const CLEAR = { plain: 8, labelled: 16 };
/** Ends may be round, and then the line begins a little inside their boxes. */
const INSIDE = -3;

/** Lines that are shorter, also than their label, can hardly be seen between their ends. */
const SHORT = 40;
/** Who would have to go farther round than this, compared with the direct way, goes through. */
const MOST = { times: 2, more: 200 };
/** Nobody sees both ends at once that are further apart. */
const FAR = 1500;

/** How much shorter a way has to be to be taken in spite of that, in map units. */
const UNTIDY = { otherSide: 40, lineToParent: 150, linesToSubtopics: 300 };

/** What the way of a line hangs on, besides the texts near its ends. */
export interface Place {
  readonly ends: Ends;
  readonly shape: ERelationshipShape;
  /** Nothing without a label. */
  readonly labelWidth: number;
  /** The boxes of both ends: of a boundary with all that stands in it, of a relationship only the point that is met. */
  readonly own: readonly [RectF, RectF];
  /** Texts elsewhere are never in the way. */
  readonly near: RectF;
}

export function placeOf(ends: Ends, shape: ERelationshipShape, labelWidth: number): Place {
  const { ref1, ref2 } = ends;
  const start = RectF.around(ref1.getRef1Point(0), ...SIDES.map((side) => ref1.getRef1Point(side)));
  const end = RectF.around(ref2.getRef2Point(0), ...SIDES.map((side) => ref2.getRef2Point(side)));
  const near = start.grownBy(REACH);
  near.union(end.grownBy(REACH));
  return { ends, shape, labelWidth, own: [start, end], near };
}

export const isSamePlace = (a: Place, b: Place): boolean =>
  a.shape === b.shape && a.labelWidth === b.labelWidth && a.own.every((box, i) => b.own[i]?.equals(box));

/** Nothing where the line may run as it does by itself, and where there is no simple way round. */
export function wayAround(
  { ends, shape, labelWidth, own, near }: Place,
  texts: readonly RectF[],
): Way | null {
  const { ref1, ref2 } = ends;
  const distance = ref1.getRef1Center().distanceTo(ref2.getRef2Center());
  if (ref1 === ref2 || shape === ERelationshipShape.straightLineShape || distance > FAR) return null;
  const others = texts.filter(
    (text) => near.isIntersecting(text) && !own.some((box) => box.contains(text.getCenter())),
  );
  const direct = lineWith(ends, shape, [bendOf(ends, shape, 1), bendOf(ends, shape, 2)]);
  if (lengthOf(direct.points) >= Math.max(SHORT, labelWidth) && !isBlocked(direct.points, others, 0))
    return null;

  const clear = labelWidth > 0 ? CLEAR.labelled : CLEAR.plain;
  const most = MOST.times * distance + MOST.more;
  const isOpen = (point: MapPoint, side: number) =>
    !isBlocked([point, pointAhead(point, side, OUT[0])], others, clear);
  const sidesOfEnd = SIDES.filter((side) => isOpen(ref2.getRef2Point(side), side));
  let best: Way | null = null;
  let least = Number.POSITIVE_INFINITY;
  for (const from of SIDES.filter((side) => isOpen(ref1.getRef1Point(side), side))) {
    for (const to of sidesOfEnd) {
      const untidy = (from === to ? 0 : UNTIDY.otherSide) + crossing(ref1, from) + crossing(ref2, to);
      for (const out of OUT) {
        const way = { from, to, out };
        const line = lineWith(ends, shape, offsetsOn(way, ends, shape));
        const length = lengthOf(line.points);
        if (length > most || length + untidy >= least) break;
        if (turnsBack(line) || isBlocked(line.points, others, clear) || isBlocked(line.points, own, INSIDE))
          continue;
        best = way;
        least = length + untidy;
        break;
      }
    }
  }
  return best;
}

function isBlocked(line: readonly MapPoint[], texts: readonly RectF[], distance: number): boolean {
  const around = area(line)?.grownBy(Math.max(0, distance));
  return texts.some((text) => around?.isIntersecting(text) && isThrough(line, text.grownBy(distance)));
}

/** On some sides of a topic run the lines to its parent and its subtopics. */
function crossing(end: IConnectable, side: number): number {
  if (!isTopic(end)) return 0;
  const { x } = end.box.center;
  const isThere = (other: PTopic) => Math.round(Math.cos(side)) * (other.box.center.x - x) > 0;
  if (end.children.some((child) => child.isVisible && isThere(child))) return UNTIDY.linesToSubtopics;
  return end.pTarent && isThere(end.pTarent) ? UNTIDY.lineToParent : 0;
}
