/** Moves a topic and what goes with it as one piece: for drags, for new parents, and for undo and redo of both. */
import { type MapPoint, Point } from '../../../foundation/point.ts';
import { PMoveTypeEnum } from '../../properties/viewEnums.ts';
import type { PTopic } from '../items/topic.ts';
import { branchOf, branchWithCallouts, calloutsBelow } from '../walks.ts';
import { afterTopicCreated } from './placement.ts';

/** Where a topic goes that brings its subtopics to a new parent. */
const REPARENT_SHIFT = new Point(200, 0);

/** The offsets of a branch's topics from the centre of its root, taken before the branch is moved. */
export type Deltas = ReadonlyMap<PTopic, Point>;

/** A topic on its way to another place. */
export interface DragTopicValues {
  readonly lastSelected: PTopic;
  /** Its centre before the move. */
  readonly oldPoint: MapPoint;
  readonly moveType: PMoveTypeEnum;
  readonly deltas: Deltas;
}

export function backupBeforeMove(root: PTopic): Deltas {
  const { center } = root.box;
  return new Map(branchWithCallouts(root).map((topic) => [topic, topic.box.center.minus(center)]));
}

const MOVING: Readonly<Record<PMoveTypeEnum, (root: PTopic) => PTopic[]>> = {
  [PMoveTypeEnum.withCallouts]: branchWithCallouts,
  [PMoveTypeEnum.onlyMe]: (root) => [root],
  [PMoveTypeEnum.meAndCallouts]: calloutsBelow,
  [PMoveTypeEnum.noCallouts]: branchOf,
};

/** The root itself, and what goes with it. */
export function movingWith(root: PTopic, moveType: PMoveTypeEnum): PTopic[] {
  // Change records of other programs may hold other numbers.
  const moving = MOVING[moveType] ?? branchWithCallouts;
  return moving(root);
}

/** Brings the root's centre to the point, and along with it the topics that the type of move covers. */
export function move(root: PTopic, point: MapPoint, moveType: PMoveTypeEnum, deltas: Deltas): void {
  for (const topic of movingWith(root, moveType))
    topic.box.setCenter(point.plus(deltas.get(topic) ?? Point.empty));
}

/** Brings a topic with everything below it to its place under the parent that it has just got. */
export function positionUnderNewParent(topic: PTopic, deltas: Deltas): void {
  const start = topic.box.center;
  const isLeaf = topic.children.length === 0 && topic.callouts.length === 0;
  if (isLeaf) afterTopicCreated(topic);
  else move(topic, start.plus(REPARENT_SHIFT), PMoveTypeEnum.withCallouts, deltas);
}

/** As `move`, for who has not held the topic before. */
export function moveTo(topic: PTopic, point: MapPoint, moveType: PMoveTypeEnum): void {
  move(topic, point, moveType, backupBeforeMove(topic));
}
