import { Point } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';

/** The box of a tie stops this far before its topics, so that neighbours in the same column don't touch it. */
export const TIE_INSET = 5;

/** The box of the tie from a topic to a subtopic, whatever its shape. The boxes of both are given, as they may move. */
export function tieBox(topic: Topic, parent: Rect, child: Rect): Rect {
  const [from, to] = [parent.getCenter(), child.getCenter()];
  const isLeft = to.x < from.x;
  const start = startOf(topic, parent, to.x - from.x, to.y - from.y);
  const end = isLeft ? Math.min(start, child.right + TIE_INSET) : Math.max(start, child.left - TIE_INSET);
  // Some ties run along the lower edges.
  return Rect.ofEdges(start, Math.min(from.y, to.y), end, Math.max(parent.bottom, child.bottom));
}

/** Most ties run nearly straight up to here, measured from end to end, and then become level. */
const BEND = new Point(0.72, 0.83);

/** About the course of the tie, from the topic to its subtopic. */
export function tieLine(topic: Topic, parent: Rect, child: Rect): Point[] {
  const { left, right } = tieBox(topic, parent, child);
  const [from, to] = [parent.getCenter(), child.getCenter()];
  const [start, end] = to.x < from.x ? [right, left] : [left, right];
  const bend = new Point(start + BEND.x * (end - start), from.y + BEND.y * (to.y - from.y));
  return [new Point(start, from.y), bend, new Point(end, to.y)];
}

/** Ties leave a topic on its side; only those of a root leave it towards each subtopic, also above and below. */
function startOf(topic: Topic, parent: Rect, dx: number, dy: number): number {
  const { x } = parent.getCenter();
  if (topic.isCentral || topic.isFloating) {
    return x + dx * Math.min(1, parent.height / 2 / Math.abs(dy), parent.width / 2 / Math.abs(dx));
  }
  return dx < 0 ? parent.left - TIE_INSET : parent.right + TIE_INSET;
}
