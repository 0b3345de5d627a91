/** Calculates what an area of the page shows of the map, and how the view has to move or zoom to show something else. */

import { resetAt, scaledAt, valuesOf } from '../../animation/viewMatrix.ts';
import type { Matrix } from '../../foundation/geometry/matrix.ts';
import { clamp } from '../../foundation/geometry/numbers.ts';
import { type PagePoint, Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { mapExtent } from '../../model/live/hitTests.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { Area } from '../canvas/surface.ts';

/** The box, in map units, around what an area of this size shows of the map with this matrix. */
export function visibleArea(matrix: Matrix, { width, height }: Area): Rect {
  // In the middle of a half turn, the map is flat for a moment and the matrix can't be inverted.
  if (!matrix.hasInverse) return Rect.empty;
  const back = matrix.getCopy().invert();
  const corner = (x: number, y: number) => back.transform(new Point(x, y));
  return Rect.around(corner(0, 0), corner(width, 0), corner(width, height), corner(0, height));
}

/** Free room around a map that is fitted into the window, in map units. */
const FIT_MARGIN = 100;

/** Shows the whole map in the middle of an area, as large as it fits. */
export function matrixToFit(
  map: MindMap,
  { width, height }: Area,
  middle: PagePoint = new Point(width / 2, height / 2),
): Matrix {
  const { rect, count } = mapExtent(map);
  const area = count > 0 ? rect.grownBy(FIT_MARGIN) : rect;
  const scale = Math.min(width / area.width, height / area.height);
  return resetAt(middle, area.getCenter(), scale);
}

/** Texts of the usual size can just be read at this scale. */
const READABLE = 0.6;
/** At this scale, they can still be made out. */
const SMALLEST = 0.5;
/** How far rounding errors may put something beyond an area that it fits exactly, in page pixels. */
const ROUNDING = 0.01;

/**
 * The view with which a map opens: the whole map, in its natural size if there is room. If it would be too small to read,
 * shows as much as possible around its first topic instead.
 */
export function matrixToOpen(map: MindMap, area: Rect): Matrix {
  const { rect } = mapExtent(map);
  const fitting = Math.min(1, area.width / rect.width, area.height / rect.height);
  const first = map.central ?? map.floats[0];
  if (fitting < READABLE && first) {
    const around = resetAt(area.getCenter(), first.box.center, READABLE);
    const { left, right, top, bottom } = boxOnPage(around, rect);
    return around.translate(
      offsetToFill(left, right, area.left, area.right),
      offsetToFill(top, bottom, area.top, area.bottom),
    );
  }
  return resetAt(area.getCenter(), rect.getCenter(), fitting);
}

/** The box on the page around an area of the map. */
export const boxOnPage = (view: Matrix, { topLeft, topRight, bottomRight, bottomLeft }: Rect): Rect =>
  Rect.around(
    view.transform(topLeft),
    ...[topRight, bottomRight, bottomLeft].map((corner) => view.transform(corner)),
  );

export const isWithin = ({ topLeft, bottomRight }: Rect, area: Rect): boolean =>
  area.contains(topLeft) && area.contains(bottomRight);

/** The nearest view that shows a part of the map in an area. Zooms out if necessary, but not until texts are illegible. */
export function matrixInto(view: Matrix, part: Rect, area: Rect): Matrix {
  const { width, height } = boxOnPage(view, part);
  const least = SMALLEST / valuesOf(view).scaleX;
  const fitting = Math.min(1, area.width / width, area.height / height);
  // If the view is already zoomed out further, texts are illegible anyway.
  const smaller = scaledAt(view, part.getCenter(), least > 1 ? fitting : Math.max(least, fitting));
  const { x, y } = offsetInto(boxOnPage(smaller, part), area);
  return smaller.translate(x, y);
}

/** The nearest view that shows an item and its owner in an area. Undefined if texts would be illegible. */
export function matrixToBoth(view: Matrix, item: Rect, owner: Rect, area: Rect): Matrix | undefined {
  const both = Rect.around(item.topLeft, ...item.corners, ...owner.corners);
  const matrix = matrixInto(view, both, area);
  return isWithin(boxOnPage(matrix, both), area.grownBy(ROUNDING)) ? matrix : undefined;
}

/** How far a map has to move on one axis so that no end of the area stays empty while the map extends beyond the other. */
function offsetToFill(start: number, end: number, first: number, last: number): number {
  if (start > first) return -clamp(end - last, 0, start - first);
  return clamp(first - start, 0, Math.max(last - end, 0));
}

/** How far something on the page has to move to lie in an area. */
export const offsetInto = ({ left, right, top, bottom }: Rect, area: Rect): Point =>
  new Point(
    distanceInto(left, right, area.left, area.right),
    distanceInto(top, bottom, area.top, area.bottom),
  );

/** How far something has to move on one axis to lie between `first` and `last`. If it is too long, it begins at `first`. */
function distanceInto(start: number, end: number, first: number, last: number): number {
  if (end > last) return Math.max(last - end, first - start);
  return Math.max(first - start, 0);
}

/** The distance between something on the page and what must not cover it, in page pixels. */
const COVER_GAP = 16;
/** How much of its beginning is enough to recognise a long text, in page pixels. */
const MIN_BEGINNING = 200;

/**
 * The shortest offset that moves an item within an area so that neither `cover` nor the edge of the free part of the window
 * hides it. Zero if there is no room, or if the item is out of sight: then the user has moved elsewhere.
 */
export function offsetToUncover(
  item: Rect,
  { left, top, right, bottom }: Rect,
  cover: Rect,
  free: Rect,
): Point {
  const around = cover.grownBy(COVER_GAP);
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
      const offset = offsetInto(item, Rect.ofEdges(x1, y1, x2, y2));
      if (!shortest || offset.length < shortest.length) shortest = offset;
    }
    return shortest;
  };
  return shortestWay(item.width) ?? shortestWay(Math.min(item.width, MIN_BEGINNING)) ?? new Point();
}

/** How close to an edge of the window a drag pans the map, in page pixels, and by how much each time, in map units. */
const PAN_MARGIN = 50;
const PAN_STEP = 4;

/** How far a drag at this position pans the map on one axis of a window of this length. */
export function panStep(position: number, length: number): number {
  if (position < PAN_MARGIN) return PAN_STEP;
  return position > length - PAN_MARGIN ? -PAN_STEP : 0;
}
