import { fuzzyCompare } from './coordinates.ts';
import { Size } from './point.ts';

/** Four side lengths: a padding, a margin or a line's thickness. */
export class Thickness {
  left: number;
  top: number;
  right: number;
  bottom: number;

  constructor(all: number);
  constructor(left: number, top: number, right: number, bottom: number);
  constructor(left: number, top = left, right = left, bottom = left) {
    this.left = left;
    this.top = top;
    this.right = right;
    this.bottom = bottom;
  }

  /** What both sides take together. */
  get size(): Size {
    return new Size(this.left + this.right, this.top + this.bottom);
  }

  get isZero(): boolean {
    return this.left === 0 && this.top === 0 && this.right === 0 && this.bottom === 0;
  }

  get isUniform(): boolean {
    const { left } = this;
    return fuzzyCompare(this.top, left) && fuzzyCompare(this.right, left) && fuzzyCompare(this.bottom, left);
  }

  /** Exactly, unlike points; two sides that are not a number count as equal. */
  equals(t: Thickness): boolean {
    return (
      sameSide(this.left, t.left) &&
      sameSide(this.top, t.top) &&
      sameSide(this.right, t.right) &&
      sameSide(this.bottom, t.bottom)
    );
  }

  /** Halves every side, in place. */
  halve(): this {
    this.left /= 2;
    this.top /= 2;
    this.right /= 2;
    this.bottom /= 2;
    return this;
  }
}

function sameSide(a: number, b: number): boolean {
  return a === b || (Number.isNaN(a) && Number.isNaN(b));
}
