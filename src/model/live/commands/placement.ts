/**
 * Gives topics their places where the editor has to choose, and moves branches as one piece. Nothing else in a map
 * moves by itself.
 */
import { Math2 } from '../../../foundation/numbers.ts';
import { type MapPoint, Point } from '../../../foundation/point.ts';
import type { RectF } from '../../../foundation/rect.ts';
import { animateFadeOutFadeIn } from '../../../presentation/liveliness/fades.ts';
import { animatePoint } from '../../../presentation/liveliness/tweens.ts';
import { PMoveTypeEnum } from '../../properties/viewEnums.ts';
import type { IBalloonable } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { branchOf, branchWithCallouts, calloutsBelow } from '../walks.ts';

/** Main topics stand three to the right and three to the left of their parent, then three further down, and so on. */
const MAIN = { gap: 97, gapUnderFloating: 97 * 0.8, step: 60, rows: 3 };
const SUBTOPIC = { gap: 70, step: 40, above: 80 };
const CALLOUT = { offset: new Point(5, -60), step: -70 };
const PASTED = { aside: 100, step: 80 };
/** Where a topic goes that brings its subtopics to a new parent. */
const REPARENT_SHIFT = new Point(200, 0);

/** How far on a topic goes when its place is taken, how often, and the room that it keeps around itself. */
const TAKEN = { calloutStep: -40, tries: 40, room: 3 };

/** Places a topic that has just been hung on its parent, as the last one there. Floating ones stay where they are. */
export function afterTopicCreated(topic: PTopic): void {
  const slot = slotOf(topic);
  if (slot) settleAt(topic, slot.place, slot.step);
}

/** For thousands of topics that are arranged when all are there: nobody looks for a free place. */
export function placeForNow(topic: PTopic): void {
  const slot = slotOf(topic);
  if (slot) topic.box.setCenter(slot.place);
}

interface Slot {
  place: MapPoint;
  /** How far down it is to the next one. */
  step: number;
}

function slotOf(topic: PTopic): Slot | null {
  const { parent, pTarent } = topic;
  if (topic.isCentral) return { place: Point.empty, step: MAIN.step };
  if (topic.isCallout && parent) return { place: calloutPlace(parent), step: TAKEN.calloutStep };
  if (!pTarent) return null;
  if (isRoot(pTarent)) return { place: mainTopicPlace(pTarent), step: MAIN.step };
  return { place: subtopicPlace(pTarent), step: SUBTOPIC.step };
}

/** Where another topic stands already, the new one goes on, down or up, to the next free place. */
function settleAt(topic: PTopic, place: MapPoint, step: number): void {
  const { map, box } = topic;
  const neededAt = (steps: number) => {
    box.setCenter(place.plus(new Point(0, steps * step)));
    return box.rect.grownBy(TAKEN.room);
  };
  const searched = neededAt(TAKEN.tries);
  searched.union(neededAt(0));
  const isRowOfCallouts = (other: PTopic) => topic.isCallout && other.parent === topic.parent;
  const inTheWay = map.topics.filter(
    (other) =>
      other.box.rect.isIntersecting(searched) &&
      other !== topic &&
      other.isVisible &&
      !isRowOfCallouts(other),
  );
  for (let steps = 0; steps < TAKEN.tries; steps++) {
    const needed = neededAt(steps);
    if (!inTheWay.some((other) => other.box.rect.isIntersecting(needed))) return;
  }
  neededAt(0);
}

const isRoot = (topic: PTopic) => topic.isCentral || topic.isFloat;

function calloutPlace(host: IBalloonable): MapPoint {
  const before = host.callouts.length - 1;
  return host
    .getRefCenter()
    .plus(CALLOUT.offset)
    .plus(new Point(CALLOUT.step * before, 0));
}

function mainTopicPlace(parent: PTopic): MapPoint {
  const { rows, step } = MAIN;
  const index = parent.children.length - 1;
  const group = Math.floor(index / (2 * rows));
  const isRight = index % (2 * rows) < rows;
  const row = group * rows + (index % rows) - 1;
  const gap = parent.isFloat ? MAIN.gapUnderFloating : MAIN.gap;
  return beside(parent, isRight, gap, row * step);
}

function subtopicPlace(parent: PTopic): MapPoint {
  const { gap, step, above } = SUBTOPIC;
  return beside(parent, growsRight(parent), gap, step * (parent.children.length - 1) - above);
}

function beside({ box: { rect, center } }: PTopic, isRight: boolean, gap: number, down: number): MapPoint {
  return new Point(isRight ? rect.right + gap : rect.left - gap, center.y + down);
}

/** A branch goes on in the direction in which its parent stands from the topic before it. */
function growsRight({ map, pTarent, box }: PTopic): boolean {
  const before = pTarent ?? map.central ?? map.floats[0];
  return !before || box.center.x > before.box.center.x;
}

/** Without a point the topic goes to some place on the screen, a free one if that is soon found. */
export function positionFloating(topic: PTopic, point?: MapPoint | null): void {
  const { map, box } = topic;
  if (point) box.setCenter(point);
  for (let attempt = 0; !point && attempt < TAKEN.tries; attempt++) {
    box.setCenter(map.screen.randomPointOnScreenInWorld());
    const covers = (other: PTopic) => other.isVisible && other.box.rect.isIntersecting(box.rect);
    if (!map.topics.some((other) => other !== topic && covers(other))) return;
  }
}

/** To the middle of the map, or below what stands there. */
export const positionInMiddle = (topic: PTopic): void => settleAt(topic, Point.empty, MAIN.step);

/** Topics that are pasted together, in the order in which they come. */
export interface PastedGroup {
  /** Pasted onto a selected item. */
  hasTarget: boolean;
  /** Hangs on a copied topic, not on a copied relationship or boundary. */
  isBranch: boolean;
  /** The place of the group among `count` such ones. */
  index?: number;
  count?: number;
}

/** Places the first topic of a branch, and lets the others follow it, so that the branch keeps its shape. */
export function placerOfPasted(
  map: PMapDocument,
  { hasTarget, isBranch, index = 0, count = 1 }: PastedGroup,
): (topic: PTopic) => void {
  // What hung on a line follows it; a step aside shows that it is there twice.
  const aside = new Point(hasTarget ? Math2.randomLEInt(PASTED.aside) : 0, 0);
  let shift = isBranch ? undefined : aside;
  return (topic) => {
    const { box } = topic;
    const copied = box.center;
    if (shift) box.setCenter(copied.plus(shift));
    else {
      const down = PASTED.step * (index - Math.floor(count / 2));
      if (hasTarget) afterTopicCreated(topic);
      else box.setCenter(getLastPlace(map).plus(new Point(0, down)));
      shift = box.center.minus(copied);
    }
  };
}

/** The offsets of a branch's topics from the centre of its root, taken before the branch is moved. */
export type Deltas = ReadonlyMap<PTopic, Point>;

/** A topic on its way to another place. */
export interface DragTopicValues {
  readonly lastSelected: PTopic;
  /** Its centre before the move. */
  readonly oldPoint: MapPoint;
  readonly moveType: PMoveTypeEnum;
  readonly deltas: Deltas;
}

export function backupBeforeMove(root: PTopic): Deltas {
  const { center } = root.box;
  return new Map(branchWithCallouts(root).map((topic) => [topic, topic.box.center.minus(center)]));
}

const MOVING: Readonly<Record<PMoveTypeEnum, (root: PTopic) => PTopic[]>> = {
  [PMoveTypeEnum.withCallouts]: branchWithCallouts,
  [PMoveTypeEnum.onlyMe]: (root) => [root],
  [PMoveTypeEnum.meAndCallouts]: calloutsBelow,
  [PMoveTypeEnum.noCallouts]: branchOf,
};

/** The root itself, and what goes with it. */
export function movingWith(root: PTopic, moveType: PMoveTypeEnum): PTopic[] {
  // Change records of other programs may hold other numbers.
  const moving = MOVING[moveType] ?? branchWithCallouts;
  return moving(root);
}

/** Brings the root's centre to the point, and along with it the topics that the type of move covers. */
export function move(root: PTopic, point: MapPoint, moveType: PMoveTypeEnum, deltas: Deltas): void {
  for (const topic of movingWith(root, moveType))
    topic.box.setCenter(point.plus(deltas.get(topic) ?? Point.empty));
}

interface Glide {
  animate: boolean;
}

/** Brings a topic with everything below it to its place under the parent that it has just got. */
export function positionAfterReparentWith(
  topic: PTopic,
  deltas: Deltas,
  { animate }: Glide,
  onEnd: () => void,
): void {
  const start = topic.box.center;
  const isLeaf = topic.children.length === 0 && topic.callouts.length === 0;
  if (isLeaf) afterTopicCreated(topic);
  const end = isLeaf ? topic.box.center : start.plus(REPARENT_SHIFT);
  const update = (point: MapPoint) => move(topic, point, PMoveTypeEnum.withCallouts, deltas);
  if (animate) {
    update(start);
    animatePoint(topic.map.ports.frames, start, end, update, onEnd);
  } else {
    update(end);
    onEnd();
  }
}

/** Undoes or redoes a re-parenting: `reparent` hangs the topic elsewhere, `center` is where it stood there. */
export function positionFromReparentUndoRedoWith(
  topic: PTopic,
  center: MapPoint,
  { animate }: Glide,
  reparent: () => void,
): void {
  const work = () => {
    // Topics may change their sizes with their look, but their centres keep their distances.
    const deltas = backupBeforeMove(topic);
    reparent();
    move(topic, center, PMoveTypeEnum.withCallouts, deltas);
  };
  if (animate) animateFadeOutFadeIn(topic.map.ports.frames, branchWithCallouts(topic), work);
  else work();
}

/** Undoes or redoes a move; both points are centres of the topic. */
export function positionFromMoveUndoRedoWith(
  topic: PTopic,
  moveType: PMoveTypeEnum,
  from: MapPoint,
  to: MapPoint,
  { animate }: Glide,
): void {
  const deltas = backupBeforeMove(topic);
  const update = (point: MapPoint) => move(topic, point, moveType, deltas);
  if (animate) animatePoint(topic.map.ports.frames, from, to, update);
  else update(to);
}

/** Marks the place where the next floating topic would go, or no place. */
export function setPlaceHolder(map: PMapDocument, place: RectF | null): void {
  map.overlays.placeHolder = place;
  if (place) map.overlays.lastPlaceHolder = place;
}

export const getPlaceHolder = (map: PMapDocument): RectF | null =>
  map.overlays.placeHolder?.getCopy() ?? null;

/** Where content goes that is pasted onto nothing. */
export const getLastPlace = (map: PMapDocument): MapPoint => map.overlays.lastPlaceHolder.getCenter();
