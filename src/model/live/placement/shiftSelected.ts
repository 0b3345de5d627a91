/*
 * Moves the whole selection by one offset within a single edit step, so that one undo takes all of
 * it back. Each topic is moved and then mirrored if needed, and the map is settled once at the
 * end.
 */
import type { Point } from '../../../foundation/geometry/point.ts';
import { EditKind } from '../../properties/edits.ts';
import { MoveType } from '../../properties/viewEnums.ts';
import { edit } from '../edit.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { ancestorsOf, branchWithCallouts } from '../walks.ts';
import { mirrorAfterMove, moveAndRecord, moveTypeAmongOthers } from './moveBranch.ts';
import { centersOf } from './offsetWithLine.ts';
import { settleMoved } from './settleMoved.ts';

/** Moves the selected topics by keyboard. A single one takes its branch along, as when it is dragged. */
export function shiftSelected(map: MindMap, offset: Point): void {
  const topics = map.selectedTopics;
  if (topics.length === 0) return;
  const isOne = topics.length === 1;
  const { method_Switch_Topic_Position, method_Switch_Selected_Position } = EditKind;
  // These go along with a folded topic that is selected, too.
  const isTakenAlong = (topic: Topic) =>
    ancestorsOf(topic).some((parent) => parent.isFolded && parent.isSelected);
  edit(map, isOne ? method_Switch_Topic_Position : method_Switch_Selected_Position, (step) => {
    // Taken before anything moves, since settling needs the centres from before the step.
    const before = centersOf(topics.flatMap(branchWithCallouts));
    // A topic hidden under a folded, selected one is skipped, or it would move by the offset
    // twice.
    for (const topic of topics.filter((each) => !isTakenAlong(each))) {
      // Must be read before the move, which changes the box.
      const oldCenter = topic.box.center;
      const moveType = isOne ? MoveType.branchWithCallouts : moveTypeAmongOthers(topic);
      moveAndRecord(step, topic, offset, moveType);
      mirrorAfterMove(step, { root: topic, oldCenter, moveType });
    }
    settleMoved(step, map, topics, before);
  });
}
