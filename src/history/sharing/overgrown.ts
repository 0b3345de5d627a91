/** A text has grown where others were just making subtopics. Those that were there before have gone aside with it. */
import { Point } from '../../foundation/point.ts';
import { RectF } from '../../foundation/rect.ts';
import { boxOf } from '../../model/live/clearance/boxOf.ts';
import { growsLeft, isLeftOf } from '../../model/live/clearance/growsLeft.ts';
import { moveBy } from '../../model/live/commands/placement.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';

/** Between a topic and such subtopics, in map units. */
const GAP = 30;

interface Side {
  /** The subtopics that stand in the topic's width. */
  readonly inside: readonly PTopic[];
  /** On which they get beside it. */
  readonly way: Point;
  /** None stands beside it. */
  readonly areAll: boolean;
}

/** A topic without a parent grows to both sides. */
function startOf(topic: PTopic): RectF {
  const { left, right, top, height } = boxOf(topic);
  if (!topic.pTarent) return new RectF((left + right) / 2, top, 0, height);
  return new RectF(growsLeft(topic) ? right : left, top, 0, height);
}

function sidesOf(topic: PTopic): Side[] {
  const [box, start] = [boxOf(topic), startOf(topic)];
  return [true, false].map((isLeft) => {
    const side = topic.children.filter((child) => isLeftOf(boxOf(child), start) === isLeft);
    const missing = (child: PTopic) =>
      isLeft ? boxOf(child).right - box.left : box.right - boxOf(child).left;
    const inside = side.filter((child) => missing(child) > 0);
    const way = Math.max(...inside.map(missing)) + GAP;
    return { inside, way: new Point(isLeft ? -way : way, 0), areAll: inside.length === side.length };
  });
}

/** Brings the subtopics beside their topic again that stand in its width, and gives them. */
export function bringOut(topic: PTopic): PTopic[] {
  return sidesOf(topic).flatMap(({ inside, way }) => {
    moveBy(inside.flatMap(branchWithCallouts), way);
    return inside;
  });
}

/** The subtopics of these that stand beside their topic, and not in its width. */
export function besideOf(topics: Iterable<PTopic>): ReadonlySet<PTopic> {
  const beside = new Set<PTopic>();
  for (const topic of new Set(topics)) {
    for (const child of topic.children) beside.add(child);
    for (const { inside } of sidesOf(topic)) for (const child of inside) beside.delete(child);
  }
  return beside;
}

/**
 * The subtopics that stand in their topic's width although their siblings are beside it, or they themselves were before. All
 * others have been put there.
 */
export const straysOf = (topic: PTopic, wereBeside: ReadonlySet<PTopic>): PTopic[] =>
  sidesOf(topic).flatMap(({ inside, areAll }) =>
    areAll ? inside.filter((child) => wereBeside.has(child)) : inside,
  );
