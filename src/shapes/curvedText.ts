import type { Bezier } from '../foundation/geometry/bezier.ts';
import { Point } from '../foundation/geometry/point.ts';

/**
 * One line of text laid along a curve, character by character. `widths[i]` is the width of the text before
 * character i, and the last entry that of the whole text. A text longer than the curve goes straight on. A shorter one
 * is centred, unless `along` moves it: with -1 it begins where the curve begins, and with 1 it ends where the curve ends.
 */
export class CurvedText {
  /** Length of the curve. */
  readonly length: number;
  /** Of the whole text. */
  readonly width: number;
  /** Where each character starts, and where the last one ends. */
  readonly points: Point[] = [];
  /** Direction of each character: towards the start of the next one. */
  readonly angles: number[] = [];
  /** Length of the curve up to each of its 101 sample points. */
  readonly #arcLengths: number[] = [0];

  /** `forward` lays the text from the curve's start to its end, else from its end to its start. */
  constructor(
    private readonly bezier: Bezier,
    private readonly forward: boolean,
    widths: readonly number[],
    private readonly along = 0,
  ) {
    this.width = widths.at(-1) ?? 0;
    let length = 0;
    let from: Point | undefined;
    for (const to of bezier.get101Points()) {
      if (from) {
        length += to.distanceTo(from);
        this.#arcLengths.push(length);
      }
      from = to;
    }
    this.length = length;
    this.#placeCharacters(widths);
  }

  #placeCharacters(widths: readonly number[]): void {
    const { bezier, forward, length, points, angles } = this;
    const start = (Math.max(0, length - this.width) / 2) * (1 + this.along);
    let last = this.#pointAt(start);
    points.push(last);
    angles.push(last.angle(forward ? bezier.controlPoint1 : bezier.controlPoint2));

    /** Where the straight continuation beyond the curve begins. */
    let limit: { point: Point; angle: number; width: number } | undefined;
    let lastWidth = 0;
    for (const width of widths.slice(1)) {
      let angle: number;
      if (width < length) {
        const next = this.#pointAt(start + width);
        angle = last.angle(next);
        last = next;
      } else {
        limit ??= { point: last, angle: this.#endAngle(last), width: lastWidth };
        angle = limit.angle;
        const overshoot = width - limit.width;
        last = limit.point.plus(new Point(overshoot * Math.cos(angle), overshoot * Math.sin(angle)));
      }
      angles[points.length - 1] = angle;
      angles.push(angle);
      points.push(last);
      lastWidth = width;
    }
  }

  /** The direction in which the curve ends, for a text that goes on from that point. */
  #endAngle(from: Point): number {
    const { startPoint, endPoint } = this.bezier;
    return from.angle(this.forward ? endPoint : startPoint);
  }

  /** The point at this distance along the curve, in the direction of the text. */
  #pointAt(distance: number): Point {
    const s = this.forward ? distance : this.length - distance;
    let low = 0;
    let high = this.#arcLengths.length - 1;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((this.#arcLengths[middle] ?? 0) < s) low = middle + 1;
      else high = middle;
    }
    // Sample `low` is the first one that is not before s.
    const after = this.#arcLengths[low] ?? 0;
    const before = this.#arcLengths[low - 1] ?? 0;
    const t = after > before ? low - (after - s) / (after - before) : low;
    return this.bezier.pointOnBezier(t / 100);
  }

  /** The corners of the polygon around the text. The letters start `lift` above the curve, or below it. */
  polygon(height: number, isAbove = this.forward, lift = 0): Point[] {
    const side = isAbove ? -Math.PI / 2 : Math.PI / 2;
    const edge = (distance: number) =>
      this.points.map((p, i) => {
        const angle = (this.angles[i] ?? 0) + side;
        return new Point(p.x + distance * Math.cos(angle), p.y + distance * Math.sin(angle));
      });
    return [...edge(lift), ...edge(lift + height).reverse()];
  }
}
