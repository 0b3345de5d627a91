/** How the subtopics on one side of a topic stand when nobody has arranged them. */
import type { RectF } from '../../../foundation/rect.ts';
import type { PTopic } from '../items/topic.ts';
import { MARGIN } from './branches.ts';

/** From the middle of a topic to that of the next one: of main topics, and of those below them. */
export const STEP = { main: 60, sub: 40 };

/** From the edge of a topic to the branches that come to it, as far as typed ones come to stand. */
export const FROM_PARENT = 36;

export const isRoot = (topic: PTopic): boolean => topic.isCentral || topic.isFloat;

/** Where the middle of a topic comes to stand that goes on below another one of its parent. */
export const heightBelow = (parent: PTopic, above: RectF, height: number): number =>
  above.getCenter().y + stepBetween(parent, above.height, height);

/** How high a topic with a single line is, of main topics and of those below them. */
const LINE = { main: 35, sub: 22 };

/**
 * From the middle of a topic to that of the next one in its column, for topics of these heights. Beside a longer text the gap
 * is as wide as between single lines.
 */
export function stepBetween(parent: PTopic, ...[one, other]: readonly [number, number]): number {
  const kind = isRoot(parent) ? 'main' : 'sub';
  const isLong = Math.max(one, other) > 1.5 * LINE[kind];
  const gap = isLong ? STEP[kind] - LINE[kind] : MARGIN.topic;
  return Math.max(STEP[kind], (one + other) / 2 + gap);
}

/** Main topics begin a row above the middle of their parent, and go on below. */
export const middleOfMain = (count: number): number => STEP.main * ((count - 1) / 2 - 1);

/** How far the middle of a column belongs below that of the parent. */
export const middleBelow = (parent: PTopic, count: number): number =>
  isRoot(parent) ? middleOfMain(count) : 0;

/** The height in a column that belongs level with the parent; between the first and the last topic, but for main ones. */
export function middleOfColumn(parent: PTopic, column: readonly RectF[]): number {
  const heights = column.map((box) => box.getCenter().y);
  return (Math.min(...heights) + Math.max(...heights)) / 2 - middleBelow(parent, column.length);
}

/** How far the middle of a side may lie from that of its topic, to count as level with it. */
const LEVEL = { stood: 3, brought: 12 };

const offsetOf = (topic: PTopic, host: RectF, side: readonly RectF[]): number =>
  middleOfColumn(topic, side) - host.getCenter().y;

export const isSideLevel = (topic: PTopic, host: RectF, side: readonly RectF[]): boolean =>
  Math.abs(offsetOf(topic, host, side)) <= LEVEL.stood;

/** How far the middle of a side belongs below that of its topic; nothing where somebody has arranged it otherwise. */
export function levelOf(
  topic: PTopic,
  host: RectF,
  side: readonly RectF[],
  /** Whether they hung on the topic, and whether that hung where it does. */
  { hung, isThere }: { readonly hung: boolean; readonly isThere: boolean },
): number | undefined {
  const offset = offsetOf(topic, host, side);
  const isAt = (level: number) => Math.abs(offset - level) <= LEVEL.brought;
  if (hung && isThere) return isSideLevel(topic, host, side) ? offset : undefined;
  if (isRoot(topic)) return offset;
  // Whoever has placed them knows better, unless that was done one by one.
  if (isThere) return isAt(0) ? offset : 0;
  // A branch that comes as a whole keeps its shape. Only the sizes of its topics may be others here, and what were main topics
  // are none any more.
  return isAt(0) || isAt(middleOfMain(side.length)) ? 0 : undefined;
}
