/** How the subtopics on one side of a topic stand when nobody has arranged them. */
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { isLeftOf } from '../measures/growsLeft.ts';

/** From the middle of a topic to that of the next one: of main topics, of those below them, and of callouts to their parent. */
export const SPACING = { main: 60, sub: 40, callout: 60 };

/**
 * From edge to edge, where that keeps topics further apart than `SPACING`. Branches keep more room to others than single topics, so that
 * there can be a boundary between them.
 */
export const MARGIN = { branch: 24, topic: 12 };

/** From the edge of a topic to branches that are attached to it: about as far away as new subtopics. */
export const FROM_PARENT = 36;

export const isRoot = (topic: Topic): boolean => topic.isCentral || topic.isFloating;

export const middleY = (box: Rect): number => box.getCenter().y;

/** The height of a topic's middle when it is placed right below its sibling. */
export const middleYBelow = (parent: Topic, above: Rect, height: number): number =>
  middleY(above) + spacingBetween(parent, above.height, height);

/** Height of a topic with a single line of text: of main topics, and of those below them. */
const LINE = { main: 35, sub: 22 };

/**
 * From the middle of a topic to that of the next one in its column, for topics of these heights. Beside a longer text the gap
 * is as wide as between single lines.
 */
export function spacingBetween(parent: Topic, ...[one, other]: readonly [number, number]): number {
  const kind = isRoot(parent) ? 'main' : 'sub';
  const isLong = Math.max(one, other) > 1.5 * LINE[kind];
  const gap = isLong ? SPACING[kind] - LINE[kind] : MARGIN.topic;
  return Math.max(SPACING[kind], (one + other) / 2 + gap);
}

/** How far the middle of a column belongs below that of the parent. The first main topic is `SPACING.main` above it. */
export const columnMiddleOffset = (parent: Topic, count: number): number =>
  isRoot(parent) ? SPACING.main * ((count - 1) / 2 - 1) : 0;

/**
 * A single subtopic is centred on its topic when their underlines are at the same height: otherwise the line between them would
 * have a kink. Where that would put their middles further apart than this, in map units, the middles count instead.
 */
const MAX_KINK = 2;

const isUnderlined = ({ box }: Topic) => box.outline.shape.tiesMeet === 'bottomCorners';

type BoxAt = (topic: Topic) => Rect;

/**
 * How far the middle of a side is below where it belongs. The boxes are given, as they may move. Beside a root, whole branches count,
 * so that none goes far when its neighbours change.
 */
export function sideOffset(
  topic: Topic,
  side: readonly Topic[],
  boxAt: BoxAt,
  branchAt: BoxAt = boxAt,
): number {
  const parent = boxAt(topic);
  const heights = side.flatMap((child) => {
    const { top, bottom } = branchAt(child);
    return isRoot(topic) ? [top, bottom] : middleY(boxAt(child));
  });
  const middle = (Math.min(...heights) + Math.max(...heights)) / 2;
  const offset = middle - middleY(parent) - columnMiddleOffset(topic, side.length);
  const [only] = side.length === 1 ? side : [];
  const kink = only ? (boxAt(only).height - parent.height) / 2 : 0;
  return only && Math.abs(kink) <= MAX_KINK && [topic, only].every(isUnderlined) ? offset + kink : offset;
}

/** A side that is off by no more than this counts as centred on its topic. */
const CENTER_TOLERANCE = 3;

export const isSideCentered = (...side: Parameters<typeof sideOffset>): boolean =>
  Math.abs(sideOffset(...side)) <= CENTER_TOLERANCE;

/** The subtopics on each side of a topic. */
export function sidesOf(children: readonly Topic[], parent: Rect, boxAt: BoxAt): Topic[][] {
  const [left, right]: [Topic[], Topic[]] = [[], []];
  for (const child of children) (isLeftOf(boxAt(child), parent) ? left : right).push(child);
  return [left, right].filter(({ length }) => length > 0);
}
