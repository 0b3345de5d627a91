import { Point } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { tieBox } from '../measures/tieBox.ts';
import { branchWithCallouts } from '../walks.ts';
import { MARGIN, marginOf } from './branches.ts';
import { Change, type Direction, Footprint } from './footprint.ts';

/** Whether a topic or its branch covers other visible topics, or would do so after moving by `offset`. */
export function coversOthers(topic: Topic, offset = new Point()): boolean {
  const branch = new Set(branchWithCallouts(topic));
  const boxes = [...branch]
    .filter(({ isVisible }) => isVisible)
    .map(({ box }) => Rect.at(box.position.plus(offset), box.size));
  return topic.map.topics.some(
    (other) =>
      other.isVisible && !branch.has(other) && boxes.some((box) => other.box.rect.isIntersecting(box)),
  );
}

/** How far topics that cover others have to move as one piece to the nearest free place. In `moving`, the root comes first. */
export function offsetToFreePlace(moving: readonly Topic[], directions?: readonly Direction[]): Point {
  const shown = moving.filter(({ isVisible }) => isVisible);
  const [first] = shown;
  if (!first) return new Point();
  const isMoving = new Set(moving);
  const isBranch = shown.some(({ parentTopic, isSubtopic }) => isSubtopic && parentTopic === first);
  const piece = new Footprint(boxWithImage(first), Change.none, isBranch ? MARGIN.branch : MARGIN.topic);
  for (const topic of shown) piece.addPart(footprintWithTie(topic, (parent) => isMoving.has(parent)));
  const others = first.map.topics
    .filter((topic) => topic.isVisible && !isMoving.has(topic))
    .map((topic) => footprintWithTie(topic, (parent) => !isMoving.has(parent)));
  return piece.shortestOffsetToClear(others, directions);
}

/**
 * How far a single topic has to move to the nearest place without topics. It may stand on lines: between the topics of a branch
 * there is much free room.
 */
export function offsetClearOfTopics(topic: Topic): Point {
  const others = topic.map.topics.filter((other) => other.isVisible && other !== topic);
  const piece = new Footprint(boxWithImage(topic), Change.none, MARGIN.topic);
  return piece.shortestOffsetToClear(others.map((other) => new Footprint(boxWithImage(other))));
}

/** The footprint of a topic alone, with the line to its parent if `includesTieTo` holds for the parent. */
export function footprintWithTie(topic: Topic, includesTieTo = (_parent: Topic) => true): Footprint {
  const { parentTopic: parent, isSubtopic } = topic;
  const box = boxWithImage(topic);
  const footprint = new Footprint(box, Change.none, marginOf(topic));
  if (parent && isSubtopic && includesTieTo(parent)) footprint.add(tieBox(parent, boxWithImage(parent), box));
  return footprint;
}
