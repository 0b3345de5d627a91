import { Point } from '../../../foundation/point.ts';
import { PMoveTypeEnum } from '../../properties/viewEnums.ts';
import type { PMapDocument } from '../map.ts';
import type { OpenStep } from '../ports.ts';
import { isOnOthers, wayOffOthers } from '../room/wayOffOthers.ts';
import { branchWithCallouts } from '../walks.ts';
import { shift } from './moveBranch.ts';
import { type FormerCenters, wayWithLine } from './wayWithLine.ts';

/** Callouts of boundaries and relationships hang on no topic, but stay near when the topics there have moved. */
export function bringCallouts(step: OpenStep, map: PMapDocument, before: FormerCenters): void {
  for (const line of [...map.boundaries, ...map.relationships]) {
    for (const callout of line.callouts) {
      // One that was moved itself is where it was wanted.
      const way = before.has(callout) ? Point.empty : wayWithLine(line, callout, before);
      if (way.length < 1) continue;
      shift(step, callout, way, PMoveTypeEnum.withCallouts);
      // Nobody has put it there, so it must not cover what is.
      if (isOnOthers(callout))
        shift(step, callout, wayOffOthers(branchWithCallouts(callout)), PMoveTypeEnum.withCallouts);
    }
  }
}
