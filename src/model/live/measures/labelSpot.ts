/** Where the label of a relationship stands so that it covers no text, and no label that was placed before it. */
import { isPointInPolygon } from '../../../foundation/hull.ts';
import { type MapPoint, Point } from '../../../foundation/point.ts';
import { area, closestPoint, isThrough, lengthOf } from '../../../foundation/polyline.ts';
import { RectF } from '../../../foundation/rect.ts';
import { TextRect } from '../../../foundation/textRect.ts';
import { tiePath } from '../../../foundation/ties.ts';
import type { PRelationship } from '../items/relationship.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import type { RelationshipLabel } from './relationshipLabel.ts';
import { wayToStored } from './storedPlaces.ts';
import type { TopicTie } from './tiePins.ts';

/** Without any of these a label stands on the middle of its line. */
export interface LabelSpot {
  /** The text stands straight beside the line: from the middle of the line to that of the text's lower edge. */
  readonly beside?: Point;
  /** It lies on the other side of the line. */
  readonly isTurned?: boolean;
  /** How far it is moved along a curve, from -1 to 1: there it comes to the ends. */
  readonly along?: number;
  /** Something runs or stands there too, so the label covers it. */
  readonly hasGround?: boolean;
}

export const isSameSpot = (a: LabelSpot | null, b: LabelSpot | null): boolean =>
  [a?.isTurned, a?.along, a?.hasGround, String(a?.beside)].join() ===
  [b?.isTurned, b?.along, b?.hasGround, String(b?.beside)].join();

/** The nearest places come first. */
const ALONG = [0, -0.4, 0.4, -0.8, 0.8];
const PARTS = [0.5, 0.35, 0.65, 0.2, 0.8];
/** From the line to a text that stands beside it, in map units. */
const GAPS = [5, 14, 28, 46];
const SIDES = [
  [0, -1],
  [0, 1],
  [1, 0],
  [-1, 0],
] as const;
/** How much further from its line a label stands rather than over another one, in map units. */
const OVER = { tie: 40, relationship: 15 };
/** And rather than behind a text, where it would seem to belong to something else. */
const BEHIND_TEXT = 60;
/** Of a line to a topic, each as straight as a label is exact. */
const STRETCHES = 8;
/** How near a label comes to other texts, in map units: on its line it may touch them. */
const NEAR = { onLine: -1, beside: 3 };
/** How near its own line may come to it from elsewhere. */
const NEAR_ITSELF = 2;

/** What of the map counts for a label. */
export function aroundLabel({ label }: PRelationship, line: readonly MapPoint[]): RectF {
  const { width, height } = label.measure();
  return RectF.around(...line).grownBy(width + height + Math.max(...GAPS));
}

/**
 * The boxes that a label takes, one after the other: in a single one around a slanted text, much would count that is free.
 */
export function boxesAlong({ label }: PRelationship): RectF[] {
  const { width, height } = label.measure();
  const ring = label.area();
  const half = Math.floor(ring.length / 2);
  // The second half of the ring leads back along the other side of the text.
  const middle = ring
    .slice(0, half)
    .map((point, i) => point.plus(ring[2 * half - 1 - i] ?? point).dividedBy(2));
  const count = Math.ceil(width / height);
  return Array.from({ length: count }, (_, i) =>
    RectF.around(pointAlong(middle, (i + 0.5) / count)).grownBy(height / 2),
  );
}

/** Nothing where the label can stand on the middle of its line. It can cover the lines that are drawn before its own. */
export function findSpot(
  relationship: PRelationship,
  texts: readonly RectF[],
  before: readonly PRelationship[],
): LabelSpot | null {
  const { label } = relationship;
  const line = relationship.getPolyLine();
  const isFree = (ring: readonly MapPoint[], distance: number) =>
    !texts.some((text) => isThrough(ring, text, distance) || isPointInPolygon(ring, text.getCenter()));
  if (label.hasRoomOnLine) {
    let overTie: LabelSpot | null | undefined;
    for (const spot of spotsOnLine(label)) {
      const ring = label.area(spot);
      if (!isFree(ring, NEAR.onLine) || comesBack(line, ring, label, spot)) continue;
      const ties = tiesIn(relationship.map, RectF.around(...ring));
      if (!ties.some((tie) => tie.some((part) => isThrough(ring, part)))) return spot;
      if (overTie === undefined) overTie = spot;
    }
    if (overTie !== undefined) return overTie;
  }
  const around = aroundLabel(relationship, line);
  const tiesNear = tiesIn(relationship.map, around);
  const lines = before
    .filter(({ bezier }) => area(bezier.get4Points())?.isIntersecting(around))
    .map((other) => other.getPolyLine());
  let best: LabelSpot = label.hasRoomOnLine ? { hasGround: true } : { beside: new Point(), hasGround: true };
  let least = Number.POSITIVE_INFINITY;
  for (const { beside, gap, from } of placesBeside(relationship, line)) {
    const area = label.area({ beside });
    const box = RectF.around(...area);
    if (!isFree(area, NEAR.beside) || isThrough(line, box, NEAR_ITSELF)) continue;
    const ties = tiesNear.filter((tie) => tie.some((part) => part.isIntersecting(box))).length;
    const crossed =
      OVER.tie * ties + OVER.relationship * lines.filter((other) => isThrough(other, box)).length;
    if (gap + crossed >= least) continue;
    const isBehind = texts.some((text) => isThrough([from, box.getCenter()], text));
    const cost = gap + crossed + (isBehind ? BEHIND_TEXT : 0);
    if (cost >= least) continue;
    best = crossed > 0 ? { beside, hasGround: true } : { beside };
    least = cost;
  }
  return best;
}

/** A line that turns sharply may come back to the text that stands at a piece of it. */
function comesBack(
  line: readonly MapPoint[],
  ring: readonly MapPoint[],
  label: RelationshipLabel,
  spot: LabelSpot | null,
): boolean {
  if (label.isCurved) {
    const around = RectF.around(...ring).grownBy(NEAR_ITSELF);
    const edge = [...ring, ...ring.slice(0, 1)];
    const isNear = (point: MapPoint) =>
      isPointInPolygon(ring, point) || closestPoint(edge, point, NEAR_ITSELF) !== null;
    return line.some((point) => around.contains(point) && isNear(point));
  }
  const { anchor, angle } = label.line(spot);
  const asTextSees = (point: MapPoint) => {
    const { x, y } = point.minus(anchor);
    return TextRect.vectorPlusAngle(x, y, -angle);
  };
  const box = RectF.around(...ring.map(asTextSees));
  return isThrough(line.map(asTextSees), box, NEAR_ITSELF);
}

/** The middle of the line comes first, and is nothing special. */
const spotsOnLine = ({ isCurved }: RelationshipLabel): (LabelSpot | null)[] =>
  (isCurved ? ALONG : [0]).flatMap((along) =>
    [false, true].map((isTurned) => (along !== 0 || isTurned ? { along, isTurned } : null)),
  );

/** Whether nothing between the two boxes can lie in the area. */
const isApart = (a: RectF, b: RectF, area: RectF) =>
  (a.right < area.left && b.right < area.left) ||
  (a.left > area.right && b.left > area.right) ||
  (a.bottom < area.top && b.bottom < area.top) ||
  (a.top > area.bottom && b.top > area.bottom);

/** The lines from topics to their parents, as boxes around their stretches. */
function tiesIn({ topics }: PMapDocument, area: RectF): RectF[][] {
  const ties: RectF[][] = [];
  // Hundreds of labels may ask for the lines of thousands of topics.
  for (const topic of topics) {
    const { pTarent, box } = topic;
    if (!pTarent || isApart(pTarent.box.rect, box.rect, area) || !topic.isVisible) continue;
    const parts = stretchesOf(topic, pTarent).filter((part) => part.isIntersecting(area));
    if (parts.length > 0) ties.push(parts);
  }
  return ties;
}

/** A line stays the same as long as its topics stay, and several labels may be near. */
const stretches = new WeakMap<TopicTie, RectF[]>();

function stretchesOf(topic: PTopic, parent: PTopic): RectF[] {
  const { tie } = topic.box;
  if (!tie) return [];
  const known = stretches.get(tie);
  if (known) return known;
  const stored = { ...tie, from: tie.from.plus(wayToStored(parent)), to: tie.to.plus(wayToStored(topic)) };
  const made = tiePath(tie.shape, stored, 1)?.boxesAlong(STRETCHES) ?? [];
  stretches.set(tie, made);
  return made;
}

function* placesBeside(
  relationship: PRelationship,
  line: readonly MapPoint[],
): Iterable<{ beside: Point; gap: number; from: MapPoint }> {
  const { width, height } = relationship.label.measure();
  const middle = relationship.getPoint50();
  for (const gap of GAPS) {
    for (const part of PARTS) {
      const from = pointAlong(line, part);
      const at = from.minus(middle);
      for (const [x, y] of SIDES) {
        const beside = at.plus(new Point(x * (gap + width / 2), y * (gap + height / 2) + height / 2));
        yield { beside, gap, from };
      }
    }
  }
}

/** After that part of the line's length. */
function pointAlong(line: readonly MapPoint[], part: number): MapPoint {
  let left = part * lengthOf(line);
  for (const [i, to] of line.entries()) {
    const from = line[i - 1] ?? to;
    const piece = from.distanceTo(to);
    if (left <= piece && piece > 0) return from.plus(to.minus(from).times(left / piece));
    left -= piece;
  }
  return line.at(-1) ?? new Point();
}
