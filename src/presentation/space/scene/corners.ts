import { clamp } from '../../../foundation/geometry/numbers.ts';
import type { OutlinePath, PathTarget } from '../../../shapes/outlinePath.ts';
import type { Corner } from './description.ts';

/** How many corners a curve of this length, in map units, needs to look round. */
const stepsFor = (length: number) => clamp(Math.ceil(Math.sqrt(length)), 2, 60);

/** Turns a path that is drawn on it into corners in space, where y grows upwards. */
class CornerTaker implements PathTarget {
  readonly outlines: Corner[][] = [];
  #x = 0;
  #y = 0;

  #add(x: number, y: number): void {
    if (x === this.#x && y === this.#y) return;
    this.#x = x;
    this.#y = y;
    this.outlines.at(-1)?.push({ x, y: 0 - y });
  }

  /** Adds corners along a curve of about this length. `place` returns the point after a part of the way, from 0 to 1. */
  #follow(length: number, place: (part: number) => readonly [x: number, y: number]): void {
    const steps = stepsFor(length);
    for (let step = 1; step <= steps; step++) this.#add(...place(step / steps));
  }

  moveTo(x: number, y: number): void {
    this.#x = x;
    this.#y = y;
    this.outlines.push([{ x, y: 0 - y }]);
  }

  lineTo(x: number, y: number): void {
    this.#add(x, y);
  }

  quadraticCurveTo(cx: number, cy: number, x: number, y: number): void {
    const [x0, y0] = [this.#x, this.#y];
    const length = Math.hypot(cx - x0, cy - y0) + Math.hypot(x - cx, y - cy);
    this.#follow(length, (t) => {
      const s = 1 - t;
      return [s * s * x0 + 2 * s * t * cx + t * t * x, s * s * y0 + 2 * s * t * cy + t * t * y];
    });
  }

  bezierCurveTo(ax: number, ay: number, bx: number, by: number, x: number, y: number): void {
    const [x0, y0] = [this.#x, this.#y];
    const length = Math.hypot(ax - x0, ay - y0) + Math.hypot(bx - ax, by - ay) + Math.hypot(x - bx, y - by);
    this.#follow(length, (t) => {
      const s = 1 - t;
      const [start, a, b, end] = [s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t];
      return [start * x0 + a * ax + b * bx + end * x, start * y0 + a * ay + b * by + end * y];
    });
  }

  /** Whole circles only, as paths have no others. */
  arc(x: number, y: number, radius: number): void {
    // With this length, it gets as many corners as four separate quarters.
    this.#follow(16 * 1.6 * radius, (part) => {
      const angle = 2 * Math.PI * part;
      return [x + radius * Math.cos(angle), y + radius * Math.sin(angle)];
    });
  }

  closePath(): void {}
}

/** One list for each line or outline of the figure, which is moved by (dx, dy) on the map. */
export function cornersOf(path: OutlinePath, dx = 0, dy = 0): Corner[][] {
  const taker = new CornerTaker();
  path.draw(taker, dx, dy);
  return taker.outlines.map((corners) => (path.isClosed ? withoutLastTwin(corners) : corners));
}

/** An outline that comes back to its start needs that corner only once. */
function withoutLastTwin(corners: Corner[]): Corner[] {
  const [first, last] = [corners[0], corners.at(-1)];
  const isBack = first && last && Math.hypot(first.x - last.x, first.y - last.y) < 0.001;
  return isBack && corners.length > 1 ? corners.slice(0, -1) : corners;
}
