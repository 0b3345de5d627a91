import { type MapPoint, Point } from '../../../foundation/point.ts';
import { isBoundary, isTopic, type MapItem } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import { branchOf, hangsOn } from '../walks.ts';

/** Where topics stood before they were moved. */
export type FormerCenters = ReadonlyMap<PTopic, MapPoint>;

export const centersOf = (topics: readonly PTopic[]): FormerCenters =>
  new Map(topics.map((topic) => [topic, topic.box.center]));

/**
 * Callouts of boundaries and relationships go along with the middle of the topics there; to the other side of it when
 * these have turned round.
 */
export function wayWithLine(line: MapItem, callout: PTopic, before: FormerCenters): Point {
  const ends = hangsOn(line)
    .flatMap((end) => (isBoundary(end) ? end.parents : end))
    .filter(isTopic);
  // A subtopic that comes into a boundary, or moves in it, does not bring the boundary elsewhere.
  if (!ends.some((end) => before.has(end))) return Point.empty;
  const topics = isBoundary(line) ? ends.flatMap(branchOf) : ends;
  const now = topics.map(({ box }) => box.center);
  const former = topics.map((topic) => before.get(topic) ?? topic.box.center);
  const [from, to] = [middleOf(former), middleOf(now)];
  const way = to.minus(from);
  const sameSide = former.reduce((sum, { x }, i) => sum + (x - from.x) * ((now[i]?.x ?? to.x) - to.x), 0);
  const isTurned = isBoundary(line) && sameSide < 0;
  return isTurned ? way.plus(new Point(2 * (from.x - callout.box.center.x), 0)) : way;
}

const middleOf = (points: readonly Point[]): Point =>
  points.reduce((sum, point) => sum.plus(point), Point.empty).times(1 / Math.max(1, points.length));
