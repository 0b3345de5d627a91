/** Moves a topic and what goes with it as one piece: for drags, for new parents, and for undo and redo of both. */
import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
import { MethodId } from '../../properties/edits.ts';
import { MoveType } from '../../properties/viewEnums.ts';
import type { Topic } from '../items/topic.ts';
import type { OpenStep } from '../ports.ts';
import { branchOf, branchWithCallouts, calloutsBelow } from '../walks.ts';
import { type FormerBoxes, mirrorAwayFromParent, moveBy, placeBranch } from './placement.ts';

/** The offsets of a branch's topics from the centre of its root, taken before the branch is moved. */
type Deltas = ReadonlyMap<Topic, Point>;

/** A topic on its way to another place. */
export interface DragTopicValues {
  readonly lastSelected: Topic;
  /** Its centre before the move. */
  readonly oldPoint: MapPoint;
  readonly moveType: MoveType;
  readonly deltas: Deltas;
}

export function backupBeforeMove(root: Topic): Deltas {
  const { center } = root.box;
  return new Map(branchWithCallouts(root).map((topic) => [topic, topic.box.center.minus(center)]));
}

/** Where the topics of the branch stood. */
export const centersBefore = ({ oldPoint, deltas }: DragTopicValues): Map<Topic, MapPoint> =>
  new Map(Array.from(deltas, ([topic, delta]) => [topic, oldPoint.plus(delta)]));

const MOVING: Readonly<Record<MoveType, (root: Topic) => Topic[]>> = {
  [MoveType.withCallouts]: branchWithCallouts,
  [MoveType.onlyMe]: (root) => [root],
  [MoveType.meAndCallouts]: calloutsBelow,
  [MoveType.noCallouts]: branchOf,
};

/** The root itself, and what goes with it. */
export function movingWith(root: Topic, moveType: MoveType): Topic[] {
  // Change records of other programs may hold other numbers.
  const moving = MOVING[moveType] ?? branchWithCallouts;
  return moving(root);
}

/** Brings the root's centre to the point, and along with it the topics that the type of move covers. */
export function move(root: Topic, point: MapPoint, moveType: MoveType, deltas: Deltas): void {
  for (const topic of movingWith(root, moveType))
    topic.box.setCenter(point.plus(deltas.get(topic) ?? Point.empty));
}

/** Brings a topic with everything below it to its place under the parent that it has just got. */
export function positionUnderNewParent(topic: Topic, deltas: Deltas, formerBoxes: FormerBoxes): void {
  // Parts of the branch may have stayed behind while the topic was dragged.
  move(topic, topic.box.center, MoveType.withCallouts, deltas);
  placeBranch(topic, formerBoxes);
}

/** As `move`, when no offsets were taken before. */
export function moveTo(root: Topic, point: MapPoint, moveType: MoveType): void {
  moveBy(movingWith(root, moveType), point.minus(root.box.center));
}

/** Moves a topic, with what the type of move covers, and records that. */
export function shift(step: OpenStep, topic: Topic, way: Point, moveType = MoveType.withCallouts): void {
  const start = topic.box.center;
  moveBy(movingWith(topic, moveType), way);
  recordMove(step, topic, start, moveType);
}

/**
 * The same for many branches, of which the outer ones have to come first. Those inside others also move along with them, but each
 * topic is moved only once. Returns how far each topic has moved.
 */
export function shiftAll(step: OpenStep, branches: ReadonlyMap<Topic, Point>): Map<Topic, Point> {
  const ways = new Map<Topic, Point>();
  for (const branch of branches.keys()) {
    if (ways.has(branch)) continue;
    for (const topic of branchWithCallouts(branch)) {
      const along = (topic.parentTopic && ways.get(topic.parentTopic)) ?? Point.empty;
      const own = branches.get(topic);
      const way = own ? along.plus(own) : along;
      const start = topic.box.center.plus(along);
      moveBy([topic], way);
      ways.set(topic, way);
      if (own) recordMove(step, topic, start, MoveType.withCallouts);
    }
  }
  return ways;
}

function recordMove(step: OpenStep, topic: Topic, start: MapPoint, moveType: MoveType): void {
  const values = [start, String(moveType), topic.box.center];
  step.addMethod(topic, values, MethodId.method_Switch_Topic_Position);
}

/** Records that a topic has moved without its branch, if it is not at `start` any more. */
export function recordShift(step: OpenStep, topic: Topic, start: MapPoint): void {
  if (!topic.box.center.equals(start)) recordMove(step, topic, start, MoveType.onlyMe);
}

/** Mirrors a branch that the user has moved to the other side of its parent, so that it doesn't grow into the parent. */
export function mirrorAfterMove(
  step: OpenStep,
  { lastSelected: topic, oldPoint, moveType }: Omit<DragTopicValues, 'deltas'>,
): void {
  const { parentTopic, box, isSubtopic } = topic;
  const moving = movingWith(topic, moveType);
  if (!parentTopic || !isSubtopic || !topic.children.every((child) => moving.includes(child))) return;
  const { x } = parentTopic.box.center;
  if (oldPoint.x <= x === box.center.x <= x) return;
  mirrorSubtopics(step, topic, moving);
}

/** Moves subtopics off the side that faces the topic's parent (see `mirrorAwayFromParent`), and records that. */
export function mirrorSubtopics(step: OpenStep, topic: Topic, moving = branchWithCallouts(topic)): void {
  const centers = moving.map((each) => [each, each.box.center] as const);
  mirrorAwayFromParent(topic);
  for (const [each, center] of centers) recordShift(step, each, center);
}

/** As `shift`, for moves by keyboard, which also mirror the branch when it changes sides. */
export function shiftByKeyboard(step: OpenStep, topic: Topic, way: Point, moveType: MoveType): void {
  const oldPoint = topic.box.center;
  shift(step, topic, way, moveType);
  mirrorAfterMove(step, { lastSelected: topic, oldPoint, moveType });
}
