/**
 * The line between a topic and its parent, in every shape. A tie wider than 1 is a band, a little wider at the parent than at the
 * topic.
 */

import { hitCurve } from '../foundation/geometry/bezier.ts';
import { Point } from '../foundation/geometry/point.ts';
import { closestPoint } from '../foundation/geometry/polyline.ts';
import { areClose } from './connector.ts';
import { OutlinePath, polygonPath, polylinePath } from './outlinePath.ts';
import { TieShape } from './shapeNumbers.ts';

export interface Tie {
  /** Where it leaves the parent. */
  from: Point;
  /** Where it reaches the topic. */
  to: Point;
  /** Direction from the parent's centre to the topic's, in radians. */
  angle: number;
  /** It leaves the parent's top or bottom: an elbow first runs up or down. */
  vertical: boolean;
}

interface TieGeometry {
  /** Stroked. */
  thin(tie: Tie): OutlinePath;
  /** Filled when closed, else stroked at its width. */
  wide(tie: Tie, width: number): OutlinePath;
  hit(tie: Tie, point: Point, minDist: number): Point | null;
}

/** An elbow runs level into the topic for this long. */
export const ELBOW_END = 10;
/** A bend of a rounded elbow begins and ends this far from its corner. */
const ROUNDING = 3;

/** Moves a point along and across a direction, given as a vector of length 1. */
function offset({ x, y }: Point, direction: Point, along: number, across: number): Point {
  return new Point(
    x + along * direction.x - across * direction.y,
    y + along * direction.y + across * direction.x,
  );
}

/** The corners of a band at its ends: on its clockwise side, at the tip beyond the end, on the other side. */
interface BandEnds {
  direction: Point;
  parent: [Point, Point, Point];
  topic: [Point, Point, Point];
}

function bandEnds({ from, to, angle }: Tie, width: number): BandEnds {
  const direction = new Point(Math.cos(angle), Math.sin(angle));
  const half = width / 2;
  return {
    direction,
    parent: [
      offset(from, direction, 0, half + 0.5),
      offset(from, direction, -half, 0),
      offset(from, direction, 0, -half - 0.5),
    ],
    topic: [offset(to, direction, 0, half), offset(to, direction, half, 0), offset(to, direction, 0, -half)],
  };
}

function straightBand(tie: Tie, width: number): OutlinePath {
  const { parent, topic } = bandEnds(tie, width);
  const [fromSide, fromTip, fromOther] = parent;
  const [toSide, toTip, toOther] = topic;
  return polygonPath([fromOther, toOther, toTip, toSide, fromSide, fromTip]);
}

/** The control points of a tie that starts towards the topic, and arrives there level. */
function curveControls({ from, to }: Tie): [Point, Point] {
  return [
    new Point(from.x + 0.25 * (to.x - from.x), from.y + 0.25 * (to.y - from.y)),
    new Point(from.x + 0.75 * (to.x - from.x), to.y),
  ];
}

function thinCurve(tie: Tie): OutlinePath {
  const [cp1, cp2] = curveControls(tie);
  return new OutlinePath()
    .moveTo(tie.from.x, tie.from.y)
    .bezierCurveTo(cp1.x, cp1.y, cp2.x, cp2.y, tie.to.x, tie.to.y);
}

function curvedBand(tie: Tie, width: number): OutlinePath {
  const { direction, parent, topic } = bandEnds(tie, width);
  const [fromSide, fromTip, fromOther] = parent;
  const [toSide, toTip, toOther] = topic;
  const [cp1, cp2] = curveControls(tie);
  const [half1, half2] = [width / 2 + 0.375, width / 2 + 0.125];
  const [side1, side2] = [offset(cp1, direction, 0, half1), offset(cp2, direction, 0, half2)];
  const [other1, other2] = [offset(cp1, direction, 0, -half1), offset(cp2, direction, 0, -half2)];
  return new OutlinePath()
    .moveTo(fromOther.x, fromOther.y)
    .bezierCurveTo(other1.x, other1.y, other2.x, other2.y, toOther.x, toOther.y)
    .lineTo(toTip.x, toTip.y)
    .lineTo(toSide.x, toSide.y)
    .bezierCurveTo(side2.x, side2.y, side1.x, side1.y, fromSide.x, fromSide.y)
    .lineTo(fromTip.x, fromTip.y)
    .closePath();
}

/** Where a slanted tie turns level. */
const angleBend = ({ from, to }: Tie) => new Point(from.x + 0.75 * (to.x - from.x), to.y);

const angleLine = (tie: Tie) => [tie.from, angleBend(tie), tie.to];

function angleBand(tie: Tie, width: number): OutlinePath {
  const { from, to } = tie;
  const end = bandEnds(tie, width).parent;
  const down = to.y >= from.y;
  const sameSigns = to.x >= from.x === down;
  if (sameSigns) end.reverse();
  const bend = angleBend(tie);
  const ds = down ? width / 2 : -width / 2;
  // Shifts the bend's corners sideways, so that the slanted leg keeps about the same width.
  const mitre = (width / Math.PI) * Math.sin(bend.angle(from)) * (sameSigns ? 1 : -1);
  return polygonPath([
    ...end,
    new Point(bend.x + mitre, bend.y + ds),
    new Point(to.x, to.y + ds),
    new Point(to.x, to.y - ds),
    new Point(bend.x - mitre, bend.y - ds),
  ]);
}

function elbowLine({ from, to, vertical }: Tie): Point[] {
  if (vertical) return [from, new Point(from.x, to.y), to];
  const x = to.x - ELBOW_END * Math.sign(to.x - from.x);
  return [from, new Point(x, from.y), new Point(x, to.y), to];
}

/** `fromHalf` is half the width at the parent, `half` from the first bend on. */
function elbowBand(tie: Tie, half: number, fromHalf: number): OutlinePath {
  const { from, to, vertical } = tie;
  const [sx, sy] = [Math.sign(to.x - from.x), Math.sign(to.y - from.y)];
  const bends = elbowLine(tie).slice(1, -1);
  // One side of the band runs through the right corners of the bends, the other through the left ones.
  const dy = to.x > from.x === to.y > from.y ? -half : half;
  // A level tie to the left must start on the side on which it goes on, or the band pinches to nothing.
  const start = sx === sy || (sx < 0 && sy === 0) ? -fromHalf : fromHalf;
  const [startX, startY] = vertical ? [fromHalf, 0] : [0, start];
  return polygonPath([
    new Point(from.x + startX, from.y + startY),
    ...bends.map((bend) => new Point(bend.x + half, bend.y + dy)),
    new Point(to.x, to.y + dy),
    new Point(to.x, to.y - dy),
    ...[...bends].reverse().map((bend) => new Point(bend.x - half, bend.y - dy)),
    new Point(from.x - startX, from.y - startY),
  ]);
}

/** A point that far from `at` in the direction from one point to another; to the right when they are one. */
function beside(at: Point, from: Point, to: Point, distance: number): Point {
  const length = from.distanceTo(to);
  if (length === 0) return new Point(at.x + distance, at.y);
  const factor = distance / length;
  return new Point(at.x + factor * (to.x - from.x), at.y + factor * (to.y - from.y));
}

function roundedElbow(tie: Tie): OutlinePath {
  const path = new OutlinePath().moveTo(tie.from.x, tie.from.y);
  const line = elbowLine(tie);
  line.forEach((corner, i) => {
    const [before, after] = [line[i - 1], line[i + 1]];
    if (!before || !after) return;
    const start = beside(corner, before, corner, -ROUNDING);
    const end = beside(corner, corner, after, ROUNDING);
    path.lineTo(start.x, start.y).quadraticCurveTo(corner.x, corner.y, end.x, end.y);
  });
  return path.lineTo(tie.to.x, tie.to.y);
}

/**
 * The wide form of a rounded elbow. It is stroked at the width of the tie, so neither half that width nor the corners at its start
 * matter.
 */
export const wideRoundedElbow = (
  from: Point,
  to: Point,
  _half: number,
  vertical: boolean,
  _corners: Point[],
): OutlinePath => roundedElbow({ from, to, angle: from.angle(to), vertical });

/** Too level for round corners. */
const isNearlyHorizontal = ({ from, to, vertical }: Tie) => !vertical && areClose(from.y, to.y);

const hitElbow: TieGeometry['hit'] = (tie, point, minDist) => closestPoint(elbowLine(tie), point, minDist);

/** No tie, and any number that is not here, draws nothing. */
const SHAPES: Readonly<Record<number, TieGeometry | null>> = {
  [TieShape.curveTieShape]: {
    thin: thinCurve,
    wide: curvedBand,
    hit: (tie, point, minDist) => hitCurve(tie.from, ...curveControls(tie), tie.to, point, minDist),
  },
  [TieShape.elbowTieShape]: {
    thin: (tie) => polylinePath(elbowLine(tie)),
    wide: (tie, width) => elbowBand(tie, width / 2, width / 2 + 0.5),
    hit: hitElbow,
  },
  [TieShape.roundedElbowTieShape]: {
    thin: (tie) => (isNearlyHorizontal(tie) ? polylinePath(elbowLine(tie)) : roundedElbow(tie)),
    wide: (tie, width) =>
      isNearlyHorizontal(tie) ? elbowBand(tie, width / 2, width / 2) : roundedElbow(tie),
    hit: hitElbow,
  },
  [TieShape.angleTieShape]: {
    thin: (tie) => polylinePath(angleLine(tie)),
    wide: angleBand,
    hit: (tie, point, minDist) => closestPoint(angleLine(tie), point, minDist),
  },
  [TieShape.straightTieShape]: {
    thin: (tie) => polylinePath([tie.from, tie.to]),
    wide: straightBand,
    hit: (tie, point, minDist) => closestPoint([tie.from, tie.to], point, minDist),
  },
  [TieShape.noTieShape]: null,
} satisfies Record<TieShape, TieGeometry | null>;

/** What to draw for a tie: fill a closed path, stroke an open one at the tie's width. Null draws nothing. */
export function tiePath(shape: number, tie: Tie, width: number): OutlinePath | null {
  return width > 1 ? tieBand(shape, tie, width) : (SHAPES[shape]?.thin(tie) ?? null);
}

/** The band, whatever the width. */
export function tieBand(shape: number, tie: Tie, width: number): OutlinePath | null {
  return SHAPES[shape]?.wide(tie, width) ?? null;
}

/** The middle of the piece of the tie that passes nearer to the point than `minDist`. */
export function hitTie(shape: number, tie: Tie, point: Point, minDist: number): Point | null {
  return SHAPES[shape]?.hit(tie, point, minDist) ?? null;
}
