/** Takes topics off their parents, or hangs them on others. */
import { Guid } from '../../../foundation/guid.ts';
import { EditKind } from '../../properties/edits.ts';
import { MoveType } from '../../properties/viewEnums.ts';
import { edit } from '../edit.ts';
import { startsRainbow, updateRainbowColor } from '../formats/rainbow.ts';
import { isAlive, type MapItem } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import { setParent } from '../items/topicTree.ts';
import type { MindMap } from '../map.ts';
import {
  type BranchMove,
  centersBefore,
  moveWithOffsets,
  offsetsFromRoot,
  recordOwnMove,
} from '../placement/moveBranch.ts';
import { moveCalloutsAlong } from '../placement/moveCalloutsAlong.ts';
import { placeBranch } from '../placement/placement.ts';
import type { OpenStep } from '../ports.ts';
import { refreshVisibility } from '../visibility.ts';
import { branchWithCallouts, withDependencies } from '../walks.ts';
import { leaveSharedBoundaries } from './createLines.ts';
import { unfold } from './fold.ts';

/** The parent as change records name it: the empty identifier for none. */
export const idOfParent = ({ parent }: Topic): Guid => parent?.id ?? Guid.empty;
const typeOf = ({ topicType }: Topic) => String(topicType.getValue());

/** The selected topics float from now on, where they are. */
export function detachSelectedTopics(map: MindMap): void {
  const topics = map.selectedTopics.filter(({ parent }) => parent);
  if (topics.length === 0) return;
  edit(map, EditKind.method_Switch_Topic_Detach, (step) => {
    for (const topic of topics) detach(step, topic);
  });
}

/** Takes a topic off its parent, as a part of the open step. */
export function detach(step: OpenStep, topic: Topic): void {
  leaveSharedBoundaries(step, topic);
  const before = [idOfParent(topic), typeOf(topic)];
  const startedRainbow = startsRainbow(topic);
  setParent(topic, null);
  refreshVisibility(topic);
  step.addMethod(topic, [...before, typeOf(topic), idOfParent(topic)]);
  updateRainbowColor(topic, startedRainbow);
}

/** Whether a topic can hang there: not on itself, nor on anything that hangs on it at any distance. */
export const canHangOn = (topic: Topic, parent: MapItem): boolean =>
  isAlive(topic) && isAlive(parent) && !withDependencies([parent]).has(topic);

/**
 * Hangs a topic on another one, where it has been dropped; ask `canHangOn` before. It becomes the last subtopic there, or comes beside
 * the one that is given as `row`.
 */
export function reparentDragged(values: BranchMove, parent: Topic, row: Topic | null = null): void {
  const { root: topic, oldCenter, offsets } = values;
  edit(topic.map, EditKind.method_Switch_Topic_Parent, (step, past) => {
    leaveSharedBoundaries(step, topic);
    const before = [idOfParent(topic), typeOf(topic)];
    const startedRainbow = startsRainbow(topic);
    past.noteMoved(topic, centersBefore(values));
    const formerBoxes = new Map(branchWithCallouts(topic).map((each) => [each, each.box.rect.getCopy()]));
    setParent(topic, parent);
    // Parts of the branch may have stayed behind while the topic was dragged.
    moveWithOffsets(topic, topic.box.center, MoveType.branchWithCallouts, offsets);
    placeBranch(topic, formerBoxes, row && parent.children.includes(row) ? row : null);
    refreshVisibility(topic);
    step.addMethod(topic, [...before, oldCenter, topic.box.center, typeOf(topic), idOfParent(topic)]);
    // That record moves the branch in its former shape, so topics that were mirrored are recorded one by one.
    for (const [below, offset] of offsets) recordOwnMove(step, below, topic.box.center.plus(offset));
    moveCalloutsAlong(step, topic.map, centersBefore(values));
    unfold(step, parent);
    updateRainbowColor(topic, startedRainbow);
  });
}

/** Hangs a topic on another one, from where it stands; false when it cannot hang there. */
export function reparentInPlace(topic: Topic, parent: Topic): boolean {
  if (!canHangOn(topic, parent)) return false;
  const values: BranchMove = {
    root: topic,
    oldCenter: topic.box.center,
    moveType: MoveType.branchWithCallouts,
    offsets: offsetsFromRoot(topic),
  };
  reparentDragged(values, parent);
  return true;
}
