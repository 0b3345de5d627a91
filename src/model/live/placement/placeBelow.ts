import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { marginOf } from '../clearance/branches.ts';
import { isRoot, SPACING } from '../clearance/column.ts';
import { isInLine, MAX_GAP } from '../clearance/looseColumns.ts';
import { offsetToFreePlace } from '../clearance/offsetToFreePlace.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { isLeftOf } from '../measures/growsLeft.ts';
import { putInOrder } from './siblingOrder.ts';

/**
 * Whether more subtopics follow. A new topic after the last one is placed as in `placement.ts`. Main topics that others have added
 * while this one was selected don't count: otherwise, most of what several people type at the same time would go to one side.
 */
export function hasNextSibling(topic: Topic): boolean {
  const { isSubtopic, parentTopic: parent, map } = topic;
  if (!isSubtopic || !parent) return false;
  const isCounted = (sibling: Topic) => !isRoot(parent) || !map.userState.addedByOthers.has(sibling);
  return parent.children.findLast(isCounted) !== topic;
}

/** Places a new topic right below the one from which it was created. All others make room. */
export const placeBelow = (topic: Topic, above: Topic): void => placeNextTo(topic, above, false);

/**
 * Places a new floating topic below another one with all that hangs on it. If more of them follow in that column, these make room. Else
 * it goes to the nearest free place from there.
 */
export function placeFloatingBelow(topic: Topic, above: Topic): void {
  const { box, map } = topic;
  const { bottom } = above.box.branchArea(boxWithImage);
  const { left, top, width } = above.box.rect;
  // The subtopics of the next one may stand higher than its text.
  const follows = ({ box: next }: Topic) =>
    isInLine(next.rect, { left }) &&
    next.rect.top > top &&
    next.branchArea(boxWithImage).top < bottom + SPACING.main;
  if (map.floats.some((other) => other !== topic && other.isVisible && follows(other))) {
    box.setPosition(new Point(left, bottom));
    return;
  }
  box.setPosition(new Point(left, bottom + marginOf(above)));
  // Its text will grow to the right, mostly as far as the one above. What stands there would have to make room.
  box.setPosition(box.position.plus(offsetToFreePlace([topic], ['down', 'right'], width)));
}

/** The upper one of two floating topics that stand close below each other, if the point is between them. */
export function floatingAbove({ floats }: MindMap, point: MapPoint): Topic | undefined {
  const isNear = ({ top, bottom }: Rect) => top - MAX_GAP <= point.y && point.y <= bottom + MAX_GAP;
  const shown = floats.filter(({ isVisible, box }) => isVisible && isNear(box.rect));
  const isBetween = ({ left, width, bottom }: Rect, below: Rect) => {
    const gap = new Rect(left, bottom, Math.max(width, below.width), below.top - bottom);
    return isInLine(gap, below) && gap.height <= MAX_GAP && gap.contains(point);
  };
  return shown.find((above) => shown.some((below) => isBetween(above.box.rect, below.box.rect)));
}

/** Places a topic right above or below one of its siblings. */
export function placeNextTo(topic: Topic, sibling: Topic, isAbove: boolean): void {
  const { parentTopic: parent, box } = topic;
  if (!parent) return;
  const others = parent.children.filter((child) => child !== topic);
  others.splice(others.indexOf(sibling) + (isAbove ? 0 : 1), 0, topic);
  putInOrder(parent, others);

  const beside = boxWithImage(sibling);
  const isLeft = isLeftOf(beside, boxWithImage(parent));
  const x = isLeft ? beside.right - boxWithImage(topic).width : beside.left;
  // Making room goes by the upper edges.
  box.setPosition(new Point(x, beside.top + (isAbove ? -1 : 1)));
}
