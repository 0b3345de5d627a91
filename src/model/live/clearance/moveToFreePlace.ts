import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { directlyBelow } from '../walks.ts';
import type { Branches } from './branchSpaces.ts';
import { STEP } from './column.ts';
import { Space } from './space.ts';

/** How far above or below its place a single subtopic may go, so that its topic can stay where it is. */
const MAX_ASIDE = 2 * STEP.main;

const UP_OR_DOWN = ['down', 'up'] as const;
const ANY_DIRECTION = [...UP_OR_DOWN, 'right', 'left'] as const;

/**
 * Moves a tree that covers others to the nearest free place. If a user has placed the tree, and its only subtopic has changed,
 * that subtopic goes aside first, so that the tree moves no further than it must.
 */
export function moveToFreePlace(
  root: Topic,
  branches: Branches,
  others: readonly Space[],
  hasChanged: (topic: Topic) => boolean,
): void {
  const tree = branches.spaceOf(root);
  const single = tree.isPlacedByUser ? singleSubtopic(root) : undefined;
  if (single && hasChanged(single)) {
    const subtopic = branches.spaceOf(single);
    const { topLeft } = subtopic.mainBox;
    const isFree = (spot: Point) => {
      subtopic.moveTo(spot);
      tree.removeParts();
      branches.assemble(root, tree);
      return !others.some((other) => tree.partsCollideWith(other));
    };
    subtopic.isInBoundary = tree.isInBoundary;
    // Ends with its former place: from there the whole tree moves.
    if ([...spotsBeside(tree.mainBox, subtopic, others), topLeft].some(isFree)) return;
  }
  tree.moveBy(tree.shortestOffsetToClear(others, tree.isPlacedByUser ? ANY_DIRECTION : UP_OR_DOWN));
}

/** The only thing that hangs on a topic, if it is a subtopic without anything below it. */
function singleSubtopic(topic: Topic): Topic | undefined {
  const [first, ...more] = directlyBelow(topic);
  const isSingle = more.length === 0 && first?.isSubtopic && first.isVisible;
  return isSingle && directlyBelow(first).length === 0 ? first : undefined;
}

/**
 * Free places for a single subtopic above and below others, on both sides of its topic. Those that are also clear of lines come
 * before those that may be on lines; within each kind, the nearest come first.
 */
function spotsBeside(host: Rect, subtopic: Space, others: readonly Space[]): Point[] {
  const { topLeft: start, right } = subtopic.mainBox;
  const obstacles = [new Space(host), ...others];
  const opposite = new Point(host.left + host.right - right, start.y);
  return [false, true].flatMap((mayBeOnLines) => {
    // Lines are not in the way of what a user has placed.
    subtopic.isPlacedByUser = mayBeOnLines;
    const spots = [start, opposite].flatMap((place) => {
      subtopic.moveTo(place);
      const offsets = UP_OR_DOWN.map((direction) => subtopic.offsetToClear(obstacles, direction));
      return offsets.filter(({ length }) => length <= MAX_ASIDE).map((offset) => place.plus(offset));
    });
    return spots.sort((a, b) => a.distanceTo(start) - b.distanceTo(start));
  });
}
