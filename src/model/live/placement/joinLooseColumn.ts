import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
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

/**
 * A floating topic that was dropped on others gets a place between them. In its own column, it changes places with those that it has
 * passed, and all others stay. In another one, those below make room. Anywhere else, it stays where it was dropped. Those that it has
 * left close up.
 */
export function joinLooseColumn(step: OpenStep, dropped: Topic, from: MapPoint): void {
  const { box, isFloating, map } = dropped;
  if (!isFloating) return;
  const { x, y } = box.center;
  const others = map.floats.filter((each) => each !== dropped && each.isVisible);
  const distanceTo = (other: Topic) => other.box.rect.topLeft.distanceTo(box.rect.topLeft);
  const [covered] = others
    .filter((other) => other.box.rect.isIntersecting(box.rect))
    .sort((one, other) => distanceTo(one) - distanceTo(other));
  const past = new Past();
  past.noteGap(dropped, from);
  if (!covered) {
    past.pin(dropped);
    moveAside(step, map, past);
    return;
  }

  const { left } = covered.box.rect;
  const isOwnColumn = isInLine({ left: box.rect.left + from.x - x }, { left });
  const isBetween = ({ center }: Topic['box']) => center.y > from.y !== center.y > y;
  const between = others
    .filter((other) => isInLine(other.box.rect, { left }) && isBetween(other.box))
    .sort((one, other) => one.box.center.y - other.box.center.y);
  // Elsewhere, it comes from below the one that it covers, and may take its place.
  const passed = isOwnColumn ? between : [covered].filter((other) => y < other.box.center.y);
  const before = centersOf([dropped, ...passed].flatMap(branchWithCallouts));

  const own = areaOf(dropped);
  let top = isOwnColumn ? own.top + from.y - y : areaOf(covered).bottom;
  const [first, last] = [passed[0], passed.at(-1)];
  if (first && last) {
    const [start, end] = [areaOf(first).top, areaOf(last).bottom];
    const isDown = top < start;
    const gap = isDown ? start - top - own.height : top - end;
    const distance = own.height + Math.min(gap, MAX_GAP);
    for (const each of passed) moveAndRecord(step, each, new Point(0, isDown ? -distance : distance));
    top = isDown ? end - own.height : start;
  }
  moveAndRecord(step, dropped, new Point(left - box.rect.left, top - own.top));

  for (const each of [dropped, ...passed]) past.noteMoved(each, before);
  moveAside(step, map, past, before);
}
