import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
import { MARGIN } from '../clearance/column.ts';
import { isInLine, MAX_GAP } from '../clearance/looseColumns.ts';
import { Past } from '../clearance/past.ts';
import type { Topic } from '../items/topic.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import type { OpenStep } from '../ports.ts';
import { branchWithCallouts } from '../walks.ts';
import { moveAside } from './moveAside.ts';
import { moveAndRecord } from './moveBranch.ts';
import { centersOf } from './offsetWithLine.ts';

const areaOf = ({ box }: Topic) => box.branchArea(boxWithImage);

/** Whether it was dropped right above or below the other one, and nearly in line. */
function isCloseTo(dropped: Topic, other: Topic): boolean {
  const [own, area] = [areaOf(dropped), areaOf(other)];
  const gap = Math.max(own.top - area.bottom, area.top - own.bottom);
  const aside = Math.abs(dropped.box.rect.left - other.box.rect.left);
  return gap >= 0 && Math.max(gap, aside) < MARGIN.branch;
}

/**
 * A floating topic that was dropped on others, or close to the end of their column, gets a place there. In its own column, it changes
 * places with those that it has passed, and all others stay. In another one, those below make room. Anywhere else, it stays where it was
 * dropped. Those that it has left close up.
 */
export function joinLooseColumn(step: OpenStep, dropped: Topic, from: MapPoint): void {
  const { box, isFloating, map } = dropped;
  if (!isFloating) return;
  const { x, y } = box.center;
  const others = map.floats.filter((each) => each !== dropped && each.isVisible);
  const isOn = (other: Topic) => other.box.rect.isIntersecting(box.rect);
  const distanceTo = (other: Topic) => other.box.rect.topLeft.distanceTo(box.rect.topLeft);
  const [nearest] = others
    .filter((other) => isOn(other) || isCloseTo(dropped, other))
    .sort((one, other) => distanceTo(one) - distanceTo(other));
  const past = new Past();
  past.noteGap(dropped, from);
  if (!nearest) {
    past.pin(dropped);
    moveAside(step, map, past);
    return;
  }

  const { left } = nearest.box.rect;
  const isOwnColumn = isInLine({ left: box.rect.left + from.x - x }, { left });
  const isBetween = ({ center }: Topic['box']) => center.y > from.y !== center.y > y;
  const between = others
    .filter((other) => isInLine(other.box.rect, { left }) && isBetween(other.box))
    .sort((one, other) => one.box.center.y - other.box.center.y);
  const isAbove = y < nearest.box.center.y;
  // Elsewhere, it comes from below the one that it covers, and may take its place.
  const passed = isOwnColumn ? between : [nearest].filter((other) => isAbove && isOn(other));
  const before = centersOf([dropped, ...passed].flatMap(branchWithCallouts));

  const [own, beside] = [areaOf(dropped), areaOf(nearest)];
  let top = isAbove ? beside.top - MARGIN.topic - own.height : beside.bottom;
  const [first, last] = [passed[0], passed.at(-1)];
  if (isOwnColumn && first && last) {
    const [start, end] = [areaOf(first).top, areaOf(last).bottom];
    const topBefore = own.top + from.y - y;
    const isDown = topBefore < start;
    const gap = isDown ? start - topBefore - own.height : topBefore - end;
    const distance = own.height + Math.min(gap, MAX_GAP);
    for (const each of passed) moveAndRecord(step, each, new Point(0, isDown ? -distance : distance));
    top = isDown ? end - own.height : start;
  } else if (first) {
    // Only the order of the two counts, as room is made below. Further down, it would have passed the next one of its column.
    top = Math.min(beside.top, first.box.rect.top - (box.rect.top - own.top));
    moveAndRecord(step, first, new Point(0, 1));
  }
  moveAndRecord(step, dropped, new Point(left - box.rect.left, top - own.top));

  for (const each of [dropped, ...passed]) past.noteMoved(each, before);
  moveAside(step, map, past, before);
}
