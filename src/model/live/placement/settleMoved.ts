import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
import { Thickness } from '../../../foundation/geometry/thickness.ts';
import { middleY } from '../clearance/column.ts';
import { overlapInX } from '../clearance/footprint.ts';
import { Past } from '../clearance/past.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { boxOf } from '../measures/boxOf.ts';
import { growsLeft } from '../measures/growsLeft.ts';
import type { OpenStep } from '../ports.ts';
import { branchWithCallouts } from '../walks.ts';
import { moveAside } from './moveAside.ts';
import { moveAndRecord } from './moveBranch.ts';
import { moveCalloutsAlong } from './moveCalloutsAlong.ts';
import { centersOf } from './offsetWithLine.ts';
import { putBeside } from './putBeside.ts';
import { sidesWith, updateSiblingOrder } from './siblingOrder.ts';

/**
 * Called when a user has moved topics, and `before` tells from where: their callouts and the order of their siblings follow. Those that
 * were dropped with their whole branches also join the topics around them.
 */
export function settleMoved(
  step: OpenStep,
  map: MindMap,
  topics: readonly Topic[],
  before: ReadonlyMap<Topic, MapPoint>,
  dropped: readonly Topic[] = [],
): void {
  moveCalloutsAlong(step, map, before);
  updateSiblingOrder(topics);
  joinColumn(step, dropped, before);
}

/**
 * Topics that were dropped on their siblings get a place between them: the siblings make room, and close the gap that was left.
 * Several such topics come together where the first of them is. All others stay where they were dropped, but leave no gap on the other
 * side of their parent.
 */
function joinColumn(step: OpenStep, topics: readonly Topic[], before: ReadonlyMap<Topic, MapPoint>): void {
  const areDropped = new Set(topics);
  for (const side of sidesWith(topics)) {
    const here = side.filter((topic) => areDropped.has(topic));
    const others = side.filter((topic) => !areDropped.has(topic));
    const dropped = topics.find((topic) => here.includes(topic));
    if (!dropped) continue;
    const isJoining = coversAny(here, others);
    const moved = isJoining ? here : here.filter((topic) => hasChangedSides(topic, before.get(topic)));
    const dropCenters = centersOf(here);
    if (isJoining) putBetween(step, dropped, here, others);
    const past = new Past();
    for (const topic of moved) {
      past.noteMoved(topic, before);
      if (!isJoining) past.keepPlace(topic);
    }
    if (moved.length > 0) moveAside(step, dropped.map, past, dropCenters);
  }
}

/** What comes nearer than this from above or below is in the way, in map units. */
const MIN_GAP = new Thickness(0, 4, 0, 4);

/** Lines don't count: they may lead far across the map. */
function coversAny(topics: readonly Topic[], others: readonly Topic[]): boolean {
  const shownIn = (branches: readonly Topic[]) =>
    branches.flatMap(branchWithCallouts).filter(({ isVisible }) => isVisible);
  const boxes = shownIn(others).map(boxOf);
  return shownIn(topics)
    .map((topic) => boxOf(topic).grownBy(MIN_GAP))
    .some((area) => boxes.some((box) => box.isIntersecting(area)));
}

/** A main topic that was dragged to the other side of the map. Further down, the branch would have to move with its subtopic. */
function hasChangedSides({ parentTopic, box }: Topic, before = box.center): boolean {
  const middle = parentTopic?.box.center.x ?? 0;
  return parentTopic?.isCentral === true && before.x < middle !== box.center.x < middle;
}

/**
 * Puts dropped topics beside the nearest sibling, in line with it. On a text, they go to the nearer end of its branch. Only those that
 * were dropped further out than all of that text stay there.
 */
function putBetween(step: OpenStep, dropped: Topic, here: readonly Topic[], others: readonly Topic[]): void {
  const { y } = dropped.box.center;
  const distanceTo = ({ box }: Topic) => Math.abs(box.center.y - y);
  const [nearest = dropped] = others.toSorted((a, b) => distanceTo(a) - distanceTo(b));
  if (!overlapInX(dropped.box.rect, nearest.box.rect)) return;
  const { top, bottom } = nearest.box.rect;
  const isOnText = top <= y && y <= bottom;
  const isAbove = y < middleY(isOnText ? nearest.box.branchArea(boxOf) : nearest.box.rect);
  const edge = growsLeft(nearest) ? 'right' : 'left';
  for (const topic of here)
    moveAndRecord(step, topic, new Point(nearest.box.rect[edge] - topic.box.rect[edge], 0));
  putBeside(step, here, nearest, isAbove);
}
