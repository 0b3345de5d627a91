import { Point } from '../../../foundation/geometry/point.ts';
import type { Topic } from '../items/topic.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { tieBox } from '../measures/tieBox.ts';
import { branchWithCallouts } from '../walks.ts';
import { marginOf } from './branches.ts';
import { MARGIN } from './column.ts';
import { Change, type Direction, Footprint } from './footprint.ts';

/** Whether a topic covers other visible ones, also with its branch or with those that have been moved along. */
export function coversOthers(topic: Topic, along: readonly Topic[] = branchWithCallouts(topic)): boolean {
  const piece = new Set([topic, ...along]);
  const boxes = [...piece].filter(({ isVisible }) => isVisible).map(({ box }) => box.rect);
  return topic.map.topics.some(
    (other) =>
      other.isVisible && !piece.has(other) && boxes.some((box) => other.box.rect.isIntersecting(box)),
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
 * How far a topic has to move with its branch to the nearest place without topics. It may stand on lines: between the topics of
 * another branch there is much free room.
 */
export function offsetClearOfTopics(topic: Topic): Point {
  const branch = new Set(branchWithCallouts(topic));
  const piece = new Footprint(boxWithImage(topic), Change.none, MARGIN.topic);
  const others: Footprint[] = [];
  for (const each of topic.map.topics) {
    if (!each.isVisible || each === topic) continue;
    if (branch.has(each)) piece.addPart(new Footprint(boxWithImage(each), Change.none, MARGIN.topic));
    else others.push(new Footprint(boxWithImage(each)));
  }
  return piece.shortestOffsetToClear(others);
}

/** The footprint of a topic alone, with the line to its parent if `includesTieTo` holds for the parent. */
export function footprintWithTie(topic: Topic, includesTieTo = (_parent: Topic) => true): Footprint {
  const { parentTopic: parent, isSubtopic } = topic;
  const box = boxWithImage(topic);
  const footprint = new Footprint(box, Change.none, marginOf(topic));
  if (parent && isSubtopic && includesTieTo(parent)) footprint.add(tieBox(parent, boxWithImage(parent), box));
  return footprint;
}
