/** The outline of a boundary around the corners of its members, in every shape. */

import {
  convexHull,
  offsetPolygon,
  rectangleWithOffset,
  sortedCorners,
} from '../foundation/geometry/hull.ts';
import { clamp } from '../foundation/geometry/numbers.ts';
import { copyPoints, Point } from '../foundation/geometry/point.ts';
import { Rect } from '../foundation/geometry/rect.ts';
import { OutlinePath, polygonPath, rectPath, roundedRectPath } from './outlinePath.ts';
import { BoundaryShape } from './shapeNumbers.ts';

interface Figure {
  center: Point;
  /** The polygon at which relationships end. It includes the control points of curves. */
  readonly polygon: Point[];
  /** What to draw; null when there is nothing to surround. */
  readonly path: OutlinePath | null;
  /** Set when the corners are to be rounded: how much depends on the width of the line. */
  roundedRect?: Rect;
}

export interface BoundaryOutline extends Figure {
  /** Boundaries around this one surround these points, not its members, so that nested outlines keep their distance. */
  outer: Point[];
  /** A polygon with few corners, all of it inside the figure; empty for a bracket, which lies beside its members. */
  inner: Point[];
}

/** How far the outline stays away from what it surrounds. */
const OUTER_MARGIN = 11;
/** Waves, scallops and teeth come as near as this. */
const INNER_MARGIN = 5;
const CREST_MARGIN = 21;
/** The `outer` points of a boundary of any shape are at most this far from what it surrounds. */
export const MAX_LINE_DISTANCE = INNER_MARGIN + OUTER_MARGIN;
/** A scallop, tooth or wave is at least this long, where its edge has room. */
const PIECE_LENGTH = 40;
/** Most pieces of one edge. A damaged map may have topics of any size, and must not fill the memory. */
const MAX_PIECES = 2000;

const emptyFigure = (): Figure => ({ center: new Point(), polygon: [], path: null });

function average(points: readonly Point[]): Point {
  let [x, y] = [0, 0];
  for (const p of points) {
    x += p.x;
    y += p.y;
  }
  return new Point(x / points.length, y / points.length);
}

/** The point at a fraction of edge i, which ends at the next corner. */
function pointOnEdge(polygon: readonly Point[], i: number, part: number): Point {
  const from = polygon[i] ?? new Point();
  const to = polygon[i + 1] ?? polygon[0] ?? from;
  return new Point(from.x + part * (to.x - from.x), from.y + part * (to.y - from.y));
}

/** Divides each edge of a polygon into pieces of even length, and visits them in order. */
function eachPiece(
  polygon: readonly Point[],
  visit: (edge: number, piece: number, pieces: number) => void,
): void {
  polygon.forEach((start, edge) => {
    const end = polygon[edge + 1] ?? polygon[0] ?? start;
    const pieces = clamp(Math.trunc(start.distanceTo(end) / PIECE_LENGTH), 1, MAX_PIECES);
    for (let piece = 0; piece < pieces; piece++) visit(edge, piece, pieces);
  });
}

type Build = (outer: Point[], inner: Point[]) => Figure;
type Through = (polygon: Point[]) => OutlinePath;

/**
 * Makes a figure with thousands of corners only when it is first needed: hundreds of boundaries may be around each other, and
 * change together, but few are in sight.
 */
function lazyFigure(center: Point, corners: () => Point[], through: Through): Figure {
  let polygon: Point[] | undefined;
  let path: OutlinePath | undefined;
  return {
    center,
    get polygon() {
      polygon ??= corners();
      return polygon;
    },
    get path() {
      path ??= through(this.polygon);
      return path;
    },
  };
}

/** Curves from every second point to the next but one. The points in between are their control points. */
function curvesThrough([start = new Point(), ...others]: readonly Point[]): OutlinePath {
  const path = new OutlinePath().moveTo(start.x, start.y);
  others.forEach((end, i) => {
    const control = others[i - 1];
    if (control && i % 2 === 1) path.quadraticCurveTo(control.x, control.y, end.x, end.y);
  });
  return path.closePath();
}

/** Runs along one polygon, and touches the other in the middle of each piece. */
function zigzagBetween(along: Point[], touched: Point[], inner: Point[], through: Through): Figure {
  const [start] = along;
  if (!start) return emptyFigure();
  const corners = () => {
    const polygon = [start];
    eachPiece(inner, (edge, piece, pieces) => {
      polygon.push(
        pointOnEdge(touched, edge, (piece + 0.5) / pieces),
        pointOnEdge(along, edge, (piece + 1) / pieces),
      );
    });
    return polygon;
  };
  return lazyFigure(average(inner), corners, through);
}

const scallops: Build = (outer, inner) => zigzagBetween(inner, outer, inner, curvesThrough);
const zigZag: Build = (outer, inner) => zigzagBetween(outer, inner, inner, polygonPath);

const waves: Build = (outer, inner) => {
  const [start] = outer;
  if (!start) return emptyFigure();
  const corners = () => {
    const crests = offsetPolygon(inner, CREST_MARGIN);
    const polygon = [start];
    eachPiece(outer, (edge, piece, pieces) => {
      const crest = pointOnEdge(crests, edge, (piece + 0.25) / pieces);
      const middle = pointOnEdge(outer, edge, (piece + 0.5) / pieces);
      const trough = pointOnEdge(inner, edge, (piece + 0.75) / pieces);
      polygon.push(crest, middle, trough, pointOnEdge(outer, edge, (piece + 1) / pieces));
    });
    return polygon;
  };
  return lazyFigure(average(inner), corners, curvesThrough);
};

const straightLines: Build = (outer) =>
  outer.length < 3
    ? emptyFigure()
    : { center: average(outer), polygon: copyPoints(outer), path: polygonPath(outer) };

/** Straight lines with round corners: each begins a tenth of its edge, at most 30, before the corner. */
const curvedLines: Build = (outer) => {
  const cuts = outer.map((corner, i) => {
    const next = outer[i + 1] ?? outer[0] ?? corner;
    const length = corner.distanceTo(next);
    return next.minus(corner).times(length > 0 ? Math.min(0.1, 30 / length) : 0);
  });
  const [first, firstCut] = [outer[0], cuts[0]];
  if (!first || !firstCut) return emptyFigure();

  const start = first.plus(firstCut);
  const polygon = [start];
  const path = new OutlinePath().moveTo(start.x, start.y);
  cuts.forEach((cut, i) => {
    const corner = outer[i + 1] ?? first;
    const before = corner.minus(cut);
    const after = corner.plus(cuts[i + 1] ?? firstCut);
    path.lineTo(before.x, before.y).quadraticCurveTo(corner.x, corner.y, after.x, after.y);
    polygon.push(before, corner, after);
  });
  return { center: average(outer), polygon, path: path.closePath() };
};

/** For shapes that follow the box around the members. */
const boxed =
  (build: (box: Rect) => Figure): Build =>
  ([leftBottom, , rightTop]) =>
    leftBottom && rightTop ? build(Rect.around(leftBottom, rightTop)) : emptyFigure();

const rectangle = boxed((box) => ({
  center: box.getCenter(),
  polygon: box.corners,
  path: rectPath(box),
}));

const roundedRectangle = boxed((box) => ({
  center: box.getCenter(),
  polygon: box.corners,
  path: rectPath(box),
  roundedRect: box,
}));

/**
 * A square bracket at the right side of the box, 4 thick: arms that reach back by `arm` at its top and bottom,
 * and a tip that reaches out by `tip` in the middle.
 */
function bracketPolygon({ right, top, bottom }: Rect, arm: number, tip: number): Point[] {
  const middle = (top + bottom) / 2;
  return [
    new Point(right - arm, top - 2),
    new Point(right + 2, top - 2),
    new Point(right + 2, middle - 2),
    new Point(right + tip, middle - 2),
    new Point(right + tip, middle + 2),
    new Point(right + 2, middle + 2),
    new Point(right + 2, bottom + 2),
    new Point(right - arm, bottom + 2),
    new Point(right - arm, bottom - 2),
    new Point(right - 2, bottom - 2),
    new Point(right - 2, top + 2),
    new Point(right - arm, top + 2),
  ];
}

const bracket = boxed((box) => {
  const polygon = bracketPolygon(box, 10, 10);
  return { center: average(polygon), polygon, path: polygonPath(polygon) };
});

/** A curly brace; lines from elsewhere end where a square bracket of its size would be. */
const arc = boxed((box) => {
  const { right, top, bottom } = box;
  const middle = (top + bottom) / 2;
  const polygon = bracketPolygon(box, 30, 20);
  const path = new OutlinePath()
    .moveTo(right - 30, top - 2)
    .bezierCurveTo(right + 30, top - 2, right - 26, middle - 2, right + 20, middle - 2)
    .lineTo(right + 20, middle + 2)
    .bezierCurveTo(right - 26, middle + 2, right + 30, bottom + 2, right - 30, bottom + 2)
    .lineTo(right - 30, bottom - 2)
    .bezierCurveTo(right + 26, bottom - 2, right - 30, middle, right + 12, middle)
    .bezierCurveTo(right - 30, middle, right + 26, top + 2, right - 30, top + 2)
    .closePath();
  return { center: average(polygon), polygon, path };
});

type Surround = (members: readonly Point[]) => [outer: Point[], inner: Point[]];

const aroundHull: Surround = (members) => {
  const hull = convexHull(members);
  return [offsetPolygon(hull, OUTER_MARGIN), hull];
};

const aroundWiderHull: Surround = (members) => {
  const inner = offsetPolygon(convexHull(members), INNER_MARGIN);
  return [offsetPolygon(inner, OUTER_MARGIN), inner];
};

const aroundBox: Surround = (members) => {
  const box = sortedCorners(members);
  return [rectangleWithOffset(box, OUTER_MARGIN), box];
};

const besideBox: Surround = (members) => [aroundBox(members)[0], []];

const SHAPES: Readonly<Record<number, [Surround, Build]>> = {
  [BoundaryShape.curvedLinesBoundaryShape]: [aroundHull, curvedLines],
  [BoundaryShape.straightLinesBoundaryShape]: [aroundHull, straightLines],
  [BoundaryShape.roundedRectangleBoundaryShape]: [aroundBox, roundedRectangle],
  [BoundaryShape.rectangleBoundaryShape]: [aroundBox, rectangle],
  [BoundaryShape.wavesBoundaryShape]: [aroundWiderHull, waves],
  [BoundaryShape.scallopsBoundaryShape]: [aroundWiderHull, scallops],
  [BoundaryShape.zigZagBoundaryShape]: [aroundWiderHull, zigZag],
  [BoundaryShape.bracketBoundaryShape]: [besideBox, bracket],
  [BoundaryShape.arcBoundaryShape]: [besideBox, arc],
  [BoundaryShape.shearedArcBoundaryShape]: [besideBox, arc],
  [BoundaryShape.curveBoundaryShape]: [aroundHull, curvedLines],
} satisfies Record<BoundaryShape, [Surround, Build]>;

/**
 * `members` are the corners of the topics, and the outer points of the boundaries, that lie inside. A shape of an unknown number
 * has curved lines.
 */
export function boundaryOutline(shape: number, members: readonly Point[]): BoundaryOutline {
  const [surround, build] = SHAPES[shape] ?? [aroundHull, curvedLines];
  const [outer, inner] = surround(members);
  return Object.assign(build(outer, inner), { outer, inner });
}

/** The path to draw, with corners of that radius where the shape has round ones. */
export function boundaryPath(
  { path, roundedRect }: BoundaryOutline,
  cornerRadius: number,
): OutlinePath | null {
  return roundedRect ? roundedRectPath(roundedRect, cornerRadius) : path;
}
