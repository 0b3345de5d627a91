import { Point } from '../../../foundation/geometry/point.ts';
import { passesThrough } from '../../../foundation/geometry/polyline.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { haveSameSize } from '../measures/boxWithImage.ts';
import { isLeftOf } from '../measures/growsLeft.ts';
import { tieLine } from '../measures/tieBox.ts';
import type { ChangedMap } from './changedMap.ts';
import { middleY } from './column.ts';
import { isSamePlace } from './footprint.ts';

/** Ties are only approximated; they may be off by this much, in map units. */
const TOLERANCE = 4;

/** So many siblings between a branch and its parent are looked at. Further in, its line is beside the column. */
const NEARBY = 30;

/** A branch that stands further out than this, in map units, was put there to stand on its own. */
const MAX_INWARDS = 250;

/** Returns a test for topics through which the line to a subtopic runs now, but did not before. */
export function newlyCrossedBy(
  child: Topic,
  parent: Topic,
  { past, branches: { movedBox } }: ChangedMap,
  tolerance = 0,
): (other: Topic) => boolean {
  const now = tieLine(parent, movedBox(parent), movedBox(child));
  const before = past.hasStayed(child) ? tieLine(parent, past.formerBox(parent), past.formerBox(child)) : [];
  const runsAsBefore = (box: Rect, formerBox: Rect) => {
    const offset = box.topLeft.minus(formerBox.topLeft);
    const isSame = (point: Point, index: number) => isSamePlace(point.plus(offset), now[index] ?? point);
    return before.length > 0 && before.every(isSame) && haveSameSize(box, formerBox);
  };
  return (other) => {
    const [box, formerBox] = [movedBox(other), past.formerBox(other)];
    if (!passesThrough(now, box, tolerance)) return false;
    // A line that a user has put at the edge of a text stays there, whatever else moves or grows.
    const wasThere = runsAsBefore(box, formerBox) || passesThrough(before, formerBox, -tolerance);
    return !(past.hasStayed(other) && wasThere);
  };
}

/**
 * When the line of a branch begins to cross texts of siblings a little further in, it comes in line with these. Returns all that have
 * moved.
 */
export function alignCrossing(topic: Topic, side: readonly Topic[], changed: ChangedMap): Topic[] {
  const { movedBox, footprintOf } = changed.branches;
  const parent = movedBox(topic);
  const edge = side.some((each) => isLeftOf(movedBox(each), parent)) ? 'right' : 'left';
  /** How far it has to move to be in line with another one. */
  const offsetTo = (child: Topic, other: Topic) => movedBox(other)[edge] - movedBox(child)[edge];
  const isFurtherOut = (child: Topic, other: Topic) => {
    const distance = offsetTo(child, other) * (edge === 'left' ? -1 : 1);
    return distance > 0 && distance <= MAX_INWARDS;
  };
  const distanceInY = (each: Topic) => Math.abs(middleY(movedBox(each)) - middleY(parent));
  const fromParent = side.toSorted((a, b) => distanceInY(a) - distanceInY(b));
  return fromParent.filter((child, index) => {
    const before = fromParent.slice(Math.max(0, index - NEARBY), index);
    const furtherIn = before.filter((other) => isFurtherOut(child, other));
    // In most columns, all are in line.
    if (furtherIn.length === 0) return false;
    const inwards = furtherIn
      .filter(newlyCrossedBy(child, topic, changed, TOLERANCE))
      .map((other) => offsetTo(child, other))
      .sort((a, b) => Math.abs(b) - Math.abs(a))[0];
    footprintOf(child).moveBy(new Point(inwards ?? 0, 0));
    return inwards !== undefined;
  });
}
