import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
import { isBoundary, isTopic, type MapItem, type MapObject } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import { branchOf, dependenciesOf } from '../walks.ts';

/** Where topics stood before they were moved. */
export type FormerCenters = ReadonlyMap<Topic, MapPoint>;

export const centersOf = (topics: readonly Topic[]): FormerCenters =>
  new Map(topics.map((topic) => [topic, topic.box.center]));

/**
 * How far a callout has to move with its boundary or relationship when the topics there have moved. If the branches in a boundary
 * were mirrored, its callout goes to the other side, too.
 */
export function offsetWithLine(line: MapItem, callout: Topic, before: FormerCenters): Point {
  const ends = topicsAt(dependenciesOf(line));
  // A boundary does not follow subtopics that were only moved inside it.
  if (!ends.some((end) => before.has(end))) return new Point();
  const formerOf = (topic: Topic) => before.get(topic) ?? topic.box.center;
  const [from, to] = [middleOf(ends.map(formerOf)), middleOf(ends.map(({ box }) => box.center))];
  const offset = to.minus(from);
  if (!isBoundary(line)) return offset;
  const sameSide = ends
    .flatMap(branchOf)
    .reduce((sum, topic) => sum + (formerOf(topic).x - from.x) * (topic.box.center.x - to.x), 0);
  return sameSide < 0 ? offset.plus(new Point(2 * (from.x - callout.box.center.x), 0)) : offset;
}

/** The topics at which a line ends, or that are in the boundaries there. */
export const topicsAt = (ends: readonly MapObject[]): Topic[] =>
  ends.flatMap((end) => (isBoundary(end) ? end.enclosed : end)).filter(isTopic);

export const middleOfEnds = (ends: readonly MapObject[]): Point =>
  middleOf(topicsAt(ends).map(({ box }) => box.center));

const middleOf = (points: readonly Point[]): Point =>
  points.reduce((sum, point) => sum.plus(point), new Point()).times(1 / Math.max(1, points.length));
