import type { MapPoint } from '../../../foundation/point.ts';
import { PMoveTypeEnum } from '../../properties/viewEnums.ts';
import type { PTopic } from '../items/topic.ts';
import type { OpenStep } from '../ports.ts';
import { boxAt } from '../room/boxOf.ts';
import { makeRoom } from '../room/makeRoom.ts';
import { spaceOfBranch } from '../room/space.ts';
import { sideOf } from './followHeights.ts';
import { shift } from './moveBranch.ts';

/**
 * A hand may put a topic wherever it likes. But whoever drops it onto its siblings means a place between them: there they
 * make room, and close the gap that it has left.
 */
export function joinColumn(step: OpenStep, topic: PTopic, formerCenter: MapPoint): void {
  const { pTarent: parent, map } = topic;
  const space = spaceOfBranch(topic);
  const isCovered = (other: PTopic) => other !== topic && space.isNear(spaceOfBranch(other), 0);
  if (!parent || !sideOf(topic).some(isCovered)) return;
  const left = new Map([[parent, [boxAt(topic, formerCenter)]]]);
  const moves = makeRoom(map, new Map([[topic, undefined]]), left);
  for (const [each, way] of moves) shift(step, each, way, PMoveTypeEnum.onlyMe);
}
