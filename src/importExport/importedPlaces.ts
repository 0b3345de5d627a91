/** Places the topics of an imported map, when all exist and have their final sizes. */
import { type MapPoint, Point } from '../foundation/geometry/point.ts';
import { SPACING } from '../model/live/clearance/column.ts';
import type { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import { boxWithImage } from '../model/live/measures/boxWithImage.ts';
import { moveTo } from '../model/live/placement/moveBranch.ts';
import { isMainTopicOnRight } from '../model/live/placement/placement.ts';
import { rootsOf } from '../model/live/walks.ts';
import { MoveType } from '../model/properties/viewEnums.ts';
import type { ImportingContext } from './importingContext.ts';

/** Distance from a root to its main topics. */
const GAP_X = 50;
/** Floating topics without places in the file get random ones in a square of this size. */
const FLOAT_RANGE = 1400;
/** More topics than this would overlap in that square, so they are placed in rows. */
const MAX_SCATTERED = 50;
const ROW_GAP = 40;

/** No map reaches further, in map units. */
const FARTHEST = 1_000_000;

/** Returns a place from a file, or undefined if it is not a number or so far away that nobody would find it. */
export const validPlace = (place?: MapPoint): MapPoint | undefined =>
  place && Math.abs(place.x) + Math.abs(place.y) < FARTHEST ? place : undefined;

interface Floats {
  readonly spreadsFloats: boolean;
}

/** Topics with a parent get new places. Floating ones keep those from the file if there is room. Makes no undo step. */
export function placeTopics(context: ImportingContext, { spreadsFloats }: Floats): void {
  const { map } = context;
  for (const root of rootsOf(map)) for (const side of mainTopicsBySide(root)) placeMainTopics(root, side);
  const areMany = map.floats.length > MAX_SCATTERED;
  if (spreadsFloats && !areMany) context.arrangeAll(FLOAT_RANGE);
  else context.arrangeMainBranches();
  if (spreadsFloats && areMany) placeInRows(map);
}

/** Places the floating topics in rows that form a square, below the central topic's branches. */
function placeInRows({ central, floats }: MindMap): void {
  const areaOf = ({ box }: Topic) => box.branchArea(boxWithImage);
  const room = floats.reduce((sum, topic) => {
    const { width, height } = areaOf(topic);
    return sum + (width + ROW_GAP) * (height + ROW_GAP);
  }, 0);
  const side = Math.sqrt(room) / 2;
  let corner = new Point(-side, ROW_GAP + (central ? areaOf(central).bottom : 0));
  let bottom = corner.y;
  for (const topic of floats) {
    const { width, height, topLeft } = areaOf(topic);
    if (corner.x + width > side && corner.x > -side) corner = new Point(-side, bottom + ROW_GAP);
    moveTo(topic, topic.box.center.plus(corner.minus(topLeft)), MoveType.branchWithCallouts);
    bottom = Math.max(bottom, corner.y + height);
    corner = corner.plus(new Point(width + ROW_GAP, 0));
  }
}

interface TopicsOnSide {
  readonly isRight: boolean;
  readonly topics: readonly Topic[];
}

function mainTopicsBySide({ children }: Topic): TopicsOnSide[] {
  return [true, false].map((isRight) => {
    const topics = children.filter((_, index) => isMainTopicOnRight(index) === isRight);
    return { isRight, topics };
  });
}

/** Places the main topics of one side. Up to three begin one row above the root; more are centred on it. */
function placeMainTopics({ box: { rect, center } }: Topic, { isRight, topics }: TopicsOnSide): void {
  const middle = Math.max(1, (topics.length - 1) / 2);
  for (const [row, { box }] of topics.entries()) {
    const { width, height } = box.size;
    const x = isRight ? rect.right + GAP_X : rect.left - GAP_X - width;
    box.setPosition(new Point(x, center.y + (row - middle) * SPACING.main - height / 2));
  }
}
