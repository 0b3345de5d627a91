import { fuzzyCompare, readWhole, wholeText } from './coordinates.ts';

/** A position, or a vector (an offset, a direction). Operations return new points, but the fields can be changed. */
export class Point {
  constructor(
    public x = 0,
    public y = 0,
  ) {}

  static get empty(): Point {
    return new Point();
  }

  plus(p: Point): Point {
    return new Point(this.x + p.x, this.y + p.y);
  }

  minus(p: Point): Point {
    return new Point(this.x - p.x, this.y - p.y);
  }

  times(factor: number): Point {
    return new Point(this.x * factor, this.y * factor);
  }

  dividedBy(divisor: number): Point {
    return new Point(this.x / divisor, this.y / divisor);
  }

  /** Each coordinate within 0.001. */
  equals(p: Point): boolean {
    return fuzzyCompare(this.x, p.x) && fuzzyCompare(this.y, p.y);
  }

  getMin(p: Point): Point {
    return new Point(Math.min(this.x, p.x), Math.min(this.y, p.y));
  }

  getMax(p: Point): Point {
    return new Point(Math.max(this.x, p.x), Math.max(this.y, p.y));
  }

  /** Direction from here towards `p`, in radians; with a second point, minus the direction towards that one. */
  angle(p: Point, from?: Point): number {
    const towards = Math.atan2(p.y - this.y, p.x - this.x);
    return from ? towards - this.angle(from) : towards;
  }

  distanceTo(p: Point): number {
    const dx = p.x - this.x;
    const dy = p.y - this.y;
    return Math.sqrt(dx * dx + dy * dy);
  }

  /** The rim counts as inside. */
  insideCircle(center: Point, radius: number): boolean {
    return this.distanceTo(center) <= radius;
  }

  get length(): number {
    return Math.sqrt(this.x * this.x + this.y * this.y);
  }

  toPolarPoint(): PolarPoint {
    return new PolarPoint(Math.atan2(this.y, this.x), this.length);
  }

  toSize(): Size {
    return new Size(this.x, this.y);
  }

  getCopy(): Point {
    return new Point(this.x, this.y);
  }

  /** Whole numbers: "12,-3". */
  toString(): string {
    return `${wholeText(this.x)},${wholeText(this.y)}`;
  }

  /** The point with the larger x; on equal x the second. */
  static maxByX(p1: Point, p2: Point): Point {
    return p1.x > p2.x ? p1 : p2;
  }

  /** The point with the smaller x; on equal x the first. */
  static minByX(p1: Point, p2: Point): Point {
    return p1.x <= p2.x ? p1 : p2;
  }

  /** Unreadable coordinates are NaN, a missing second one is 0. */
  static parse(text: string): Point {
    const [x = '', y] = text.split(',');
    return new Point(readWhole(x), y === undefined ? 0 : readWhole(y));
  }

  static parseOptional(text: string | null | undefined): Point | undefined {
    return text ? Point.parse(text) : undefined;
  }
}

/*
 * A point may say in which space it counts. A plain Point goes anywhere; a point of one space handed over
 * for a point of another does not compile. Only types: the member never exists.
 */
/** On the map: map units, y down, independent of zoom and scroll. */
export type MapPoint = Point & { readonly space?: 'map' };
/** On the page: CSS pixels from the page's top left corner. */
export type PagePoint = Point & { readonly space?: 'page' };
/** On the drawing surface: canvas pixels. */
export type SurfacePoint = Point & { readonly space?: 'surface' };

export function copyPoints(points: readonly Point[]): Point[] {
  return points.map((p) => p.getCopy());
}

/** An offset by direction (radians) and distance: how relationships keep their curve handles. */
export class PolarPoint {
  constructor(
    public angle = 0,
    public distance = 300,
  ) {}

  static get empty(): PolarPoint {
    return new PolarPoint();
  }

  /** Changes this point, and returns it for further calls. */
  turnBy(angle: number): this {
    this.angle += angle;
    return this;
  }

  toPoint(): Point {
    return new Point(this.distance * Math.cos(this.angle), this.distance * Math.sin(this.angle));
  }

  getCopy(): PolarPoint {
    return new PolarPoint(this.angle, this.distance);
  }

  equals(p: PolarPoint): boolean {
    return fuzzyCompare(this.angle, p.angle) && fuzzyCompare(this.distance, p.distance);
  }

  /** The angle in thousandths of a radian, then the distance: "1570,250". */
  toString(): string {
    return `${wholeText(this.angle * 1000)},${wholeText(this.distance)}`;
  }

  static parse(text: string): PolarPoint {
    const [angle = '', distance = ''] = text.split(',');
    return new PolarPoint(readWhole(angle) / 1000, readWhole(distance));
  }

  static parseOptional(text: string | null | undefined): PolarPoint | undefined {
    return text ? PolarPoint.parse(text) : undefined;
  }
}

/** Width and height, never below 0. */
export class Size {
  // Not `#w`: tests that compare sizes would find all of them equal.
  private w: number;
  private h: number;

  constructor(width = 0, height = 0) {
    this.w = Math.max(0, width);
    this.h = Math.max(0, height);
  }

  static get empty(): Size {
    return new Size();
  }

  get width(): number {
    return this.w;
  }

  set width(value: number) {
    this.w = Math.max(0, value);
  }

  get height(): number {
    return this.h;
  }

  set height(value: number) {
    this.h = Math.max(0, value);
  }

  get isEmpty(): boolean {
    return fuzzyCompare(this.w, 0) && fuzzyCompare(this.h, 0);
  }

  plus(s: Size): Size {
    return new Size(this.w + s.w, this.h + s.h);
  }

  minus(s: Size): Size {
    return new Size(this.w - s.w, this.h - s.h);
  }

  /** With a margin on every side; a negative one shrinks. */
  grownBy(margin: number): Size {
    return new Size(this.w + 2 * margin, this.h + 2 * margin);
  }

  times(factor: number): Size {
    return new Size(this.w * factor, this.h * factor);
  }

  dividedBy(divisor: number): Size {
    return new Size(this.w / divisor, this.h / divisor);
  }

  equals(s: Size): boolean {
    return fuzzyCompare(this.w, s.w) && fuzzyCompare(this.h, s.h);
  }

  toPoint(): Point {
    return new Point(this.w, this.h);
  }

  getCopy(): Size {
    return new Size(this.w, this.h);
  }

  /** Whole numbers: "100,50". */
  toString(): string {
    return `${wholeText(this.w)},${wholeText(this.h)}`;
  }

  static parse(text: string): Size {
    const [width = '', height = ''] = text.split(',');
    return new Size(readWhole(width), readWhole(height));
  }

  static parseOptional(text: string | null | undefined): Size | undefined {
    return text ? Size.parse(text) : undefined;
  }

  /** Undefined unless the text holds two numbers. */
  static tryParse(text: string | null | undefined): Size | undefined {
    const size = Size.parseOptional(text);
    return size && !Number.isNaN(size.w + size.h) ? size : undefined;
  }
}
