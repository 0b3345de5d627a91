/**
 * The route of a relationship drawn in level and upright runs. The control points that the user drags decide on which side the
 * line leaves each item and how far it runs before it turns.
 */

import type { Bezier } from '../foundation/geometry/bezier.ts';
import { Point } from '../foundation/geometry/point.ts';

/** Which way a line leaves an item, as seen on the screen. */
export enum ExitDirection {
  right = 1,
  down = 2,
  left = 3,
  up = 4,
}

const { right, down, left, up } = ExitDirection;

/** Where the first run from an end stops, and which way it goes. */
export interface Exit {
  point: Point;
  direction: ExitDirection;
}

/** Parallel runs this close merge into one. */
const MERGE_DISTANCE = 5;

export function areClose(d1: number, d2: number): boolean {
  return Math.abs(d1 - d2) <= MERGE_DISTANCE;
}

/**
 * `heightRatio` is the height of the item's box divided by its width. Steeper lines leave at the top or bottom, others at a side.
 */
function exitOf(root: Point, control: Point, heightRatio: number): Exit {
  const dx = control.x - root.x;
  const dy = control.y - root.y;
  if (Math.abs(dy) / Math.abs(dx) < heightRatio) {
    return { point: new Point(control.x, root.y), direction: dx > 0 ? right : left };
  }
  return { point: new Point(root.x, control.y), direction: dy > 0 ? down : up };
}

const isHorizontal = ({ direction }: Exit) => direction === left || direction === right;

/** If the last run is parallel to the first one and close to it, moves it onto the same line: changes `exit` and `end`. */
export function mergeCloseRuns(start: Exit, exit: Exit, end: Point): void {
  if (isHorizontal(start) !== isHorizontal(exit)) return;
  const axis = isHorizontal(start) ? 'y' : 'x';
  const line = start.point[axis];
  if (!areClose(line, exit.point[axis])) return;
  exit.point[axis] = line - 0.01;
  end[axis] = line + 0.01;
}

const exitAtStart = (bezier: Bezier, heightRatio: number) =>
  exitOf(bezier.startPoint, bezier.controlPoint1, heightRatio);
const exitAtEnd = (bezier: Bezier, heightRatio: number) =>
  exitOf(bezier.endPoint, bezier.controlPoint2, heightRatio);

/** The end of the first run from end 1 or 2, before close runs merge. */
export function firstRunEnd(bezier: Bezier, cp: number, heightRatio: number): Point | null {
  if (cp === 1) return exitAtStart(bezier, heightRatio).point;
  return cp === 2 ? exitAtEnd(bezier, heightRatio).point : null;
}

/** The end of the first run from end 1 or 2 as the line is drawn, with one aspect for both ends. */
export function drawnRunEnd(bezier: Bezier, cp: number, heightRatio: number): Point | null {
  if (cp !== 2) return firstRunEnd(bezier, cp, heightRatio);
  const exit = exitAtEnd(bezier, heightRatio);
  mergeCloseRuns(exitAtStart(bezier, heightRatio), exit, new Point());
  return exit.point;
}

/**
 * How the ends of the two runs are joined: level first and then upright, upright first, or across the middle
 * between them, if two runs that face each other have passed each other.
 */
type Turn = 'level' | 'upright' | 'acrossLevel' | 'acrossUpright';

const TURNS: Record<ExitDirection, Record<ExitDirection, (a: Point, b: Point) => Turn>> = {
  [right]: {
    [right]: (a, b) => (a.x > b.x ? 'upright' : 'level'),
    [left]: (a, b) => (a.x > b.x ? 'acrossLevel' : 'level'),
    [up]: (a, b) => (a.x > b.x || (a.x < b.x && a.y > b.y) ? 'upright' : 'level'),
    [down]: (a, b) => (a.x > b.x || (a.x < b.x && a.y < b.y) ? 'upright' : 'level'),
  },
  [left]: {
    [right]: (a, b) => (a.x > b.x ? 'level' : 'acrossLevel'),
    [left]: (a, b) => (a.x > b.x ? 'level' : 'upright'),
    [up]: (a, b) => (a.x > b.x && a.y <= b.y ? 'level' : 'upright'),
    [down]: (a, b) => (a.x > b.x && a.y >= b.y ? 'level' : 'upright'),
  },
  [up]: {
    [right]: (a, b) => (a.x > b.x && a.y >= b.y ? 'upright' : 'level'),
    [left]: (a, b) => (a.x > b.x || (a.x < b.x && a.y < b.y) ? 'level' : 'upright'),
    [up]: (a, b) => (a.y > b.y ? 'upright' : 'level'),
    [down]: (a, b) => (a.y > b.y ? 'upright' : 'acrossUpright'),
  },
  [down]: {
    [right]: (a, b) => (a.x > b.x && a.y <= b.y ? 'upright' : 'level'),
    [left]: (a, b) => (a.x > b.x || (a.x < b.x && a.y > b.y) ? 'level' : 'upright'),
    [up]: (a, b) => (a.y > b.y ? 'acrossUpright' : 'upright'),
    [down]: (a, b) => (a.y > b.y ? 'level' : 'upright'),
  },
};

const CORNERS: Record<Turn, (a: Point, b: Point) => Point[]> = {
  level: (a, b) => [new Point(b.x, a.y)],
  upright: (a, b) => [new Point(a.x, b.y)],
  acrossLevel: (a, b) => [new Point(a.x, (a.y + b.y) / 2), new Point(b.x, (a.y + b.y) / 2)],
  acrossUpright: (a, b) => [new Point((a.x + b.x) / 2, a.y), new Point((a.x + b.x) / 2, b.y)],
};

/** Start, end of the first run, one or two corners, end of the last run, end. */
export function orthogonalLine(bezier: Bezier, heightRatio1: number, heightRatio2: number): Point[] {
  const first = exitAtStart(bezier, heightRatio1);
  const last = exitAtEnd(bezier, heightRatio2);
  const end = bezier.endPoint.getCopy();
  mergeCloseRuns(first, last, end);
  const [a, b] = [first.point, last.point];
  const turn = TURNS[first.direction][last.direction](a, b);
  return [bezier.startPoint.getCopy(), a, ...CORNERS[turn](a, b), b, end];
}

/** The one corner of such a route, or the middle between its two. */
export function orthogonalMiddle(polyLine: readonly Point[]): Point | null {
  const [, , third, fourth] = polyLine;
  if (polyLine.length === 6 && third && fourth) return third.plus(fourth).dividedBy(2);
  return (third ?? polyLine.at(-1))?.getCopy() ?? null;
}
