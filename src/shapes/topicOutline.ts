import { GRID, toGrid } from '../foundation/geometry/coordinates.ts';
import { degToRad, radToDeg } from '../foundation/geometry/numbers.ts';
import { Point, Size } from '../foundation/geometry/point.ts';
import { Rect } from '../foundation/geometry/rect.ts';
import type { Thickness } from '../foundation/geometry/thickness.ts';
import type { OutlinePath } from './outlinePath.ts';
import { type OverStroke, type ShapeGeometry, topicShape } from './topicShapes.ts';

/** Sizes are multiples of this, so that the middle of a topic, and of two topics, is a multiple of `GRID`. */
const SIZE_GRID = 4 * GRID;

/** Degrees between two directions in which the outline is looked up. */
const STEP = 3;

/**
 * A topic measured in its shape: made once whenever its content, shape or line changes, and asked for its
 * edge many times a frame. It has no position: its figures stand around (0, 0), and methods for points on the map
 * take the topic's centre.
 */
export class TopicOutline {
  /** Of the shape rectangle: inner box, padding and line. */
  readonly size: Size;
  /** Thickness of the line inside the shape rectangle; the line is drawn twice as wide. */
  readonly lineThick: number;
  readonly padding: Thickness;
  readonly shape: ShapeGeometry;
  #drawn: OutlinePath | undefined;
  #edge: ((angle: number) => Point) | undefined;
  /** Points of the edge by direction, in steps of 3 degrees, each filled in when first asked for. */
  readonly #edgePoints: Point[] = [];

  constructor(
    shapeNumber: number,
    private readonly inner: Size,
    penWidth: number,
  ) {
    this.shape = topicShape(shapeNumber);
    this.lineThick = this.shape.unlined ? 0 : penWidth;
    this.padding = this.shape.padding(inner);
    const size = inner.plus(this.padding.size).grownBy(this.lineThick);
    this.size = new Size(toGrid(size.width, SIZE_GRID), toGrid(size.height, SIZE_GRID));
  }

  get #rect(): Rect {
    const { width, height } = this.size;
    return new Rect(-width / 2, -height / 2, width, height);
  }

  /** Where the inner box starts, from the left top corner of the shape rectangle. */
  get innerPosition(): Point {
    return new Point(this.padding.left + this.lineThick, this.padding.top + this.lineThick);
  }

  /** The figure to stroke and fill. */
  get path(): OutlinePath {
    this.#drawn ??= this.shape.figure(this.#rect.shrunkBy(this.lineThick), this.inner);
    return this.#drawn;
  }

  /** The underline, dot, bars or rim that the shape adds, if any. */
  overStroke(tieWidth: number): OverStroke | null {
    const rect = this.#rect.shrunkBy(this.lineThick);
    return this.shape.overStroke?.(rect, this.inner, this.lineThick, tieWidth) ?? null;
  }

  /** The point of the outline in a direction (radians), to within 3 degrees. */
  getClosestPoint(center: Point, angle: number): Point {
    const degrees = Math.trunc(radToDeg(angle)) % 360;
    const step = Math.trunc((degrees < 0 ? degrees + 360 : degrees) / STEP);
    let point = this.#edgePoints[step];
    if (!point) {
      this.#edge ??= this.shape.edge(this.#rect, this.inner);
      point = this.#edge(degToRad(step * STEP));
      this.#edgePoints[step] = point;
    }
    return center.plus(point);
  }

  /** Where the quick menu opens, on the right or the left side. */
  getQuickMenuPoint(center: Point, right: boolean): Point {
    const { shape } = this;
    const rect = this.#rect;
    if (shape.menuTop) return new Point(center.x, center.y - shape.menuTop(this.inner));
    const corner = center.plus(right ? rect.topRight : rect.topLeft);
    return corner.plus((right ? shape.menuAtRight : shape.menuAtLeft) ?? new Point());
  }
}
