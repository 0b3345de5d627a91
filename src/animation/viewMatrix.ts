/** What a view matrix is made of, and the matrices that turn, scale and move a view. All angles are radians. */
import { quadEaseInOut } from '../foundation/easing.ts';
import { Matrix } from '../foundation/geometry/matrix.ts';
import { type MapPoint, type PagePoint, Point } from '../foundation/geometry/point.ts';
import type { FrameLoop } from './frameLoop.ts';
import { animate, CHANGE_MS, type Interpolation } from './tweens.ts';

/** A view matrix without its skew. */
export interface MatrixValues {
  translation: Point;
  scaleX: number;
  scaleY: number;
  rotation: number;
}

export function valuesOf({ m11, m12, m21, m22, offsetX, offsetY }: Matrix): MatrixValues {
  return {
    translation: new Point(offsetX, offsetY),
    scaleX: Math.hypot(m11, m12),
    scaleY: Math.hypot(m21, m22),
    rotation: Math.atan2(m12, m11),
  };
}

/** A matrix with the place and the horizontal scale of these values, which does not turn the map. */
export function scaledAndMoved({ translation, scaleX }: MatrixValues): Matrix {
  return new Matrix(scaleX, 0, 0, scaleX, translation.x, translation.y);
}

export function interpolated(from: Matrix, to: Matrix, part: number): Matrix {
  const between = (a: number, b: number) => a + (b - a) * part;
  return new Matrix(
    between(from.m11, to.m11),
    between(from.m12, to.m12),
    between(from.m21, to.m21),
    between(from.m22, to.m22),
    between(from.offsetX, to.offsetX),
    between(from.offsetY, to.offsetY),
  );
}

/** Turns the map by minus the angle about one of its points. */
export function rotatedAt(matrix: Matrix, center: MapPoint, angle: number): Matrix {
  return matrix.getCopy().rotateAtPrepend(-angle, center.x, center.y);
}

export function scaledAt(matrix: Matrix, center: MapPoint, scale: number): Matrix {
  return matrix.getCopy().scaleAtPrepend(scale, scale, center.x, center.y);
}

export function skewed(matrix: Matrix, skewX: number, skewY: number): Matrix {
  return matrix.getCopy().skewPrepend(skewX, skewY);
}

/** Shows a point of the map at a place of the page (usually the middle of the window), upright and at this scale. */
export function resetAt(place: PagePoint, center: MapPoint, scale = 1): Matrix {
  return new Matrix(scale, 0, 0, scale, place.x - scale * center.x, place.y - scale * center.y);
}

/** How much slower than the map a parallax background moves. */
const PARALLAX = 0.25;

/**
 * The middle of a parallax background, in map units. `values` are from the matrix that it is drawn with, and `rest` is the place
 * of the map's origin on the page as long as the view hasn't been moved.
 */
export function parallaxByFactor(values: MatrixValues, rest: PagePoint): Point {
  const { translation, scaleX, scaleY, rotation } = values;
  const x = (-PARALLAX * (translation.x - rest.x)) / scaleX;
  const y = (-PARALLAX * (translation.y - rest.y)) / scaleY;
  const [cos, sin] = [Math.cos(-rotation), Math.sin(-rotation)];
  return new Point(x * cos - y * sin, y * cos + x * sin);
}

const gliding: Interpolation<Matrix> = (from, to, t, d) => interpolated(from, to, quadEaseInOut(t, 0, 1, d));

/** Glides from one view to another; `show` sets the view's matrix. */
export function animateMatrix(
  loop: FrameLoop,
  from: Matrix,
  to: Matrix,
  show: (matrix: Matrix) => void,
  onEnd?: () => void,
  duration = CHANGE_MS,
  waits = () => false,
): void {
  animate(loop.animation, gliding, from, to, show, { duration, onEnd, movesView: true, waits });
}
