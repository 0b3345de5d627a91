import { type MapPoint, Point } from '../../../foundation/point.ts';
import { PMoveTypeEnum } from '../../properties/viewEnums.ts';
import { isBoundary, isTopic } from '../item.ts';
import type { PBoundary } from '../items/boundary.ts';
import type { PRelationship } from '../items/relationship.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import type { OpenStep } from '../ports.ts';
import { wayOffOthers } from '../room/wayOffOthers.ts';
import { branchOf, branchWithCallouts, hangsOn } from '../walks.ts';
import { shift } from './moveBranch.ts';

/** Where topics stood before somebody has moved them. */
type FormerCenters = ReadonlyMap<PTopic, MapPoint>;

export const centersOf = (topics: readonly PTopic[]): FormerCenters =>
  new Map(topics.map((topic) => [topic, topic.box.center]));

/** Callouts of boundaries and relationships hang on no topic, but stay near when the topics there have moved. */
export function bringCallouts(step: OpenStep, map: PMapDocument, before: FormerCenters): void {
  for (const line of [...map.boundaries, ...map.relationships]) {
    for (const callout of line.callouts) {
      // One that was moved itself is where it was wanted.
      const way = before.has(callout) ? Point.empty : wayWith(line, callout, before);
      if (way.length < 1) continue;
      shift(step, callout, way, PMoveTypeEnum.withCallouts);
      // Nobody has put it there, so it must not cover what is.
      const covers = ({ isVisible, box }: PTopic) => isVisible && box.rect.isIntersecting(callout.box.rect);
      if (map.topics.some((other) => other !== callout && covers(other)))
        shift(step, callout, wayOffOthers(branchWithCallouts(callout)), PMoveTypeEnum.withCallouts);
    }
  }
}

/** With the middle of the topics there; to the other side of it when these have turned round. */
function wayWith(line: PBoundary | PRelationship, callout: PTopic, before: FormerCenters): Point {
  const ends = hangsOn(line)
    .flatMap((end) => (isBoundary(end) ? end.parents : end))
    .filter(isTopic);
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
