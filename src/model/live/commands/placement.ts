/** Gives topics their places where the editor has to choose. */
import { Math2 } from '../../../foundation/numbers.ts';
import { type MapPoint, Point } from '../../../foundation/point.ts';
import type { IBalloonable } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { getLastPlace } from '../overlays.ts';

/** Main topics stand three to the right and three to the left of their parent, then three further down, and so on. */
const MAIN = { gap: 97, gapUnderFloating: 97 * 0.8, step: 60, rows: 3 };
const SUBTOPIC = { gap: 70, step: 40, above: 80 };
const CALLOUT = { offset: new Point(5, -60), step: -70 };
const PASTED = { aside: 100, step: 80 };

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
