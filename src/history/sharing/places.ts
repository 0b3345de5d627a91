/**
 * How people tell each other where a topic stands: by its way from its parent. So whoever takes a branch elsewhere tells
 * one place, and all that hangs on it goes along on every page, also what somebody else is just hanging there.
 */
import { toGrid } from '../../foundation/coordinates.ts';
import { type MapPoint, Point } from '../../foundation/point.ts';

/** The point of a topic that stays when the topic grows, in map units. Ways lead from one of these to another. */
export interface Spot {
  readonly x: number;
  /** Of the upper edge. */
  readonly y: number;
  /** The topic is reached from its right, and what hangs on it goes on to the left. */
  readonly isLeft: boolean;
  /** `x` is that of the right edge, and otherwise of the left one. */
  readonly isRightEdge: boolean;
  /** From there to the topic's outer edge, with the letters of this page. Nothing while a picture may still change it. */
  readonly reach?: number | undefined;
}

/** Turned round with the parent, it leads to the same place on the other side. */
export interface Way {
  /** In the direction in which the parent itself stands from its own one. */
  readonly out: number;
  readonly down: number;
  /** Leads back to the side from which the parent is reached. */
  readonly isBack: boolean;
  /** The topic's outer edge stays when it grows. */
  readonly isFar: boolean;
  /** That of the parent, where the topic stands beyond it: it goes along with the parent's outer edge. */
  readonly reach?: number | undefined;
}

/** What hangs on nothing has its way from here. */
export const ORIGIN: Spot = { x: 0, y: 0, isLeft: false, isRightEdge: false };

const directionOf = ({ isLeft }: Spot) => (isLeft ? -1 : 1);

export function wayBetween(parent: Spot, { x, y, isLeft, isRightEdge }: Spot): Way {
  const out = (x - parent.x) * directionOf(parent);
  const isBack = isLeft !== parent.isLeft;
  const isBeyond = !isBack && parent.reach !== undefined && out >= parent.reach;
  return {
    out,
    down: y - parent.y,
    isBack,
    isFar: isLeft !== isRightEdge,
    reach: isBeyond ? parent.reach : undefined,
  };
}

/** `width` is that of the topic there, if it is known. */
export function follow(parent: Spot, way: Way, width?: number): Spot {
  const isLeft = parent.isLeft !== way.isBack;
  return {
    x: parent.x + outFrom(parent.reach, way) * directionOf(parent),
    y: parent.y + way.down,
    isLeft,
    isRightEdge: isLeft !== way.isFar,
    reach: way.isFar ? 0 : width,
  };
}

/** How far out it leads where the parent reaches so far. */
const outFrom = (present: number | undefined, { out, reach }: Way) =>
  present === undefined || reach === undefined ? out : out + present - reach;

/** The left top corner of a topic there that is so wide on this page. */
export const cornerAt = ({ x, y, isRightEdge }: Spot, width: number): MapPoint =>
  new Point(toGrid(isRightEdge ? x - width : x), toGrid(y));

export function textOfWay({ out, down, isBack, isFar, reach }: Way): string {
  const besides = [isBack && 'back', isFar && 'far', reach !== undefined && toGrid(reach)];
  return [toGrid(out), toGrid(down), ...besides.filter((part) => part !== false)].join(',');
}

/** The same text, of which earlier versions have told no reach. Thousands come at once, and cutting each into words takes longer. */
const WAY = /^([^,]+),([^,]+)(,back)?(,far)?(?:,(\d+\.?\d*))?/;

/** Nothing for what cannot be read. */
export function readWay(text = ''): Way | undefined {
  const [, out = '', down = '', back, far, reach] = WAY.exec(text) ?? [];
  const way = {
    out: Number.parseFloat(out),
    down: Number.parseFloat(down),
    isBack: back !== undefined,
    isFar: far !== undefined,
    reach: reach === undefined ? undefined : Number(reach),
  };
  return Number.isFinite(way.out + way.down) ? way : undefined;
}

/** As far from a place as `to` is from `from`, all as texts; nothing when one of them cannot be read. */
export function shiftedPlace(place = '', from = '', to = ''): string | undefined {
  const [way, before, after] = [place, from, to].map(readWay);
  if (!way || !before || !after) return undefined;
  return textOfWay({
    ...way,
    out: way.out + after.out - outFrom(after.reach, before),
    down: way.down + after.down - before.down,
  });
}

/** Earlier versions have told the left top corner, and the right edge of what stands on the left of its parent. */
export function readCorner(text: string | undefined): Spot | undefined {
  const [left = Number.NaN, y = Number.NaN, right] = text?.split(',').map(Number) ?? [];
  const isLeft = right !== undefined;
  const x = right ?? left;
  return Number.isFinite(x + y) ? { x, y, isLeft, isRightEdge: isLeft } : undefined;
}
