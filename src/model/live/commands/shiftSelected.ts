import type { Point } from '../../../foundation/point.ts';
import { TRMainNameEnum, TRMethodAliasEnum } from '../../properties/edits.ts';
import { PMoveTypeEnum } from '../../properties/viewEnums.ts';
import { edit } from '../edit.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import type { OpenStep } from '../ports.ts';
import { followHeights } from './followHeights.ts';
import { backupBeforeMove, moveTo, turnWithHand, wholeWay } from './moveBranch.ts';

/** Moves the selected topics by so much, for hands without a pointer. As in a drag, a single one takes its branch along. */
export function shiftSelected(map: PMapDocument, way: Point): void {
  const topics = map.selectedTopics;
  if (topics.length === 0) return;
  const isOne = topics.length === 1;
  const { method_Switch_Topic_Position, method_Switch_Selected_Position } = TRMainNameEnum;
  edit(map, isOne ? method_Switch_Topic_Position : method_Switch_Selected_Position, (step) => {
    for (const topic of topics)
      shift(step, topic, way, isOne ? PMoveTypeEnum.withCallouts : PMoveTypeEnum.onlyMe);
    followHeights(topics);
  });
}

export function shift(step: OpenStep, topic: PTopic, way: Point, moveType: PMoveTypeEnum): void {
  const oldPoint = topic.box.center;
  const deltas = backupBeforeMove(topic);
  const { end, from, to } = wholeWay(oldPoint, oldPoint.plus(way));
  moveTo(topic, end, moveType);
  step.addMethod(topic, [from, String(moveType), to], TRMethodAliasEnum.method_Switch_Topic_Position);
  turnWithHand(step, { lastSelected: topic, oldPoint, moveType, deltas });
}
