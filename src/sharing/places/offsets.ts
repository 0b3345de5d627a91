/**
 * How pages tell each other where a topic stands: by its offset from its parent. So moving a branch changes only one value, and
 * all that hangs on it moves along on every page, also what somebody else is just hanging there.
 */
import { toGrid } from '../../foundation/geometry/coordinates.ts';
import { type MapPoint, Point } from '../../foundation/geometry/point.ts';

/**
 * The point of a topic that stays when the topic grows, in map units. A `ParentOffset` leads from the parent's spot to the
 * topic's.
 */
export interface Spot {
  readonly x: number;
  /** Of the upper edge. */
  readonly y: number;
  /** The topic's branch leads to the left: its parent is on its right, and its subtopics on its left. */
  readonly isLeft: boolean;
  /** `x` is the right edge of the topic, and otherwise the left one. */
  readonly isRightEdge: boolean;
  /** Distance to the topic's outer edge, with the fonts of this page. Undefined while a picture may still change it. */
  readonly reach?: number | undefined;
}

/** From a parent's spot to a topic's. When the parent changes to the other side, the offset is mirrored. */
export interface ParentOffset {
  /** Horizontal distance, positive in the direction of the parent's branch. */
  readonly out: number;
  readonly down: number;
  /** The topic's branch leads in the opposite direction to that of the parent. */
  readonly isReversed: boolean;
  /** It is measured to the topic's outer edge, which stays when the topic grows. */
  readonly endsAtOuterEdge: boolean;
  /** The parent's reach, if the topic stands beyond the parent's outer edge: it moves along when that edge moves. */
  readonly reach?: number | undefined;
}

/** Where the offsets of topics without a parent begin. */
export const ORIGIN: Spot = { x: 0, y: 0, isLeft: false, isRightEdge: false };

const directionOf = ({ isLeft }: Spot) => (isLeft ? -1 : 1);

export function offsetBetween(parent: Spot, { x, y, isLeft, isRightEdge }: Spot): ParentOffset {
  const out = (x - parent.x) * directionOf(parent);
  const isReversed = isLeft !== parent.isLeft;
  const isBeyond = !isReversed && parent.reach !== undefined && out >= parent.reach;
  return {
    out,
    down: y - parent.y,
    isReversed,
    endsAtOuterEdge: isLeft !== isRightEdge,
    reach: isBeyond ? parent.reach : undefined,
  };
}

/** The spot at this offset from the parent's. `width` is that of the topic there, if known. */
export function spotAt(parent: Spot, offset: ParentOffset, width?: number): Spot {
  const isLeft = parent.isLeft !== offset.isReversed;
  return {
    x: parent.x + distanceOut(parent.reach, offset) * directionOf(parent),
    y: parent.y + offset.down,
    isLeft,
    isRightEdge: isLeft !== offset.endsAtOuterEdge,
    reach: offset.endsAtOuterEdge ? 0 : width,
  };
}

/** How far out the topic stands, adapted to the present reach of the parent. */
const distanceOut = (present: number | undefined, { out, reach }: ParentOffset) =>
  present === undefined || reach === undefined ? out : out + present - reach;

/** The top left corner of a topic with this spot and width. */
export const cornerAt = ({ x, y, isRightEdge }: Spot, width: number): MapPoint =>
  new Point(toGrid(isRightEdge ? x - width : x), toGrid(y));

export function textOfOffset({ out, down, isReversed, endsAtOuterEdge, reach }: ParentOffset): string {
  const besides = [isReversed && 'back', endsAtOuterEdge && 'far', reach !== undefined && toGrid(reach)];
  return [toGrid(out), toGrid(down), ...besides.filter((part) => part !== false)].join(',');
}

/** Matches the text of `textOfOffset`; earlier versions wrote no reach. Faster than splitting, as thousands come at once. */
const OFFSET_PATTERN = /^([^,]+),([^,]+)(,back)?(,far)?(?:,(\d+\.?\d*))?/;

/** Returns undefined for a text that cannot be read. */
export function readOffset(text = ''): ParentOffset | undefined {
  const [, out = '', down = '', back, far, reach] = OFFSET_PATTERN.exec(text) ?? [];
  const offset = {
    out: Number.parseFloat(out),
    down: Number.parseFloat(down),
    isReversed: back !== undefined,
    endsAtOuterEdge: far !== undefined,
    reach: reach === undefined ? undefined : Number(reach),
  };
  return Number.isFinite(offset.out + offset.down) ? offset : undefined;
}

/** Reads a place as earlier versions wrote it: the top left corner, and the right edge if the topic is on the parent's left. */
export function readCorner(text: string | undefined): Spot | undefined {
  const [left = Number.NaN, y = Number.NaN, right] = text?.split(',').map(Number) ?? [];
  const isLeft = right !== undefined;
  const x = right ?? left;
  return Number.isFinite(x + y) ? { x, y, isLeft, isRightEdge: isLeft } : undefined;
}
