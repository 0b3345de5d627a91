/** Gives the topics of a new map their places, when all are there and have their final sizes. */
import { type MapPoint, Point } from '../foundation/point.ts';
import { random } from '../foundation/random.ts';
import { RectF } from '../foundation/rect.ts';
import { backupBeforeMove, move } from '../model/live/commands/moveBranch.ts';
import { layoutBalanceMain } from '../model/live/commands/oneSidedLayout.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { branchWithCallouts, rootsOf } from '../model/live/walks.ts';
import { PMoveTypeEnum } from '../model/properties/viewEnums.ts';
import { wayToFreeRoom } from './outlinePlaces.ts';

/** Main topics come in groups of six, the first three to the right. */
const ROWS = 3;
const ROW_STEP = 60;
/** Between a root and its main topics. */
const GAP_X = 50;
/** Between the branches of two main topics; leaves room for boundaries. */
const GAP_Y = 24;
/** Trees that come nearer than this to each other. */
const IN_THE_WAY = 4;
/** Floating topics of which nothing tells where they stand come somewhere into a square of this size. */
const FLOAT_RANGE = 1400;

/** No map reaches further, in map units. */
const FARTHEST = 1_000_000;

/** A place that a file tells, unless it is no number or so far away that nobody would find it. */
export const placeOnMap = (place?: MapPoint): MapPoint | undefined =>
  place && Math.abs(place.x) + Math.abs(place.y) < FARTHEST ? place : undefined;

interface Floats {
  readonly spreadsFloats: boolean;
}

/** Topics with a parent get new places; floating ones keep theirs as far as there is room. Leaves no record. */
export function placeTopics(map: PMapDocument, { spreadsFloats }: Floats): void {
  for (const root of rootsOf(map)) for (const side of sidesOf(root)) placeMainTopics(root, side);
  layoutBalanceMain(map);
  for (const root of rootsOf(map)) for (const { topics } of sidesOf(root)) partBranches(root, topics);
  if (spreadsFloats) for (const topic of map.floats) moveTree(topic, randomPoint());
  partTrees(map);
}

interface Side {
  readonly isRight: boolean;
  readonly topics: readonly PTopic[];
}

function sidesOf({ children }: PTopic): Side[] {
  return [true, false].map((isRight) => {
    const topics = children.filter((_, index) => index % (2 * ROWS) < ROWS === isRight);
    return { isRight, topics };
  });
}

/** The second of three stands level with the root; of more than that, the middle one does. */
function placeMainTopics({ box: { rect, center } }: PTopic, { isRight, topics }: Side): void {
  const middle = Math.max(1, (topics.length - 1) / 2);
  for (const [row, { box }] of topics.entries()) {
    const { width, height } = box.size;
    const x = isRight ? rect.right + GAP_X : rect.left - GAP_X - width;
    box.setPosition(new Point(x, center.y + (row - middle) * ROW_STEP - height / 2));
  }
}

/** From the middle outwards: the branch nearest to it stays, those above go up, and those below go down. */
function partBranches(root: PTopic, topics: readonly PTopic[]): void {
  const middle = root.box.center.y;
  const distanceOf = ({ box }: PTopic) => Math.abs(box.center.y - middle);
  const nearest = topics.reduce((best, topic, i) => {
    const other = topics[best];
    return other && distanceOf(topic) < distanceOf(other) ? i : best;
  }, 0);
  partInTurn(topics.slice(nearest), 1);
  partInTurn(topics.slice(0, nearest + 1).toReversed(), -1);
}

/** Moves each branch on until it is clear of the one before: down for 1, up for -1. */
function partInTurn(topics: readonly PTopic[], direction: 1 | -1): void {
  let last: RectF | undefined;
  for (const topic of topics) {
    const area = areaOf(topic);
    if (last) {
      const missing = direction > 0 ? last.bottom - area.top : area.bottom - last.top;
      const way = new Point(0, direction * Math.max(0, missing + GAP_Y));
      moveTree(topic, topic.box.center.plus(way));
      area.setPosition(area.LT.plus(way));
    }
    last = area;
  }
}

/** Floating trees give way to the central one and to those before them, up or down, whichever is nearer. */
function partTrees(map: PMapDocument): void {
  const taken: RectF[] = [];
  /** The same upside down: there the way up is one down. */
  const mirrored: RectF[] = [];
  for (const root of rootsOf(map)) {
    if (root.isFloat) {
      const area = areaOf(root).grownBy(IN_THE_WAY);
      const [down, up] = [wayToFreeRoom(area, taken), wayToFreeRoom(upsideDown(area), mirrored)];
      const way = new Point(0, down <= up ? down : -up);
      if (way.y !== 0) moveTree(root, root.box.center.plus(way));
    }
    for (const { box } of shownBelow(root)) {
      taken.push(box.rect);
      mirrored.push(upsideDown(box.rect));
    }
  }
}

const upsideDown = ({ left, bottom, width, height }: RectF) => new RectF(left, -bottom, width, height);

const shownBelow = (topic: PTopic) => branchWithCallouts(topic).filter(({ isVisible }) => isVisible);

function areaOf(topic: PTopic): RectF {
  const area = topic.box.rect.getCopy();
  for (const { box } of shownBelow(topic)) area.union(box.rect);
  return area;
}

function moveTree(topic: PTopic, center: MapPoint): void {
  move(topic, center, PMoveTypeEnum.withCallouts, backupBeforeMove(topic));
}

const randomPoint = () => new Point(random.next() - 0.5, random.next() - 0.5).times(FLOAT_RANGE);
