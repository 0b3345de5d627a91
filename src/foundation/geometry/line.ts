import { Point } from './point.ts';

export enum IntersectType {
  noIntersection = 0,
  boundedIntersection = 1,
  unboundedIntersection = 2,
}

/** A line segment, directed from `p1` to `p2`. It keeps the points it is given. */
export class Line {
  constructor(
    public p1: Point = new Point(),
    public p2: Point = new Point(),
  ) {}

  get dx(): number {
    return this.p2.x - this.p1.x;
  }

  get dy(): number {
    return this.p2.y - this.p1.y;
  }

  get length(): number {
    return this.p1.distanceTo(this.p2);
  }

  getCenter(): Point {
    return new Point((this.p1.x + this.p2.x) / 2, (this.p1.y + this.p2.y) / 2);
  }

  /** Both ends on one spot. */
  get isNull(): boolean {
    return this.p1.equals(this.p2);
  }

  /** The same start and direction, length 1; NaN when the segment has no length. */
  unitVector(): Line {
    const { length } = this;
    return new Line(this.p1.getCopy(), new Point(this.p1.x + this.dx / length, this.p1.y + this.dy / length));
  }

  /** The same start and length, a quarter turn to the left of the direction (as seen on screen). */
  normalVector(): Line {
    return new Line(this.p1.getCopy(), new Point(this.p1.x + this.dy, this.p1.y - this.dx));
  }

  /** In place: keeps the start and the direction; a null line stays as it is. */
  setLength(length: number): void {
    if (this.isNull) return;
    const factor = length / this.length;
    this.p2 = new Point(this.p1.x + this.dx * factor, this.p1.y + this.dy * factor);
  }

  /** Distance from the point to the segment; 0 for a segment without length, so test for that first. */
  distanceToPoint(p: Point): number {
    const { p1, p2, dx, dy } = this;
    const squared = dx * dx + dy * dy;
    if (squared === 0) return 0;
    const t = ((p.x - p1.x) * dx + (p.y - p1.y) * dy) / squared;
    if (t < 0) return p.distanceTo(p1);
    if (t > 1) return p.distanceTo(p2);
    const offX = p.x - (p1.x + t * dx);
    const offY = p.y - (p1.y + t * dy);
    return Math.sqrt(offX * offX + offY * offY);
  }

  /** Writes the crossing of the two lines, taken as endless, into `crossing`; (0, 0) when they never meet. */
  intersect(line: Line, crossing: Point): IntersectType {
    crossing.x = 0;
    crossing.y = 0;
    const ax = this.dx;
    const ay = this.dy;
    const bx = -line.dx;
    const by = -line.dy;
    const cx = this.p1.x - line.p1.x;
    const cy = this.p1.y - line.p1.y;
    const denominator = ay * bx - ax * by;
    if (denominator === 0 || !Number.isFinite(denominator)) return IntersectType.noIntersection;

    // How far along each segment the crossing lies: from 0 (its start) to 1 (its end).
    const here = (by * cx - bx * cy) / denominator;
    const there = (ax * cy - ay * cx) / denominator;
    crossing.x = this.p1.x + ax * here;
    crossing.y = this.p1.y + ay * here;
    const bounded = here >= 0 && here <= 1 && there >= 0 && there <= 1;
    return bounded ? IntersectType.boundedIntersection : IntersectType.unboundedIntersection;
  }

  equals(line: Line): boolean {
    return this.p1.equals(line.p1) && this.p2.equals(line.p2);
  }

  getCopy(): Line {
    return new Line(this.p1.getCopy(), this.p2.getCopy());
  }

  /** Both ends in whole numbers: "0,0:10,1". */
  toString(): string {
    return `${this.p1}:${this.p2}`;
  }
}
