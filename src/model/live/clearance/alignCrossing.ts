import { Point } from '../../../foundation/geometry/point.ts';
import { passesThrough } from '../../../foundation/geometry/polyline.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { isLeftOf } from '../measures/growsLeft.ts';
import { tieLine } from '../measures/tieBox.ts';
import type { ChangedMap } from './changedMap.ts';
import { middleY } from './column.ts';

/** Ties are only approximated; they may be off by this much, in map units. */
const TOLERANCE = 4;

/** So many siblings between a branch and its parent are looked at. Further in, its line is beside the column. */
const NEARBY = 30;

/**
 * A branch that stands further out than its siblings comes in line with them when its line would run through the text of one from
 * now on. Returns all that have moved.
 */
export function alignCrossing(
  topic: Topic,
  side: readonly Topic[],
  { past, branches }: ChangedMap,
): Set<Topic> {
  const { boxOf, footprintOf } = branches;
  const parent = boxOf(topic);
  const isLeft = isLeftOf(boxOf(side[0] ?? topic), parent);
  const outwards = (box: Rect) => (isLeft ? -box.right : box.left);
  const innermost = Math.min(...side.map((each) => outwards(boxOf(each))));
  const hasChanged = (each: Topic) => !past.hadSameParent(each) || !boxOf(each).equals(past.boxOf(each));
  const aligned = new Set<Topic>();
  const fromParent = side.toSorted(
    (a, b) => Math.abs(middleY(boxOf(a)) - middleY(parent)) - Math.abs(middleY(boxOf(b)) - middleY(parent)),
  );
  for (const [index, child] of fromParent.entries()) {
    const box = boxOf(child);
    if (outwards(box) <= innermost) continue;
    const line = tieLine(topic, parent, box);
    const before = past.hadSameParent(child) ? tieLine(topic, past.boxOf(topic), past.boxOf(child)) : [];
    const isNew = (other: Topic) =>
      outwards(boxOf(other)) < outwards(box) &&
      passesThrough(line, boxOf(other), TOLERANCE) &&
      [topic, child, other].some(hasChanged) &&
      !(past.hadSameParent(other) && passesThrough(before, past.boxOf(other), -TOLERANCE));
    const crossed = fromParent.slice(Math.max(0, index - NEARBY), index).filter(isNew);
    if (crossed.length === 0) continue;
    const inwards = outwards(box) - Math.min(...crossed.map((other) => outwards(boxOf(other))));
    footprintOf(child).moveBy(new Point(isLeft ? inwards : -inwards, 0));
    aligned.add(child);
  }
  return aligned;
}
