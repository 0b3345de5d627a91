import { type MapPoint, Point } from '../../../foundation/geometry/point.ts';
import { Thickness } from '../../../foundation/geometry/thickness.ts';
import { MoveType } from '../../properties/viewEnums.ts';
import { isRoot, middleY, SPACING } from '../clearance/column.ts';
import { Change, overlapInX } from '../clearance/footprint.ts';
import { coversOthers, offsetToFreePlace } from '../clearance/offsetToFreePlace.ts';
import { Past } from '../clearance/past.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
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
  const floating = dropped.filter(({ isFloating }) => isFloating);
  if (floating.length === 0) return;
  const past = new Past();
  for (const topic of floating) {
    // Several are in free room as one piece, and may cover each other as before.
    if (dropped.length > 1) past.note(topic, Change.none);
    else past.notePut(topic, before);
  }
  moveAside(step, map, past);
}

/**
 * Called before `settleMoved` when several topics were dropped together. Those that cover others move as one piece to the nearest free
 * place, unless they join their siblings there.
 */
export function uncoverOthers(step: OpenStep, topics: readonly Topic[], dropped: readonly Topic[]): void {
  const joining = new Set(
    Array.from(sidesWith(dropped), (side) => dropOn(side, dropped))
      .filter(({ isJoining }) => isJoining)
      .flatMap(({ here }) => here.flatMap(branchWithCallouts)),
  );
  const piece = topics.filter((topic) => !joining.has(topic));
  const [first] = piece;
  if (!first || !coversOthers(first, piece)) return;
  const offset = offsetToFreePlace(piece);
  for (const topic of piece) moveAndRecord(step, topic, offset, MoveType.topicOnly);
}

/**
 * Topics that were dropped on their siblings get a place between them: the siblings make room, and close the gap that was left.
 * So do topics at the end of their column that cover the branches beyond it. Several topics come together where the first of them is.
 * All others stay where they were dropped, but leave no gap on the other side of their parent.
 */
function joinColumn(step: OpenStep, topics: readonly Topic[], before: ReadonlyMap<Topic, MapPoint>): void {
  for (const side of sidesWith(topics)) {
    const { dropped, here, others, isJoining } = dropOn(side, topics);
    if (!dropped) continue;
    const moved = isJoining ? here : here.filter((topic) => hasChangedSides(topic, before.get(topic)));
    const dropCenters = centersOf(here);
    if (isJoining) putBetween(step, dropped, here, others);
    const past = new Past();
    for (const topic of moved) {
      past.noteMoved(topic, before);
      if (!isJoining) past.pin(topic);
    }
    if (moved.length > 0) moveAside(step, dropped.map, past, dropCenters);
  }
}

/** Those of the topics that were dropped on this side of their parent, the first of them, and whether they join the others there. */
function dropOn(side: readonly Topic[], topics: readonly Topic[]) {
  const areDropped = new Set(topics);
  const here = side.filter((topic) => areDropped.has(topic));
  const others = side.filter((topic) => !areDropped.has(topic));
  const dropped = topics.find((topic) => here.includes(topic));
  const isJoining =
    coversAny(here, others.flatMap(branchWithCallouts)) ||
    (dropped !== undefined && isAtColumn(dropped, others) && coversAny(here, dropped.map.topics));
  return { dropped, here, others, isJoining };
}

/** What comes nearer than this from above or below is in the way, in map units. */
const MIN_GAP = new Thickness(0, 4, 0, 4);

/** Whether the branches cover any of the topics, but for their own. Lines don't count: they may lead far across the map. */
export function coversAny(branches: readonly Topic[], topics: readonly Topic[]): boolean {
  const moved = new Set(branches.flatMap(branchWithCallouts));
  const boxes = topics.filter((topic) => topic.isVisible && !moved.has(topic)).map(boxWithImage);
  return [...moved]
    .filter(({ isVisible }) => isVisible)
    .map((topic) => boxWithImage(topic).grownBy(MIN_GAP))
    .some((area) => boxes.some((box) => box.isIntersecting(area)));
}

/** The one of the others that is nearest in height. */
function nearestTo({ box: { center } }: Topic, others: readonly Topic[]): Topic | undefined {
  const distances = others.map(({ box }) => Math.abs(box.center.y - center.y));
  return others[distances.indexOf(Math.min(...distances))];
}

/** How far to the side a topic has to move to be in line with a sibling: their edges that face the parent stand below each other. */
export function offsetToLine({ box }: Topic, sibling: Topic): number {
  const edge = growsLeft(sibling) ? 'right' : 'left';
  return sibling.box.rect[edge] - box.rect[edge];
}

/** Whether a topic was dropped right above or below its siblings, nearer than `reach`, and in line with them. */
export function isAtColumn(dropped: Topic, side: readonly Topic[], reach = SPACING.main): boolean {
  const nearest = nearestTo(
    dropped,
    side.filter((other) => other !== dropped),
  );
  if (!nearest || !overlapInX(dropped.box.rect, nearest.box.rect)) return false;
  const [own, beside] = [dropped.box.branchArea(boxWithImage), nearest.box.branchArea(boxWithImage)];
  return Math.max(own.top - beside.bottom, beside.top - own.bottom) < reach;
}

/** A main topic that was dragged to the other side of the map. Further down, the branch would have to move with its subtopic. */
function hasChangedSides({ parentTopic, box }: Topic, before = box.center): boolean {
  const middle = parentTopic?.box.center.x ?? 0;
  return parentTopic !== null && isRoot(parentTopic) && before.x < middle !== box.center.x < middle;
}

/**
 * Puts dropped topics beside the nearest sibling, in line with it. On a text, they go to the nearer end of its branch. Only those that
 * were dropped further out than all of that text stay there.
 */
function putBetween(step: OpenStep, dropped: Topic, here: readonly Topic[], others: readonly Topic[]): void {
  const { y } = dropped.box.center;
  const nearest = nearestTo(dropped, others);
  if (!nearest || !overlapInX(dropped.box.rect, nearest.box.rect)) return;
  const { top, bottom } = nearest.box.rect;
  const isOnText = top <= y && y <= bottom;
  const isAbove = y < middleY(isOnText ? nearest.box.branchArea(boxWithImage) : nearest.box.rect);
  for (const topic of here) moveAndRecord(step, topic, new Point(offsetToLine(topic, nearest), 0));
  putBeside(step, here, nearest, isAbove);
}
