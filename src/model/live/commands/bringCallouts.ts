/** Callouts of boundaries and relationships hang on no topic, but stay near. */
import type { Point } from '../../../foundation/point.ts';
import { isOnOthers, wayOffOthers } from '../clearance/wayOffOthers.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { leadRelationships } from '../measures/leadRelationships.ts';
import { isSameWay } from '../measures/relationshipWay.ts';
import type { OpenStep } from '../ports.ts';
import { branchWithCallouts } from '../walks.ts';
import { shift } from './moveBranch.ts';
import { type FormerCenters, wayWithLine } from './wayWithLine.ts';

/** They go along when the topics there have moved. */
export function bringCallouts(step: OpenStep, map: PMapDocument, before: FormerCenters): void {
  for (const boundary of map.boundaries) {
    for (const callout of boundary.callouts) {
      if (!before.has(callout)) bring(step, callout, wayWithLine(boundary, callout, before));
    }
  }
  keepingCallouts(map, before)(step);
}

/**
 * Those of a relationship that is led another way keep their place beside its middle. To be asked before others go
 * aside: what takes the place of a line often pushes its callouts away, too.
 */
export function keepingCallouts(
  map: PMapDocument,
  before: FormerCenters = new Map(),
): (step: OpenStep) => void {
  const hanging = map.relationships.flatMap((line) => {
    const { way, middleBefore, callouts } = line;
    // One that was moved itself is where it was wanted.
    const following = callouts.filter((callout) => !before.has(callout));
    return following.map((callout) => {
      const along = wayWithLine(line, callout, before);
      const offset = middleBefore && callout.box.center.plus(along).minus(middleBefore);
      return { line, way, callout, along, offset };
    });
  });
  return (step) => {
    if (hanging.length === 0) return;
    leadRelationships(map);
    for (const { line, way, callout, along, offset } of hanging) {
      const isLedElsewhere = line.isVisible && !isSameWay(way, line.way);
      if (isLedElsewhere && offset) {
        const toMiddle = line.getPoint50().minus(callout.box.center);
        bring(step, callout, toMiddle.plus(offset), offset.times(-2));
      } else bring(step, callout, along);
    }
  };
}

/** Nobody has put it there, so it must not cover what is: it goes to the next free place, or to the other side of its line. */
function bring(step: OpenStep, callout: PTopic, way: Point, toOtherSide?: Point): void {
  if (way.length < 1) return;
  shift(step, callout, way);
  if (!isOnOthers(callout)) return;
  const off = wayOffOthers(branchWithCallouts(callout));
  const isNearer = toOtherSide && toOtherSide.length < off.length && !isOnOthers(callout, toOtherSide);
  shift(step, callout, isNearer ? toOtherSide : off);
}
