import { type MapPoint, Point } from '../../../foundation/point.ts';
import { RectF } from '../../../foundation/rect.ts';
import { PMoveTypeEnum } from '../../properties/viewEnums.ts';
import type { PTopic } from '../items/topic.ts';
import type { OpenStep } from '../ports.ts';
import { makeRoom } from '../room/makeRoom.ts';
import { spaceOfBranch } from '../room/space.ts';
import { sideOf } from './followHeights.ts';
import { shift } from './shiftSelected.ts';

/**
 * A hand may put a topic wherever it likes. But whoever drops it onto its siblings means a place between them: there they
 * make room, and close the gap that it has left.
 */
export function joinColumn(step: OpenStep, topic: PTopic, formerCenter: MapPoint): void {
  const { pTarent: parent, map, box } = topic;
  const space = spaceOfBranch(topic);
  const isCovered = (other: PTopic) => other !== topic && space.isNear(spaceOfBranch(other), 0);
  if (!parent || !sideOf(topic).some(isCovered)) return;
  const { width, height } = box.size;
  const left = RectF.at(formerCenter.minus(new Point(width / 2, height / 2)), box.size);
  const moves = makeRoom(map, new Map([[topic, undefined]]), new Map([[parent, [left]]]));
  for (const [each, way] of moves) shift(step, each, way, PMoveTypeEnum.onlyMe);
}
