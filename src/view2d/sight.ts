/** What an area shows of the map, and how that has to move or be scaled to show something else. */
import type { MatrixF } from '../foundation/matrix.ts';
import { clamp } from '../foundation/numbers.ts';
import { type PagePoint, Point } from '../foundation/point.ts';
import { RectF } from '../foundation/rect.ts';
import { getMapRect } from '../model/live/hitTests.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { extract, resetedAt, scaledAt } from '../presentation/liveliness/viewMatrix.ts';
import type { Area } from './surface.ts';

/** The box around what an area shows of the map through a matrix. */
export function visibleArea(matrix: MatrixF, { width, height }: Area): RectF {
  // In the middle of a half turn the map is flat for a moment.
  if (!matrix.hasInverse) return RectF.empty;
  const back = matrix.getCopy().invert();
  const corner = (x: number, y: number) => back.transform(new Point(x, y));
  return RectF.around(corner(0, 0), corner(width, 0), corner(width, height), corner(0, height));
}

/** Free room around a map that is fitted into the window, in map units. */
const FIT_MARGIN = 100;

/** Shows the whole map in the middle of an area, as large as it fits. */
export function matrixToFit(
  map: PMapDocument,
  { width, height }: Area,
  middle: PagePoint = new Point(width / 2, height / 2),
): MatrixF {
  const { rect, count } = getMapRect(map);
  const area = count > 0 ? rect.grownBy(FIT_MARGIN) : rect;
  const scale = Math.min(width / area.width, height / area.height);
  return resetedAt(middle, area.getCenter(), scale);
}

/** Texts of the usual size can just be read at this scale. */
const READABLE = 0.6;
/** At this one they can still be made out. */
const SMALLEST = 0.5;
/** Calculating puts what fits an area exactly at most so far beyond it, in page pixels. */
const ROUNDING = 0.01;

/**
 * How a map opens in an area: whole, and in its natural size if that has room. A large one stays readable, and as much as
 * possible of what is around its first topic shows.
 */
export function matrixToOpen(map: PMapDocument, area: RectF): MatrixF {
  const { rect } = getMapRect(map);
  const fitting = Math.min(1, area.width / rect.width, area.height / rect.height);
  const first = map.central ?? map.floats[0];
  if (fitting < READABLE && first) {
    const around = resetedAt(area.getCenter(), first.box.center, READABLE);
    const { left, right, top, bottom } = seenThrough(around, rect);
    return around.translate(
      wayToFill(left, right, area.left, area.right),
      wayToFill(top, bottom, area.top, area.bottom),
    );
  }
  return resetedAt(area.getCenter(), rect.getCenter(), fitting);
}

/** Where a place on the map stands on the page. */
export const seenThrough = (view: MatrixF, { LT, RT, RB, LB }: RectF): RectF =>
  RectF.around(view.transform(LT), ...[RT, RB, LB].map((corner) => view.transform(corner)));

export const isWithin = ({ LT, RB }: RectF, area: RectF): boolean => area.contains(LT) && area.contains(RB);

/** The nearest view that shows a part of the map in an area, if need be smaller: but not too small to make out texts. */
export function matrixInto(view: MatrixF, part: RectF, area: RectF): MatrixF {
  const { width, height } = seenThrough(view, part);
  const least = SMALLEST / extract(view).scaleX;
  const fitting = Math.min(1, area.width / width, area.height / height);
  // In a view from further away, nobody can make them out anyway.
  const smaller = scaledAt(view, part.getCenter(), least > 1 ? fitting : Math.max(least, fitting));
  const { x, y } = offsetInto(seenThrough(smaller, part), area);
  return smaller.translate(x, y);
}

/** The same for an item together with the one that it belongs to. None where texts could hardly be read by then. */
export function matrixToBoth(view: MatrixF, item: RectF, owner: RectF, area: RectF): MatrixF | undefined {
  const both = RectF.around(item.LT, ...item.allPoints, ...owner.allPoints);
  const matrix = matrixInto(view, both, area);
  return isWithin(seenThrough(matrix, both), area.grownBy(ROUNDING)) ? matrix : undefined;
}

/** How far a stretch has to move to leave no end of another one empty while it goes on beyond the opposite end. */
function wayToFill(start: number, end: number, first: number, last: number): number {
  if (start > first) return -clamp(end - last, 0, start - first);
  return clamp(first - start, 0, Math.max(last - end, 0));
}

/** How far something on the page has to move to lie in an area. */
export const offsetInto = ({ left, right, top, bottom }: RectF, area: RectF): Point =>
  new Point(wayInto(left, right, area.left, area.right), wayInto(top, bottom, area.top, area.bottom));

/** How far a stretch has to move to lie within another; one that is too long begins where the other does. */
function wayInto(start: number, end: number, first: number, last: number): number {
  if (end > last) return Math.max(last - end, first - start);
  return Math.max(first - start, 0);
}

/** Between something on the page and what must not cover it, in page pixels. */
const BESIDE = 16;
/** People know a long text by as much of its beginning, in page pixels. */
const BEGINNING = 200;

/**
 * The shortest way on which something in an area gets clear of what covers it there, be it by the edge of the free part of
 * the window. None where it has no room, nor when it is out of sight: then people have gone elsewhere.
 */
export function offsetBeside(
  item: RectF,
  { left, top, right, bottom }: RectF,
  cover: RectF,
  free: RectF,
): Point {
  const around = cover.grownBy(BESIDE);
  const isCut = item.isIntersecting(free) && offsetInto(item, free).length > 0;
  if (!isCut && !item.isIntersecting(around)) return new Point();
  const shortestWay = (width: number) => {
    // One that is too wide for the area itself can still go above or below, and one too high to a side.
    const sides = [
      [left, top, around.left, bottom, around.left - left >= width],
      [around.right, top, right, bottom, right - around.right >= width],
      [left, top, right, around.top, around.top - top >= item.height],
      [left, around.bottom, right, bottom, bottom - around.bottom >= item.height],
    ] as const;
    let shortest: Point | undefined;
    for (const [x1, y1, x2, y2, hasRoom] of sides) {
      if (!hasRoom) continue;
      const way = offsetInto(item, RectF.ofEdges(x1, y1, x2, y2));
      if (!shortest || way.length < shortest.length) shortest = way;
    }
    return shortest;
  };
  return shortestWay(item.width) ?? shortestWay(Math.min(item.width, BEGINNING)) ?? new Point();
}

/** How near to an edge a drag moves the map along, in page pixels, and by how much each time, in map units. */
const PAN_ZONE = 50;
const PAN_STEP = 4;

/** How far the map moves along on one axis while a drag is at that position of the window. */
export function panStep(position: number, length: number): number {
  if (position < PAN_ZONE) return PAN_STEP;
  return position > length - PAN_ZONE ? -PAN_STEP : 0;
}
