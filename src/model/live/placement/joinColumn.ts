import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
import { Branches, NOW, type TreeState } from '../clearance/branches.ts';
import { Past } from '../clearance/past.ts';
import type { Topic } from '../items/topic.ts';
import type { OpenStep } from '../ports.ts';
import { directlyBelow } from '../walks.ts';
import { moveAside } from './moveAside.ts';
import { moveAndRecord } from './moveBranch.ts';
import { centersOf } from './offsetWithLine.ts';
import { sideOf, sortedByHeight, updateSiblingOrder } from './siblingOrder.ts';

/**
 * Topics can be dropped on texts, but not on lines, which may lead far across the map. Lines to callouts never take room, so here
 * all subtopics count as callouts.
 */
const WITHOUT_LINES: TreeState = {
  ...NOW,
  childrenOf: () => [],
  calloutsOf: (topic) => (NOW.isFolded(topic) ? topic.callouts : directlyBelow(topic)),
};

/**
 * Called after a drag. Topics that were dropped on their siblings get a place between them: the siblings make room, and close
 * the gap that was left. Several such topics come together where the first of them is. All others stay where they were dropped.
 */
export function joinColumn(
  step: OpenStep,
  topics: readonly Topic[],
  before: ReadonlyMap<Topic, MapPoint>,
): void {
  const waiting = new Set(topics);
  for (const dropped of waiting) {
    const side = sideOf(dropped);
    const droppedHere = side.filter((topic) => waiting.delete(topic));
    const branches = new Branches(WITHOUT_LINES);
    const others = side.filter((topic) => !droppedHere.includes(topic)).map(branches.footprintOf);
    // Compares the branches topic by topic, since their rows may just fit between each other.
    const isInTheWay = (topic: Topic) => others.some((other) => branches.footprintOf(topic).isNear(other));
    if (!dropped.parentTopic || !droppedHere.some(isInTheWay)) continue;
    const dropCenters = centersOf(droppedHere);
    if (droppedHere.length > 1) gather(step, dropped, droppedHere);
    else putBetween(step, dropped, side);
    const past = new Past();
    for (const topic of droppedHere) past.noteMoved(topic, before);
    moveAside(step, dropped.map, past, dropCenters);
  }
}

/**
 * Making room goes by the upper edges of the topics, but people see where the middle of a dropped one is. Brings its upper edge
 * between those of its new neighbours.
 */
function putBetween(step: OpenStep, dropped: Topic, side: readonly Topic[]): void {
  const order = sortedByHeight(side);
  const at = order.indexOf(dropped);
  const topOf = (topic: Topic | undefined) => topic?.box.rect.top;
  const [above, below] = [topOf(order[at - 1]), topOf(order[at + 1])];
  const { top } = dropped.box.rect;
  const wanted = Math.min(Math.max(top, (above ?? top) + 1), (below ?? Number.POSITIVE_INFINITY) - 1);
  if (wanted !== top) moveAndRecord(step, dropped, new Point(0, wanted - top));
}

/** Puts the topics just one unit below each other. Making room then moves them apart. */
function gather(step: OpenStep, dropped: Topic, droppedHere: readonly Topic[]): void {
  const order = sortedByHeight(droppedHere);
  const { y } = dropped.box.center;
  for (const [index, topic] of order.entries()) {
    const height = y + index - order.indexOf(dropped);
    if (topic !== dropped) moveAndRecord(step, topic, new Point(0, height - topic.box.center.y));
  }
  updateSiblingOrder(droppedHere);
}
