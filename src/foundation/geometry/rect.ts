import { fuzzyCompare } from './coordinates.ts';
import { Point, Size } from './point.ts';
import type { Thickness } from './thickness.ts';

/** An axis-aligned rectangle; y grows downward, so `top` is the smaller y. Width and height are never negative. */
export class Rect {
  private l: number;
  private t: number;
  private r: number;
  private b: number;

  constructor(x = 0, y = 0, width = 0, height = 0) {
    this.l = x;
    this.t = y;
    this.r = x + Math.max(0, width);
    this.b = y + Math.max(0, height);
  }

  static get empty(): Rect {
    return new Rect();
  }

  /** From two opposite corners, in any order. */
  static ofEdges(x1: number, y1: number, x2: number, y2: number): Rect {
    const rect = new Rect();
    rect.l = Math.min(x1, x2);
    rect.t = Math.min(y1, y2);
    rect.r = Math.max(x1, x2);
    rect.b = Math.max(y1, y2);
    return rect;
  }

  /** The smallest rectangle around the given points, in any order. */
  static around(...[first = new Point(), ...others]: readonly Point[]): Rect {
    const rect = Rect.ofEdges(first.x, first.y, first.x, first.y);
    for (const p of others) rect.union(p);
    return rect;
  }

  static at(position: Point, size: Size): Rect {
    return new Rect(position.x, position.y, size.width, size.height);
  }

  get left(): number {
    return this.l;
  }

  get top(): number {
    return this.t;
  }

  get right(): number {
    return this.r;
  }

  get bottom(): number {
    return this.b;
  }

  get x(): number {
    return this.l;
  }

  /** Moves the rectangle and keeps its width. */
  set x(value: number) {
    this.r = value + this.width;
    this.l = value;
  }

  get y(): number {
    return this.t;
  }

  /** Moves the rectangle and keeps its height. */
  set y(value: number) {
    this.b = value + this.height;
    this.t = value;
  }

  get width(): number {
    return this.r - this.l;
  }

  set width(value: number) {
    this.r = this.l + Math.max(0, value);
  }

  get height(): number {
    return this.b - this.t;
  }

  set height(value: number) {
    this.b = this.t + Math.max(0, value);
  }

  get LT(): Point {
    return new Point(this.l, this.t);
  }

  get RT(): Point {
    return new Point(this.r, this.t);
  }

  get LB(): Point {
    return new Point(this.l, this.b);
  }

  get RB(): Point {
    return new Point(this.r, this.b);
  }

  /** The corners from the left bottom on, up and round. */
  get allPoints(): Point[] {
    return [this.LB, this.LT, this.RT, this.RB];
  }

  /** A rectangle without size elsewhere than at the origin is not empty. */
  get isEmpty(): boolean {
    return (
      fuzzyCompare(this.l, 0) && fuzzyCompare(this.t, 0) && fuzzyCompare(this.r, 0) && fuzzyCompare(this.b, 0)
    );
  }

  getCenter(): Point {
    return new Point((this.l + this.r) / 2, (this.t + this.b) / 2);
  }

  setCenter(center: Point): void {
    this.x = center.x - this.width / 2;
    this.y = center.y - this.height / 2;
  }

  getPosition(): Point {
    return this.LT;
  }

  setPosition(position: Point): void {
    this.x = position.x;
    this.y = position.y;
  }

  getSize(): Size {
    return new Size(this.width, this.height);
  }

  setSize(size: Size): void {
    this.width = size.width;
    this.height = size.height;
  }

  /** The edges count as inside. */
  contains(p: Point): boolean {
    return this.l <= p.x && p.x <= this.r && this.t <= p.y && p.y <= this.b;
  }

  /** Rectangles that touch intersect. */
  isIntersecting(other: Rect): boolean {
    return !(other.l > this.r || other.r < this.l || other.t > this.b || other.b < this.t);
  }

  /** In place: becomes the common part, or empty at the origin when there is none. */
  intersect(other: Rect): void {
    this.l = Math.max(this.l, other.l);
    this.t = Math.max(this.t, other.t);
    this.r = Math.min(this.r, other.r);
    this.b = Math.min(this.b, other.b);
    if (this.r < this.l || this.b < this.t) this.l = this.t = this.r = this.b = 0;
  }

  /** In place: grows to hold the point or the rectangle too. */
  union(other: Point | Rect): void {
    if (other instanceof Rect) {
      this.l = Math.min(this.l, other.l);
      this.t = Math.min(this.t, other.t);
      this.r = Math.max(this.r, other.r);
      this.b = Math.max(this.b, other.b);
    } else {
      this.l = Math.min(this.l, other.x);
      this.t = Math.min(this.t, other.y);
      this.r = Math.max(this.r, other.x);
      this.b = Math.max(this.b, other.y);
    }
  }

  /** A new rectangle with every side moved outward. */
  grownBy(margin: number | Thickness): Rect {
    if (typeof margin === 'number') {
      return Rect.ofEdges(this.l - margin, this.t - margin, this.r + margin, this.b + margin);
    }
    return Rect.ofEdges(
      this.l - margin.left,
      this.t - margin.top,
      this.r + margin.right,
      this.b + margin.bottom,
    );
  }

  /** A new rectangle with every side moved inward; sides that pass each other change places. */
  shrunkBy(margin: number | Thickness): Rect {
    if (typeof margin === 'number') return this.grownBy(-margin);
    return Rect.ofEdges(
      this.l + margin.left,
      this.t + margin.top,
      this.r - margin.right,
      this.b - margin.bottom,
    );
  }

  equals(other: Rect): boolean {
    return (
      fuzzyCompare(this.l, other.l) &&
      fuzzyCompare(this.t, other.t) &&
      fuzzyCompare(this.r, other.r) &&
      fuzzyCompare(this.b, other.b)
    );
  }

  getCopy(): Rect {
    return Rect.ofEdges(this.l, this.t, this.r, this.b);
  }

  /** Both corners in whole numbers: "0,0:10,1". */
  toString(): string {
    return `${this.LT}:${this.RB}`;
  }
}

const WHOLE_NUMBER = /^[+-]?\d+$/;

/**
 * A copy of the rectangle, inset by a padding text: one whole number for all sides, or four for left, top,
 * right and bottom. Negative numbers grow it; any other text leaves it as it is.
 */
export function padMe(rect: Rect, padding: string | null | undefined): Rect {
  const copy = rect.getCopy();
  const pieces = (padding ?? '').split(',');
  if ((pieces.length !== 1 && pieces.length !== 4) || !pieces.every((p) => WHOLE_NUMBER.test(p))) return copy;
  const [left = 0, top = left, right = left, bottom = left] = pieces.map(Number);
  copy.x += left;
  copy.y += top;
  copy.width -= left + right;
  copy.height -= top + bottom;
  return copy;
}
