/** Where the label of a relationship stands so that it covers no text. */
import { isPointInPolygon } from '../../../foundation/hull.ts';
import { type MapPoint, Point } from '../../../foundation/point.ts';
import { isThrough } from '../../../foundation/polyline.ts';
import { RectF } from '../../../foundation/rect.ts';
import { tiePath } from '../../../foundation/ties.ts';
import type { PRelationship } from '../items/relationship.ts';
import type { PMapDocument } from '../map.ts';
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
/** How much further from its line a label stands rather than over the line to a topic, in map units. */
const OVER_TIE = 40;
/** Of a line to a topic, each as straight as a label is exact. */
const STRETCHES = 8;
/** How near a label comes to other texts, in map units: on its line it may touch them. */
const NEAR = { onLine: -1, beside: 3 };

/** What of the map counts for a label. */
export function aroundLabel({ label }: PRelationship, line: readonly MapPoint[]): RectF {
  const { width, height } = label.measure();
  return RectF.around(...(line as [Point])).grownBy(width + height + Math.max(...GAPS));
}

/** Nothing where the label can stand on the middle of its line. */
export function findSpot(relationship: PRelationship, texts: readonly RectF[]): LabelSpot | null {
  const { label } = relationship;
  const line = relationship.getPolyLine();
  const isFree = (ring: readonly MapPoint[], distance: number) =>
    !texts.some(
      (text) => isThrough(ring, text.grownBy(distance)) || isPointInPolygon(ring, text.getCenter()),
    );
  if (label.hasRoomOnLine) {
    for (const along of label.isCurved ? ALONG : [0]) {
      for (const isTurned of [false, true]) {
        const spot = along !== 0 || isTurned ? { along, isTurned } : null;
        if (isFree(label.area(spot), NEAR.onLine)) return spot;
      }
    }
  }
  const taken = labelsBefore(relationship);
  const ties = tiesIn(relationship.map, aroundLabel(relationship, line));
  let best: LabelSpot = label.hasRoomOnLine ? { hasGround: true } : { beside: new Point(), hasGround: true };
  let least = Number.POSITIVE_INFINITY;
  for (const { beside, gap } of placesBeside(relationship, line)) {
    const area = label.area({ beside });
    const box = RectF.around(...(area as [Point]));
    if (!isFree(area, NEAR.beside) || isThrough(line, box)) continue;
    if (taken.some((other) => other.isIntersecting(box))) continue;
    const crossed = ties.filter((tie) => tie.some((part) => part.isIntersecting(box))).length;
    const cost = gap + crossed * OVER_TIE;
    if (cost >= least) continue;
    best = crossed > 0 ? { beside, hasGround: true } : { beside };
    least = cost;
  }
  return best;
}

/** The boxes around the labels that have found their spots already. */
function labelsBefore(relationship: PRelationship): RectF[] {
  const { relationships } = relationship.map;
  return relationships
    .slice(0, relationships.indexOf(relationship))
    .filter(({ isVisible, hasText }) => isVisible && hasText)
    .map(({ label }) => RectF.around(...(label.area() as [Point])));
}

/** Whether nothing between the two boxes can lie in the area. */
const isApart = (a: RectF, b: RectF, area: RectF) =>
  (a.right < area.left && b.right < area.left) ||
  (a.left > area.right && b.left > area.right) ||
  (a.bottom < area.top && b.bottom < area.top) ||
  (a.top > area.bottom && b.top > area.bottom);

/** The lines from topics to their parents, as boxes around their stretches. */
const tiesIn = ({ topics }: PMapDocument, area: RectF): RectF[][] =>
  topics.flatMap((topic) => {
    const { pTarent, box } = topic;
    // Hundreds of labels may ask for the lines of thousands of topics.
    if (!pTarent || isApart(pTarent.box.rect, box.rect, area) || !topic.isVisible) return [];
    const parts = box.tie ? stretchesOf(box.tie).filter((part) => part.isIntersecting(area)) : [];
    return parts.length > 0 ? [parts] : [];
  });

/** A line stays the same as long as its topics stay, and several labels may be near. */
const stretches = new WeakMap<TopicTie, RectF[]>();

function stretchesOf(tie: TopicTie): RectF[] {
  const known = stretches.get(tie);
  if (known) return known;
  const made = tiePath(tie.shape, tie, 1)?.boxesAlong(STRETCHES) ?? [];
  stretches.set(tie, made);
  return made;
}

function* placesBeside(
  relationship: PRelationship,
  line: readonly MapPoint[],
): Iterable<{ beside: Point; gap: number }> {
  const { width, height } = relationship.label.measure();
  const middle = relationship.getPoint50();
  for (const gap of GAPS) {
    for (const part of PARTS) {
      const at = pointAlong(line, part).minus(middle);
      for (const [x, y] of SIDES) {
        const beside = at.plus(new Point(x * (gap + width / 2), y * (gap + height / 2) + height / 2));
        yield { beside, gap };
      }
    }
  }
}

/** Curves have many corners, so that the share of these is near enough to that of the length. */
function pointAlong(line: readonly MapPoint[], part: number): MapPoint {
  const place = part * (line.length - 1);
  const [from, to] = [line[Math.floor(place)], line[Math.ceil(place)]];
  if (!from || !to) return new Point();
  return from.plus(to.minus(from).times(place % 1));
}
