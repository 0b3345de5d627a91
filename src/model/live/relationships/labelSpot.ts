/** Where the label of a relationship stands so that it covers no text, and no label that was placed before it. */
import { isPointInPolygon } from '../../../foundation/geometry/hull.ts';
import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
import { boundsOf, closestPoint, lengthOf, passesThrough } from '../../../foundation/geometry/polyline.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { TextRect } from '../../../shapes/textRect.ts';
import { tiePath } from '../../../shapes/ties.ts';
import type { Relationship } from '../items/relationship.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import type { TopicTie } from '../measures/tiePins.ts';
import type { RelationshipLabel } from './relationshipLabel.ts';
import { offsetToStored } from './storedPlaces.ts';

/** Without any of these a label stands on the middle of its line. */
export interface LabelSpot {
  /** Set when the text stands level beside the line: from the middle of the line to the middle of the text's lower edge. */
  readonly beside?: Point;
  /** The text lies on the other side of the line than usual. */
  readonly isOnOtherSide?: boolean;
  /** How far the text is moved along a curve: -1 is the start, 0 the middle and 1 the end. */
  readonly along?: number;
  /** The label covers something here, so the map's background colour is drawn behind it. */
  readonly hasBackground?: boolean;
}

export const isSameSpot = (a: LabelSpot | null, b: LabelSpot | null): boolean =>
  [a?.isOnOtherSide, a?.along, a?.hasBackground, String(a?.beside)].join() ===
  [b?.isOnOtherSide, b?.along, b?.hasBackground, String(b?.beside)].join();

/** Places to try along a line, from its middle outwards: for a text on a curve, and for one that stands beside the line. */
const PLACES_ON_CURVE = [0, -0.4, 0.4, -0.8, 0.8];
const PLACES_BESIDE_LINE = [0.5, 0.35, 0.65, 0.2, 0.8];
/** From the line to a text that stands beside it, in map units. */
const GAPS = [5, 14, 28, 46];
const SIDES = [
  [0, -1],
  [0, 1],
  [1, 0],
  [-1, 0],
] as const;
/** How much further from its line a label may stand in order not to cover another line, in map units. */
const CROSSING_COST = { tie: 40, relationship: 15 };
/** How much further it may stand in order not to be behind a text, where it would seem to belong to something else. */
const BEHIND_TEXT_COST = 60;
/** Number of boxes that stand for the tie to a topic. */
const BOXES_PER_TIE = 8;
/** How near a label comes to other texts, in map units: on its line it may touch them. */
const MIN_GAP = { onLine: -1, beside: 3 };
/** The least distance between a label and the other parts of its own line. */
const MIN_GAP_TO_ITSELF = 2;

/** The area in which other things can affect the place of the label. */
export function aroundLabel({ label }: Relationship, line: readonly MapPoint[]): Rect {
  const { width, height } = label.measure();
  return Rect.around(...line).grownBy(width + height + Math.max(...GAPS));
}

/** A row of boxes that covers the label. A single box around a slanted text would take up much free space. */
export function boxesAlong({ label }: Relationship): Rect[] {
  const { width, height } = label.measure();
  const ring = label.area();
  const half = Math.floor(ring.length / 2);
  // The second half of the ring leads back along the other side of the text.
  const middle = ring
    .slice(0, half)
    .map((point, i) => point.plus(ring[2 * half - 1 - i] ?? point).dividedBy(2));
  const count = Math.ceil(width / height);
  return Array.from({ length: count }, (_, i) =>
    Rect.around(pointAlong(middle, (i + 0.5) / count)).grownBy(height / 2),
  );
}

/** Returns null if the label can stay on the middle of its line. It can cover the lines in `drawnBefore`. */
export function findSpot(
  relationship: Relationship,
  texts: readonly Rect[],
  drawnBefore: readonly Relationship[],
): LabelSpot | null {
  const { label } = relationship;
  const line = relationship.getPolyLine();
  const isFree = (ring: readonly MapPoint[], distance: number) =>
    !texts.some((text) => passesThrough(ring, text, distance) || isPointInPolygon(ring, text.getCenter()));
  if (label.hasRoomOnLine) {
    let overTie: LabelSpot | null | undefined;
    for (const spot of spotsOnLine(label)) {
      const ring = label.area(spot);
      if (!isFree(ring, MIN_GAP.onLine) || crossesItself(line, ring, label, spot)) continue;
      const ties = tiesIn(relationship.map, Rect.around(...ring));
      if (!ties.some((tie) => tie.some((part) => passesThrough(ring, part)))) return spot;
      if (overTie === undefined) overTie = spot;
    }
    if (overTie !== undefined) return overTie;
  }
  const around = aroundLabel(relationship, line);
  const tiesNear = tiesIn(relationship.map, around);
  const lines = drawnBefore
    .filter(({ bezier }) => boundsOf(bezier.get4Points())?.isIntersecting(around))
    .map((other) => other.getPolyLine());
  let best: LabelSpot = label.hasRoomOnLine
    ? { hasBackground: true }
    : { beside: new Point(), hasBackground: true };
  let lowestCost = Number.POSITIVE_INFINITY;
  for (const { beside, gap, from } of placesBeside(relationship, line)) {
    const area = label.area({ beside });
    const box = Rect.around(...area);
    if (!isFree(area, MIN_GAP.beside) || passesThrough(line, box, MIN_GAP_TO_ITSELF)) continue;
    const ties = tiesNear.filter((tie) => tie.some((part) => part.isIntersecting(box))).length;
    const crossed =
      CROSSING_COST.tie * ties +
      CROSSING_COST.relationship * lines.filter((other) => passesThrough(other, box)).length;
    if (gap + crossed >= lowestCost) continue;
    const isBehind = texts.some((text) => passesThrough([from, box.getCenter()], text));
    const cost = gap + crossed + (isBehind ? BEHIND_TEXT_COST : 0);
    if (cost >= lowestCost) continue;
    best = crossed > 0 ? { beside, hasBackground: true } : { beside };
    lowestCost = cost;
  }
  return best;
}

/** Whether the line turns back and runs through its own label, or close to it. */
function crossesItself(
  line: readonly MapPoint[],
  ring: readonly MapPoint[],
  label: RelationshipLabel,
  spot: LabelSpot | null,
): boolean {
  if (label.isCurved) {
    const around = Rect.around(...ring).grownBy(MIN_GAP_TO_ITSELF);
    const edge = [...ring, ...ring.slice(0, 1)];
    const isNear = (point: MapPoint) =>
      isPointInPolygon(ring, point) || closestPoint(edge, point, MIN_GAP_TO_ITSELF) !== null;
    return line.some((point) => around.contains(point) && isNear(point));
  }
  const { anchor, angle } = label.lineAt(spot);
  const inTextFrame = (point: MapPoint) => {
    const { x, y } = point.minus(anchor);
    return TextRect.vectorPlusAngle(x, y, -angle);
  };
  const box = Rect.around(...ring.map(inTextFrame));
  return passesThrough(line.map(inTextFrame), box, MIN_GAP_TO_ITSELF);
}

/** The places on the line in the order in which they are tried; null is the usual one, on the middle. */
const spotsOnLine = ({ isCurved }: RelationshipLabel): (LabelSpot | null)[] =>
  (isCurved ? PLACES_ON_CURVE : [0]).flatMap((along) =>
    [false, true].map((isOnOtherSide) => (along !== 0 || isOnOtherSide ? { along, isOnOtherSide } : null)),
  );

/** Whether both boxes lie on the same side of the area, so that no line between them crosses it. */
const areOnSameSide = (a: Rect, b: Rect, area: Rect) =>
  (a.right < area.left && b.right < area.left) ||
  (a.left > area.right && b.left > area.right) ||
  (a.bottom < area.top && b.bottom < area.top) ||
  (a.top > area.bottom && b.top > area.bottom);

/** The ties between topics that cross the area, each as a row of boxes. */
function tiesIn({ topics }: MindMap, area: Rect): Rect[][] {
  const ties: Rect[][] = [];
  // The cheap tests come first: hundreds of labels may look at the ties of thousands of topics.
  for (const topic of topics) {
    const { parentTopic, box } = topic;
    if (!parentTopic || areOnSameSide(parentTopic.box.rect, box.rect, area) || !topic.isVisible) continue;
    const parts = boxesOfTie(topic, parentTopic).filter((part) => part.isIntersecting(area));
    if (parts.length > 0) ties.push(parts);
  }
  return ties;
}

/** The boxes of each tie, for all labels near it. Topics that move get a new tie object. */
const boxesByTie = new WeakMap<TopicTie, Rect[]>();

function boxesOfTie(topic: Topic, parent: Topic): Rect[] {
  const { tie } = topic.box;
  if (!tie) return [];
  const known = boxesByTie.get(tie);
  if (known) return known;
  const stored = {
    ...tie,
    from: tie.from.plus(offsetToStored(parent)),
    to: tie.to.plus(offsetToStored(topic)),
  };
  const made = tiePath(tie.shape, stored, 1)?.boxesAlong(BOXES_PER_TIE) ?? [];
  boxesByTie.set(tie, made);
  return made;
}

function* placesBeside(
  relationship: Relationship,
  line: readonly MapPoint[],
): Iterable<{ beside: Point; gap: number; from: MapPoint }> {
  const { width, height } = relationship.label.measure();
  const middle = relationship.getPoint50();
  for (const gap of GAPS) {
    for (const part of PLACES_BESIDE_LINE) {
      const from = pointAlong(line, part);
      const at = from.minus(middle);
      for (const [x, y] of SIDES) {
        const beside = at.plus(new Point(x * (gap + width / 2), y * (gap + height / 2) + height / 2));
        yield { beside, gap, from };
      }
    }
  }
}

/** The point after that part of the line's length. */
function pointAlong(line: readonly MapPoint[], part: number): MapPoint {
  let remaining = part * lengthOf(line);
  for (const [i, to] of line.entries()) {
    const from = line[i - 1] ?? to;
    const piece = from.distanceTo(to);
    if (remaining <= piece && piece > 0) return from.plus(to.minus(from).times(remaining / piece));
    remaining -= piece;
  }
  return line.at(-1) ?? new Point();
}
