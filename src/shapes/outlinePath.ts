import { pointOnCurve } from '../foundation/geometry/bezier.ts';
import { Point } from '../foundation/geometry/point.ts';
import { boundsOf } from '../foundation/geometry/polyline.ts';
import type { Rect } from '../foundation/geometry/rect.ts';

/** Takes a path step by step: a canvas context, a `Path2D`, or a recorder of the 3D scene. */
export interface PathTarget {
  moveTo(x: number, y: number): void;
  lineTo(x: number, y: number): void;
  quadraticCurveTo(cx: number, cy: number, x: number, y: number): void;
  bezierCurveTo(c1x: number, c1y: number, c2x: number, c2y: number, x: number, y: number): void;
  arc(x: number, y: number, radius: number, startAngle: number, endAngle: number): void;
  closePath(): void;
}

const MOVE = 0;
const LINE = 1;
const QUADRATIC = 2;
const CUBIC = 3;
const CIRCLE = 4;

/** Leads to (x, y), by up to two control points. A circle stands around (x, y), and `x1` is its radius. */
interface Step {
  readonly kind: number;
  readonly x: number;
  readonly y: number;
  readonly x1: number;
  readonly y1: number;
  readonly x2: number;
  readonly y2: number;
}

/** Curves that are shorter than this, in pixels, are not divided. */
const MIN_LENGTH = 4;
/** Pixels per unit for `drawInPieces`, if only the course of a path matters: it then has few corners. */
const ROUGHNESS = 0.2;
/** How long the pieces of a slanted line are at most, in pixels. */
const PIECE_LENGTH = 12;
/** Most pieces of one path. Files and other users may send lines of any length, but those that fit a screen need far fewer. */
const MAX_PIECES = 100_000;

/**
 * The outline of a figure as data: one that closes is filled (and stroked), an open one only stroked.
 * It is built with the methods of a canvas path, and can then be drawn at any place, as often as needed.
 */
export class OutlinePath implements PathTarget {
  isClosed = false;
  readonly #steps: Step[] = [];

  /** All steps have the same members in the same order, so that engines replay thousands of them in a frame fast enough. */
  #add(kind: number, x: number, y: number, x1 = 0, y1 = 0, x2 = 0, y2 = 0): this {
    this.#steps.push({ kind, x, y, x1, y1, x2, y2 });
    return this;
  }

  moveTo(x: number, y: number): this {
    return this.#add(MOVE, x, y);
  }

  lineTo(x: number, y: number): this {
    return this.#add(LINE, x, y);
  }

  quadraticCurveTo(cx: number, cy: number, x: number, y: number): this {
    return this.#add(QUADRATIC, x, y, cx, cy);
  }

  bezierCurveTo(c1x: number, c1y: number, c2x: number, c2y: number, x: number, y: number): this {
    return this.#add(CUBIC, x, y, c1x, c1y, c2x, c2y);
  }

  /** A whole circle; no figure has a part of one. */
  arc(x: number, y: number, radius: number): this {
    return this.#add(CIRCLE, x, y, radius);
  }

  closePath(): this {
    this.isClosed = true;
    return this;
  }

  /** Whether the other path has the same steps, and none of their points is further away than `distance`. */
  isWithin(distance: number, other: OutlinePath): boolean {
    const isNear = (a: Step, b: Step | undefined) =>
      b?.kind === a.kind &&
      Math.hypot(a.x - b.x, a.y - b.y) <= distance &&
      Math.hypot(a.x1 - b.x1, a.y1 - b.y1) <= distance &&
      Math.hypot(a.x2 - b.x2, a.y2 - b.y2) <= distance;
    return (
      other.isClosed === this.isClosed &&
      other.#steps.length === this.#steps.length &&
      other.#steps.every((step, i) => isNear(step, this.#steps[i]))
    );
  }

  /** Divides the path into so many parts, and returns the box around each. */
  boxesAlong(count: number): Rect[] {
    const points: Point[] = [];
    const add = (x: number, y: number) => void points.push(new Point(x, y));
    this.drawInPieces(ROUGHNESS, {
      moveTo: add,
      lineTo: add,
      quadraticCurveTo: (_cx, _cy, x, y) => add(x, y),
      bezierCurveTo: (_c1x, _c1y, _c2x, _c2y, x, y) => add(x, y),
      arc: add,
      closePath: () => {},
    });
    const length = Math.ceil(points.length / count);
    // Each begins where the one before it ends.
    const stretches = Array.from({ length: count }, (_, i) => points.slice(i * length, (i + 1) * length + 1));
    return stretches.map(boundsOf).filter((box) => box !== null);
  }

  /** Replays the path, shifted by an offset. The caller begins a new path before, and fills or strokes it after. */
  draw(target: PathTarget, dx = 0, dy = 0): void {
    for (const step of this.#steps) drawStep(target, step, dx, dy);
    if (this.isClosed) target.closePath();
  }

  /**
   * Draws the path in straight pieces, too short to be noticed at `scale` pixels per unit. Browsers draw a long line a little
   * differently depending on where an edge cuts it off, and then parts of a picture would not fit together.
   */
  drawInPieces(scale: number, target: PathTarget, dx = 0, dy = 0): void {
    const cutting = { scale, max: Math.ceil(MAX_PIECES / this.#steps.length), target, dx, dy };
    let from: Step | undefined;
    let start: Step | undefined;
    for (const step of this.#steps) {
      const isCut = from !== undefined && drawPieces(cutting, from, step);
      if (!isCut) drawStep(target, step, dx, dy);
      if (step.kind === MOVE) start = step;
      from = step;
    }
    if (!this.isClosed) return;
    if (from && start) drawPieces(cutting, from, { ...start, kind: LINE });
    target.closePath();
  }
}

function drawStep(target: PathTarget, { kind, x, y, x1, y1, x2, y2 }: Step, dx: number, dy: number): void {
  switch (kind) {
    case MOVE:
      target.moveTo(x + dx, y + dy);
      break;
    case LINE:
      target.lineTo(x + dx, y + dy);
      break;
    case QUADRATIC:
      target.quadraticCurveTo(x1 + dx, y1 + dy, x + dx, y + dy);
      break;
    case CUBIC:
      target.bezierCurveTo(x1 + dx, y1 + dy, x2 + dx, y2 + dy, x + dx, y + dy);
      break;
    case CIRCLE:
      target.arc(x + dx, y + dy, x1, 0, 2 * Math.PI);
  }
}

interface Cutting {
  readonly scale: number;
  /** Most pieces for each step. */
  readonly max: number;
  readonly target: PathTarget;
  readonly dx: number;
  readonly dy: number;
}

/** Draws a step in pieces; false if it is to be drawn whole. Creates no lists, since a redraw may divide thousands of paths. */
function drawPieces(cutting: Cutting, from: Step, step: Step): boolean {
  if (step.kind === CIRCLE) return drawCircle(cutting, step);
  if (step.kind === LINE) return drawLine(cutting, from, step);
  return step.kind !== MOVE && drawCurve(cutting, from, step);
}

function drawCurve({ scale, max, target, dx, dy }: Cutting, from: Step, to: Step): boolean {
  const [start, end, handle] = [new Point(from.x, from.y), new Point(to.x, to.y), new Point(to.x1, to.y1)];
  const towards = (point: Point) => point.plus(handle.minus(point).times(2 / 3));
  const cp1 = to.kind === CUBIC ? handle : towards(start);
  const cp2 = to.kind === CUBIC ? new Point(to.x2, to.y2) : towards(end);
  const length = scale * (start.distanceTo(cp1) + cp1.distanceTo(cp2) + cp2.distanceTo(end));
  if (length < MIN_LENGTH) return false;
  const count = Math.min(max, Math.ceil(2 * Math.sqrt(length)));
  for (let i = 1; i <= count; i++) {
    const { x, y } = pointOnCurve(start, cp1, cp2, end, i / count);
    target.lineTo(x + dx, y + dy);
  }
  return true;
}

/** Level and upright lines are not divided: they look the same wherever an edge cuts them off. */
function drawLine({ scale, max, target, dx, dy }: Cutting, { x, y }: Step, to: Step): boolean {
  const [width, height] = [to.x - x, to.y - y];
  if (width === 0 || height === 0) return false;
  const count = Math.min(max, Math.ceil((scale * Math.hypot(width, height)) / PIECE_LENGTH));
  for (let i = 1; i <= count; i++) target.lineTo(x + (i / count) * width + dx, y + (i / count) * height + dy);
  return true;
}

function drawCircle({ scale, max, target, dx, dy }: Cutting, { x, y, x1: radius }: Step): boolean {
  const length = scale * 2 * Math.PI * radius;
  if (length < MIN_LENGTH) return false;
  const count = Math.min(max, 4 * Math.ceil(Math.sqrt(length)));
  for (let i = 0; i <= count; i++) {
    const angle = (2 * Math.PI * i) / count;
    target.lineTo(x + radius * Math.cos(angle) + dx, y + radius * Math.sin(angle) + dy);
  }
  return true;
}

/** An open path through the points. */
export function polylinePath(points: readonly Point[]): OutlinePath {
  const path = new OutlinePath();
  let started = false;
  for (const { x, y } of points) {
    if (started) path.lineTo(x, y);
    else path.moveTo(x, y);
    started = true;
  }
  return path;
}

export function polygonPath(points: readonly Point[]): OutlinePath {
  return polylinePath(points).closePath();
}

export function rectPath({ left, top, right, bottom }: Rect): OutlinePath {
  return new OutlinePath()
    .moveTo(left, top)
    .lineTo(right, top)
    .lineTo(right, bottom)
    .lineTo(left, bottom)
    .closePath();
}

/** The corners are quadratic curves around the rectangle's own; a radius over half a side makes them overlap. */
export function roundedRectPath({ left, top, right, bottom }: Rect, radius: number): OutlinePath {
  return new OutlinePath()
    .moveTo(left + radius, top)
    .lineTo(right - radius, top)
    .quadraticCurveTo(right, top, right, top + radius)
    .lineTo(right, bottom - radius)
    .quadraticCurveTo(right, bottom, right - radius, bottom)
    .lineTo(left + radius, bottom)
    .quadraticCurveTo(left, bottom, left, bottom - radius)
    .lineTo(left, top + radius)
    .quadraticCurveTo(left, top, left + radius, top)
    .closePath();
}

export function circlePath(x: number, y: number, radius: number): OutlinePath {
  return new OutlinePath()
    .moveTo(x + radius, y)
    .arc(x, y, radius)
    .closePath();
}

export function ellipsePath(x: number, y: number, r1: number, r2: number): OutlinePath {
  const path = new OutlinePath().moveTo(x - r1, y);
  return arcTo(path, { x, y, r1, r2 }, 'left', 'top', 'right', 'bottom', 'left').closePath();
}

/** An ellipse along the axes: its centre, and its radii across and down. */
export interface Ellipse {
  x: number;
  y: number;
  r1: number;
  r2: number;
}

const SIDES = { top: [0, -1], right: [1, 0], bottom: [0, 1], left: [-1, 0] } as const;
export type Side = keyof typeof SIDES;

/** How long the handles of a cubic quarter circle are, in radii. */
const HANDLE = 0.5522848;

/** Adds quarter arcs from side to neighbouring side of an ellipse; the path stands at the first of them. */
export function arcTo<P extends Pick<PathTarget, 'bezierCurveTo'>>(
  path: P,
  { x, y, r1, r2 }: Ellipse,
  from: Side,
  ...sides: Side[]
): P {
  let [ux, uy] = SIDES[from];
  for (const side of sides) {
    const [vx, vy] = SIDES[side];
    path.bezierCurveTo(
      x + r1 * (ux + HANDLE * vx),
      y + r2 * (uy + HANDLE * vy),
      x + r1 * (vx + HANDLE * ux),
      y + r2 * (vy + HANDLE * uy),
      x + r1 * vx,
      y + r2 * vy,
    );
    [ux, uy] = [vx, vy];
  }
  return path;
}
