import { Point } from './point.ts';

/**
 * A 2D affine transform: (x, y) maps to (x·m11 + y·m21 + offsetX, x·m12 + y·m22 + offsetY). The six numbers
 * are, in this order, the a, b, c, d, e, f of a canvas or CSS transform.
 *
 * The plain operations come after the present transform, those named ...Prepend before it. They change the
 * matrix in place and give it back, so that calls chain. Angles are radians.
 */
export class Matrix {
  constructor(
    public m11: number,
    public m12: number,
    public m21: number,
    public m22: number,
    public offsetX: number,
    public offsetY: number,
  ) {}

  static get identity(): Matrix {
    return new Matrix(1, 0, 0, 1, 0, 0);
  }

  #set(m11: number, m12: number, m21: number, m22: number, offsetX: number, offsetY: number): this {
    this.m11 = m11;
    this.m12 = m12;
    this.m21 = m21;
    this.m22 = m22;
    this.offsetX = offsetX;
    this.offsetY = offsetY;
    return this;
  }

  setIdentity(): this {
    return this.#set(1, 0, 0, 1, 0, 0);
  }

  getCopy(): Matrix {
    return new Matrix(this.m11, this.m12, this.m21, this.m22, this.offsetX, this.offsetY);
  }

  get determinant(): number {
    return this.m11 * this.m22 - this.m12 * this.m21;
  }

  get hasInverse(): boolean {
    return this.determinant !== 0;
  }

  get isIdentity(): boolean {
    return (
      this.m11 === 1 &&
      this.m12 === 0 &&
      this.m21 === 0 &&
      this.m22 === 1 &&
      this.offsetX === 0 &&
      this.offsetY === 0
    );
  }

  append(m: Matrix): this {
    return this.#become(this, m);
  }

  prepend(m: Matrix): this {
    return this.#become(m, this);
  }

  /** Becomes the transform that applies `first`, then `second`. This matrix may be one of the two. */
  #become(first: Matrix, second: Matrix): this {
    const { m11, m12, m21, m22, offsetX, offsetY } = first;
    return this.#set(
      m11 * second.m11 + m12 * second.m21,
      m11 * second.m12 + m12 * second.m22,
      m21 * second.m11 + m22 * second.m21,
      m21 * second.m12 + m22 * second.m22,
      offsetX * second.m11 + offsetY * second.m21 + second.offsetX,
      offsetX * second.m12 + offsetY * second.m22 + second.offsetY,
    );
  }

  translate(dx: number, dy: number): this {
    this.offsetX += dx;
    this.offsetY += dy;
    return this;
  }

  rotate(angle: number): this {
    const cos = Math.cos(angle);
    const sin = Math.sin(angle);
    return this.append(new Matrix(cos, sin, -sin, cos, 0, 0));
  }

  scale(sx: number, sy: number): this {
    return this.append(new Matrix(sx, 0, 0, sy, 0, 0));
  }

  skew(skewX: number, skewY: number): this {
    return this.append(new Matrix(1, Math.tan(skewY), Math.tan(skewX), 1, 0, 0));
  }

  /** Turns about (cx, cy). */
  rotateAt(angle: number, cx: number, cy: number): this {
    return this.translate(-cx, -cy).rotate(angle).translate(cx, cy);
  }

  /** Scales away from (cx, cy), which stays in place. */
  scaleAt(sx: number, sy: number, cx: number, cy: number): this {
    return this.translate(-cx, -cy).scale(sx, sy).translate(cx, cy);
  }

  translatePrepend(dx: number, dy: number): this {
    return this.prepend(Matrix.identity.translate(dx, dy));
  }

  rotatePrepend(angle: number): this {
    return this.prepend(Matrix.identity.rotate(angle));
  }

  scalePrepend(sx: number, sy: number): this {
    return this.prepend(Matrix.identity.scale(sx, sy));
  }

  skewPrepend(skewX: number, skewY: number): this {
    return this.prepend(Matrix.identity.skew(skewX, skewY));
  }

  rotateAtPrepend(angle: number, cx: number, cy: number): this {
    return this.prepend(Matrix.identity.rotateAt(angle, cx, cy));
  }

  scaleAtPrepend(sx: number, sy: number, cx: number, cy: number): this {
    return this.prepend(Matrix.identity.scaleAt(sx, sy, cx, cy));
  }

  /** Throws when there is no inverse (see `hasInverse`), and then leaves the matrix as it was. */
  invert(): this {
    const { m11, m12, m21, m22, offsetX, offsetY, determinant: d } = this;
    if (d === 0) throw new Error('Transform is not invertible.');
    return this.#set(
      m22 / d,
      -m12 / d,
      -m21 / d,
      m11 / d,
      (m21 * offsetY - m22 * offsetX) / d,
      (m12 * offsetX - m11 * offsetY) / d,
    );
  }

  transform(point: Point): Point;
  /** Replaces each point of the list by the transformed one. */
  transform(points: Point[]): void;
  transform(what: Point | Point[]): Point | undefined {
    if (Array.isArray(what)) {
      for (const [i, point] of what.entries()) what[i] = this.transform(point);
      return undefined;
    }
    return new Point(
      what.x * this.m11 + what.y * this.m21 + this.offsetX,
      what.x * this.m12 + what.y * this.m22 + this.offsetY,
    );
  }

  /** First `first`, then `second`; both stay as they are. */
  static multiply(first: Matrix, second: Matrix): Matrix;
  static multiply(point: Point, matrix: Matrix): Point;
  static multiply(first: Matrix | Point, second: Matrix): Matrix | Point {
    return first instanceof Point ? second.transform(first) : first.getCopy().append(second);
  }

  /** Exactly, unlike points. */
  equals(m: Matrix): boolean {
    return (
      this.m11 === m.m11 &&
      this.m12 === m.m12 &&
      this.m21 === m.m21 &&
      this.m22 === m.m22 &&
      this.offsetX === m.offsetX &&
      this.offsetY === m.offsetY
    );
  }

  toString(): string {
    return this.isIdentity ? 'Identity' : this.toCssString();
  }

  /** The six numbers, for `matrix(...)` in CSS. */
  toCssString(): string {
    return [this.m11, this.m12, this.m21, this.m22, this.offsetX, this.offsetY].join(',');
  }
}
