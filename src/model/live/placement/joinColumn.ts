import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
import { MoveType } from '../../properties/viewEnums.ts';
import { Branches, NOW, type TreeState } from '../clearance/branches.ts';
import { Past } from '../clearance/past.ts';
import type { Topic } from '../items/topic.ts';
import type { OpenStep } from '../ports.ts';
import { directlyBelow } from '../walks.ts';
import { moveAside } from './moveAside.ts';
import { shift } from './moveBranch.ts';
import { centersOf } from './offsetWithLine.ts';
import { sideOf, sortedByHeight, updateSiblingOrder } from './siblingOrder.ts';

const { onlyMe } = MoveType;

/**
 * Topics can be dropped on texts, but not on lines, which may lead far across the map. Lines to callouts never take room, so here
 * all subtopics count as callouts.
 */
const TEXTS: TreeState = {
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
  for (const held of waiting) {
    const side = sideOf(held);
    const arrived = side.filter((topic) => waiting.delete(topic));
    const branches = new Branches(TEXTS);
    const others = side.filter((topic) => !arrived.includes(topic)).map(branches.spaceOf);
    // Compares the branches topic by topic, since their rows may just fit between each other.
    const isInTheWay = (topic: Topic) => others.some((other) => branches.spaceOf(topic).isNear(other));
    if (!held.parentTopic || !arrived.some(isInTheWay)) continue;
    const dropped = centersOf(arrived);
    if (arrived.length > 1) gather(step, held, arrived);
    const past = new Past();
    for (const topic of arrived) past.noteMoved(topic, before);
    moveAside(step, held.map, past, dropped);
  }
}

/** Puts the topics just one unit below each other. Making room then moves them apart. */
function gather(step: OpenStep, held: Topic, arrived: readonly Topic[]): void {
  const order = sortedByHeight(arrived);
  const { y } = held.box.center;
  for (const [place, topic] of order.entries()) {
    const height = y + place - order.indexOf(held);
    if (topic !== held) shift(step, topic, new Point(0, height - topic.box.center.y), onlyMe);
  }
  updateSiblingOrder(arrived);
}
