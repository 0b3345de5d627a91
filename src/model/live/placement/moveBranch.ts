/** Moves a topic and what goes with it as one piece: for drags, for new parents, and for undo and redo of both. */
import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
import { MethodId } from '../../properties/edits.ts';
import { MoveType } from '../../properties/viewEnums.ts';
import { coversOthers, offsetToFreePlace } from '../clearance/offsetToFreePlace.ts';
import type { Topic } from '../items/topic.ts';
import type { OpenStep } from '../ports.ts';
import { branchOf, branchWithCallouts, calloutsBelow } from '../walks.ts';
import { centersOf } from './offsetWithLine.ts';
import { mirrorAwayFromParent, moveBy } from './placement.ts';

/** The offsets of a branch's topics from the centre of its root, taken before the branch is moved. */
type BranchOffsets = ReadonlyMap<Topic, Point>;

/** A topic on its way to another place. */
export interface BranchMove {
  readonly root: Topic;
  /** Its centre before the move. */
  readonly oldCenter: MapPoint;
  readonly moveType: MoveType;
  readonly offsets: BranchOffsets;
}

export function offsetsFromRoot(root: Topic): BranchOffsets {
  const { center } = root.box;
  return new Map(branchWithCallouts(root).map((topic) => [topic, topic.box.center.minus(center)]));
}

/** Where the topics of the branch stood. */
export const centersBefore = ({ oldCenter, offsets }: BranchMove): Map<Topic, MapPoint> =>
  new Map(Array.from(offsets, ([topic, offset]) => [topic, oldCenter.plus(offset)]));

const TOPICS_MOVING: Readonly<Record<MoveType, (root: Topic) => Topic[]>> = {
  [MoveType.branchWithCallouts]: branchWithCallouts,
  [MoveType.topicOnly]: (root) => [root],
  [MoveType.topicWithCallouts]: calloutsBelow,
  [MoveType.branchOnly]: branchOf,
};

/** The root itself, and what goes with it. */
export function movingWith(root: Topic, moveType: MoveType): Topic[] {
  // Change records of other programs may hold other numbers.
  const moving = TOPICS_MOVING[moveType] ?? branchWithCallouts;
  return moving(root);
}

/** Of several topics that are moved together, each moves alone. But a folded one takes its branch along, which nobody sees. */
export const moveTypeAmongOthers = ({ isFolded }: Topic): MoveType =>
  isFolded ? MoveType.branchWithCallouts : MoveType.topicOnly;

/** Brings the root's centre to the point, and along with it the topics that the type of move covers. */
export function moveWithOffsets(
  root: Topic,
  point: MapPoint,
  moveType: MoveType,
  offsets: BranchOffsets,
): void {
  for (const topic of movingWith(root, moveType))
    topic.box.setCenter(point.plus(offsets.get(topic) ?? new Point()));
}

/** Moves a topic, with what the type of move covers, as far as brings its centre to the point. */
export function moveTo(root: Topic, point: MapPoint, moveType: MoveType): void {
  moveBy(movingWith(root, moveType), point.minus(root.box.center));
}

/** Moves a topic, with what the type of move covers, and records that. */
export function moveAndRecord(
  step: OpenStep,
  topic: Topic,
  offset: Point,
  moveType = MoveType.branchWithCallouts,
): void {
  const start = topic.box.center;
  moveBy(movingWith(topic, moveType), offset);
  recordMove(step, topic, start, moveType);
}

/**
 * Moves many branches, and records that. The outer ones have to come first: those inside others also move along with them, but each
 * topic is moved only once. Returns how far each topic has moved.
 */
export function moveAllAndRecord(step: OpenStep, branches: ReadonlyMap<Topic, Point>): Map<Topic, Point> {
  const offsets = new Map<Topic, Point>();
  for (const branch of branches.keys()) {
    if (offsets.has(branch)) continue;
    for (const topic of branchWithCallouts(branch)) {
      const fromParent = (topic.parentTopic && offsets.get(topic.parentTopic)) ?? new Point();
      const own = branches.get(topic);
      const offset = own ? fromParent.plus(own) : fromParent;
      const start = topic.box.center.plus(fromParent);
      moveBy([topic], offset);
      offsets.set(topic, offset);
      if (own) recordMove(step, topic, start, MoveType.branchWithCallouts);
    }
  }
  return offsets;
}

/** Records that a topic has moved, along with what the type of move covers. */
export function recordMove(step: OpenStep, topic: Topic, start: MapPoint, moveType: MoveType): void {
  const values = [start, String(moveType), topic.box.center];
  step.addMethod(topic, values, MethodId.method_Switch_Topic_Position);
}

/** Records that a topic has moved without its branch, if it is not at `start` any more. */
export function recordOwnMove(step: OpenStep, topic: Topic, start: MapPoint): void {
  if (!topic.box.center.equals(start)) recordMove(step, topic, start, MoveType.topicOnly);
}

/** Mirrors a branch that the user has moved to the other side of its parent, so that it doesn't grow into the parent. */
export function mirrorAfterMove(step: OpenStep, branchMove: Omit<BranchMove, 'offsets'>): void {
  const { root, moveType } = branchMove;
  if (isToBeMirrored(branchMove)) mirrorSubtopics(step, root, movingWith(root, moveType));
}

function isToBeMirrored({ root, oldCenter, moveType }: Omit<BranchMove, 'offsets'>): boolean {
  const { parentTopic, box, isSubtopic } = root;
  const moving = movingWith(root, moveType);
  if (!parentTopic || !isSubtopic || !root.children.every((child) => moving.includes(child))) return false;
  const { x } = parentTopic.box.center;
  return oldCenter.x <= x !== box.center.x <= x;
}

/** How far a dropped branch has to move so that it covers nothing, also after `mirrorAfterMove`. In free room, it stays. */
export function offsetFromDrop(branchMove: BranchMove): Point {
  const moving = movingWith(branchMove.root, branchMove.moveType);
  const centers = centersOf(moving);
  if (isToBeMirrored(branchMove)) mirrorAwayFromParent(branchMove.root);
  const offset = coversOthers(branchMove.root, moving) ? offsetToFreePlace(moving) : new Point();
  for (const [topic, center] of centers) topic.box.setCenter(center);
  return offset;
}

/** Moves subtopics off the side that faces the topic's parent (see `mirrorAwayFromParent`), and records that. */
export function mirrorSubtopics(step: OpenStep, topic: Topic, moving = branchWithCallouts(topic)): void {
  const centers = centersOf(moving);
  mirrorAwayFromParent(topic);
  for (const [each, center] of centers) recordOwnMove(step, each, center);
}
