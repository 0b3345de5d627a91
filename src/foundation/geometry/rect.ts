import { fuzzyCompare } from './coordinates.ts';
import { Point, Size } from './point.ts';
import type { Thickness } from './thickness.ts';

/** An axis-aligned rectangle; y grows downward, so `top` is the smaller y. Width and height are never negative. */
export class Rect {
  // Not `#x1`: tests that compare rectangles would find all of them equal.
  private x1: number;
  private y1: number;
  private x2: number;
  private y2: number;

  constructor(x = 0, y = 0, width = 0, height = 0) {
    this.x1 = x;
    this.y1 = y;
    this.x2 = x + Math.max(0, width);
    this.y2 = y + Math.max(0, height);
  }

  static get empty(): Rect {
    return new Rect();
  }

  /** From two opposite corners, in any order. */
  static ofEdges(x1: number, y1: number, x2: number, y2: number): Rect {
    const rect = new Rect();
    rect.x1 = Math.min(x1, x2);
    rect.y1 = Math.min(y1, y2);
    rect.x2 = Math.max(x1, x2);
    rect.y2 = Math.max(y1, y2);
    return rect;
  }

  /** The smallest rectangle around the given points, in any order. */
  static around(...[first = new Point(), ...others]: readonly Point[]): Rect {
    const rect = Rect.ofEdges(first.x, first.y, first.x, first.y);
    for (const p of others) rect.include(p);
    return rect;
  }

  static at(position: Point, size: Size): Rect {
    return new Rect(position.x, position.y, size.width, size.height);
  }

  get left(): number {
    return this.x1;
  }

  get top(): number {
    return this.y1;
  }

  get right(): number {
    return this.x2;
  }

  get bottom(): number {
    return this.y2;
  }

  get x(): number {
    return this.x1;
  }

  /** Moves the rectangle and keeps its width. */
  set x(value: number) {
    this.x2 = value + this.width;
    this.x1 = value;
  }

  get y(): number {
    return this.y1;
  }

  /** Moves the rectangle and keeps its height. */
  set y(value: number) {
    this.y2 = value + this.height;
    this.y1 = value;
  }

  get width(): number {
    return this.x2 - this.x1;
  }

  set width(value: number) {
    this.x2 = this.x1 + Math.max(0, value);
  }

  get height(): number {
    return this.y2 - this.y1;
  }

  set height(value: number) {
    this.y2 = this.y1 + Math.max(0, value);
  }

  get topLeft(): Point {
    return new Point(this.x1, this.y1);
  }

  get topRight(): Point {
    return new Point(this.x2, this.y1);
  }

  get bottomLeft(): Point {
    return new Point(this.x1, this.y2);
  }

  get bottomRight(): Point {
    return new Point(this.x2, this.y2);
  }

  /** The corners from the left bottom on, up and round. */
  get corners(): Point[] {
    return [this.bottomLeft, this.topLeft, this.topRight, this.bottomRight];
  }

  /** A rectangle without size elsewhere than at the origin is not empty. */
  get isEmpty(): boolean {
    return (
      fuzzyCompare(this.x1, 0) &&
      fuzzyCompare(this.y1, 0) &&
      fuzzyCompare(this.x2, 0) &&
      fuzzyCompare(this.y2, 0)
    );
  }

  getCenter(): Point {
    return new Point((this.x1 + this.x2) / 2, (this.y1 + this.y2) / 2);
  }

  setCenter(center: Point): void {
    this.x = center.x - this.width / 2;
    this.y = center.y - this.height / 2;
  }

  getPosition(): Point {
    return this.topLeft;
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
    return this.x1 <= p.x && p.x <= this.x2 && this.y1 <= p.y && p.y <= this.y2;
  }

  /** Rectangles that touch intersect. */
  isIntersecting(other: Rect): boolean {
    return !(other.x1 > this.x2 || other.x2 < this.x1 || other.y1 > this.y2 || other.y2 < this.y1);
  }

  /** Becomes the part that both share, or empty at the origin when there is none. */
  clipTo(other: Rect): void {
    this.x1 = Math.max(this.x1, other.x1);
    this.y1 = Math.max(this.y1, other.y1);
    this.x2 = Math.min(this.x2, other.x2);
    this.y2 = Math.min(this.y2, other.y2);
    if (this.x2 < this.x1 || this.y2 < this.y1) this.x1 = this.y1 = this.x2 = this.y2 = 0;
  }

  /** Grows to hold the point or the rectangle too. */
  include(other: Point | Rect): void {
    if (other instanceof Rect) {
      this.x1 = Math.min(this.x1, other.x1);
      this.y1 = Math.min(this.y1, other.y1);
      this.x2 = Math.max(this.x2, other.x2);
      this.y2 = Math.max(this.y2, other.y2);
    } else {
      this.x1 = Math.min(this.x1, other.x);
      this.y1 = Math.min(this.y1, other.y);
      this.x2 = Math.max(this.x2, other.x);
      this.y2 = Math.max(this.y2, other.y);
    }
  }

  /** A new rectangle with every side moved outward. */
  grownBy(margin: number | Thickness): Rect {
    if (typeof margin === 'number') {
      return Rect.ofEdges(this.x1 - margin, this.y1 - margin, this.x2 + margin, this.y2 + margin);
    }
    return Rect.ofEdges(
      this.x1 - margin.left,
      this.y1 - margin.top,
      this.x2 + margin.right,
      this.y2 + margin.bottom,
    );
  }

  /** A new rectangle with every side moved inward; sides that pass each other change places. */
  shrunkBy(margin: number | Thickness): Rect {
    if (typeof margin === 'number') return this.grownBy(-margin);
    return Rect.ofEdges(
      this.x1 + margin.left,
      this.y1 + margin.top,
      this.x2 - margin.right,
      this.y2 - margin.bottom,
    );
  }

  equals(other: Rect): boolean {
    return (
      fuzzyCompare(this.x1, other.x1) &&
      fuzzyCompare(this.y1, other.y1) &&
      fuzzyCompare(this.x2, other.x2) &&
      fuzzyCompare(this.y2, other.y2)
    );
  }

  getCopy(): Rect {
    return Rect.ofEdges(this.x1, this.y1, this.x2, this.y2);
  }

  /** Both corners in whole numbers: "0,0:10,1". */
  toString(): string {
    return `${this.topLeft}:${this.bottomRight}`;
  }
}

const WHOLE_NUMBER = /^[+-]?\d+$/;

/**
 * A copy of the rectangle, inset by a padding text: one whole number for all sides, or four for left, top,
 * right and bottom. Negative numbers grow it; any other text leaves it as it is.
 */
export function pad(rect: Rect, padding: string | null | undefined): Rect {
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
