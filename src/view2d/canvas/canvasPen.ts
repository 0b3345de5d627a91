import { valuesOf } from '../../animation/viewMatrix.ts';
import { Matrix } from '../../foundation/geometry/matrix.ts';
import type { Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { isRightToLeft } from '../../foundation/texts/textDirection.ts';
import type { Picture } from '../../model/live/ports.ts';
import { type OutlinePath, roundedRectPath } from '../../shapes/outlinePath.ts';
import { baselineOf } from './baseline.ts';
import { fontSizeOf, withStandIn } from './fontStack.ts';
import { drawHalved } from './halvedPicture.ts';
import { type Pen, PenShorthands } from './pen.ts';
import { isReadable } from './pictureStore.ts';
import type { Area } from './surface.ts';

/** The shadow of everything that casts one. In surface pixels, since canvases don't scale shadows. */
export interface Shadow {
  readonly color: string;
  readonly blur: number;
  readonly dx: number;
  readonly dy: number;
}

export interface PenView {
  /** From map units to page pixels. */
  readonly matrix: Matrix;
  /** Surface pixels for each page pixel. */
  readonly ratio: number;
  /** Undefined while shadows are off. */
  readonly shadow?: Shadow | undefined;
  /** Leaves out pictures that would make the surface unreadable. */
  readonly isForPng?: boolean;
}

/** The frame around a marked topic, in map units. The gap keeps it visible beside a border of the same colour. */
const FRAME = { width: 2.5, gap: 2.5, corner: 6 };
/** The width of a mark that can be seen at a glance, in page pixels. */
const MIN_MARK_WIDTH = 3;

const SOLID: readonly number[] = [];

/** Letters lower than this, in surface pixels, cannot be told apart. */
const LEGIBLE = 2;
const SIDES: Partial<Record<CanvasTextAlign, CanvasTextAlign>> = { start: 'left', end: 'right' };
/** How much of a text stands left of its point. */
const PART_LEFT: Record<CanvasTextAlign, number> = { start: 0, left: 0, center: 0.5, end: 1, right: 1 };

/** Draws on a canvas. It remembers what it has set there, so setting the same again costs nothing. */
export class CanvasPen extends PenShorthands implements Pen {
  #view: PenView | undefined;
  #fill: string | CanvasGradient = '';
  #stroke = '';
  #width = -1;
  #font = '';
  #align: CanvasTextAlign = 'left';
  #direction: CanvasDirection = 'ltr';
  #baseline: CanvasTextBaseline = 'alphabetic';
  #alpha = 1;
  #strength = 1;
  #dash = SOLID;
  #cap: CanvasLineCap = 'butt';
  /** The cap that is set on the canvas. It is changed only when a line is drawn. */
  #usedCap: CanvasLineCap = 'butt';
  /** Surface pixels for each map unit. */
  #scale = 1;
  /** `#scale` rounded up to a power of 4. Paths are drawn in pieces that suit it, and are thus rarely cut again while zooming. */
  detail = 1;
  readonly #patterns = new WeakMap<HTMLImageElement, CanvasPattern>();

  constructor(readonly context: CanvasRenderingContext2D) {
    super();
  }

  /** Starts a picture, and resets all settings of the canvas. */
  begin(view: PenView): void {
    const { context } = this;
    this.#view = view;
    const { scaleX, scaleY } = valuesOf(view.matrix);
    this.#scale = (view.ratio * (scaleX + scaleY)) / 2;
    this.detail = 4 ** Math.ceil(Math.log2(this.#scale) / 2);
    this.#fill = '';
    this.#stroke = '';
    this.#width = -1;
    this.#font = '';
    this.#alpha = this.#strength = context.globalAlpha = 1;
    this.#align = context.textAlign = 'left';
    this.#direction = context.direction = 'ltr';
    this.#baseline = 'top';
    context.textBaseline = 'alphabetic';
    context.lineJoin = 'miter';
    this.#cap = this.#usedCap = context.lineCap = 'butt';
    context.setLineDash([]);
    this.#dash = SOLID;
    this.endShadow();
    this.inMap();
  }

  inMap(): void {
    if (this.#view) this.#place(this.#view.matrix);
  }

  inPage(): void {
    const ratio = this.#view?.ratio ?? 1;
    this.context.setTransform(ratio, 0, 0, ratio, 0, 0);
  }

  /** From here on coordinates are map units, transformed by this matrix instead of the view's. */
  inMapBy(matrix: Matrix): void {
    this.#place(matrix);
  }

  #place({ m11, m12, m21, m22, offsetX, offsetY }: Matrix): void {
    const ratio = this.#view?.ratio ?? 1;
    this.context.setTransform(
      m11 * ratio,
      m12 * ratio,
      m21 * ratio,
      m22 * ratio,
      offsetX * ratio,
      offsetY * ratio,
    );
  }

  turnAt(x: number, y: number, angle: number): void {
    this.context.translate(x, y);
    this.context.rotate(angle);
    this.context.translate(-x, -y);
  }

  setAlpha(alpha: number): void {
    if (alpha === this.#alpha) return;
    this.context.globalAlpha = alpha * this.#strength;
    this.#alpha = alpha;
  }

  /** Sets an opacity by which that of everything drawn from now on is multiplied. */
  setStrength(strength: number): void {
    if (strength === this.#strength) return;
    this.#strength = strength;
    this.context.globalAlpha = this.#alpha * strength;
  }

  setDash(dash: readonly number[] = SOLID): void {
    if (dash === this.#dash) return;
    this.context.setLineDash([...dash]);
    this.#dash = dash;
  }

  setJoin(join: CanvasLineJoin = 'miter'): void {
    this.context.lineJoin = join;
  }

  setCap(cap: CanvasLineCap = 'butt'): void {
    this.#cap = cap;
  }

  castShadow(): void {
    const shadow = this.#view?.shadow;
    if (!shadow) return;
    const { context } = this;
    context.shadowColor = shadow.color;
    context.shadowBlur = shadow.blur;
    context.shadowOffsetX = shadow.dx;
    context.shadowOffsetY = shadow.dy;
  }

  endShadow(): void {
    if (this.#view?.shadow) this.context.shadowColor = 'transparent';
  }

  #useFill(color: string | CanvasGradient): void {
    if (color === this.#fill) return;
    this.context.fillStyle = color;
    this.#fill = color;
  }

  #useStroke(color: string, width: number): void {
    if (color !== this.#stroke) {
      this.context.strokeStyle = color;
      this.#stroke = color;
    }
    if (width !== this.#width) {
      this.context.lineWidth = width;
      this.#width = width;
    }
    if (this.#cap !== this.#usedCap) this.context.lineCap = this.#usedCap = this.#cap;
  }

  drawPath(
    path: OutlinePath,
    fill: string | null,
    stroke: string | null,
    width: number,
    dx = 0,
    dy = 0,
  ): void {
    const { context } = this;
    context.beginPath();
    path.drawInPieces(this.detail, context, dx, dy);
    this.#paint(fill, stroke, width);
  }

  #paint(fill: string | null, stroke: string | null, width: number): void {
    if (fill !== null) {
      this.#useFill(fill);
      this.context.fill();
    }
    if (stroke !== null) {
      this.#useStroke(stroke, width);
      this.context.stroke();
    }
  }

  /** Fills and strokes a path that the browser has already built. */
  drawFigure(figure: Path2D, fill: string | null, stroke: string | null, width: number): void {
    if (fill !== null) {
      this.#useFill(fill);
      this.context.fill(figure);
    }
    if (stroke !== null) {
      this.#useStroke(stroke, width);
      this.context.stroke(figure);
    }
  }

  fillRect(rect: Rect, fill: string | CanvasGradient): void {
    this.#useFill(fill);
    this.context.fillRect(rect.left, rect.top, rect.width, rect.height);
  }

  strokeRect(rect: Rect, color: string, width: number): void {
    this.#useStroke(color, width);
    this.context.strokeRect(rect.left, rect.top, rect.width, rect.height);
  }

  strokeLine(x1: number, y1: number, x2: number, y2: number, color: string, width: number): void {
    const { context } = this;
    this.#useStroke(color, width);
    context.beginPath();
    context.moveTo(x1, y1);
    context.lineTo(x2, y2);
    context.stroke();
  }

  /** The size of a page pixel in map units. */
  get #pixel(): number {
    return (this.#view?.ratio ?? 1) / this.#scale;
  }

  mark(path: OutlinePath, color: string, rim: string, width: number): void {
    const clear = Math.max(width, MIN_MARK_WIDTH * this.#pixel);
    this.strokePath(path, rim, clear + 2 * this.#pixel);
    this.strokePath(path, color, clear);
  }

  frame(rect: Rect, color: string, rim: string): void {
    const width = Math.max(FRAME.width, MIN_MARK_WIDTH * this.#pixel);
    const gap = Math.max(FRAME.gap, this.#pixel);
    this.mark(roundedRectPath(rect.grownBy(gap + width / 2), FRAME.corner), color, rim, width);
  }

  fillCircle(x: number, y: number, radius: number, color: string): void {
    this.drawCircle(x, y, radius, color, null, 0);
  }

  strokeCircle(x: number, y: number, radius: number, color: string, width: number): void {
    this.drawCircle(x, y, radius, null, color, width);
  }

  drawCircle(
    x: number,
    y: number,
    radius: number,
    fill: string | null,
    stroke: string | null,
    width: number,
  ): void {
    this.context.beginPath();
    this.context.arc(x, y, radius, 0, 2 * Math.PI);
    this.#paint(fill, stroke, width);
  }

  alignText(align: CanvasTextAlign, baseline: CanvasTextBaseline): void {
    // The canvas would swap "start" and "end" for right-to-left texts.
    const side = SIDES[align] ?? align;
    if (side !== this.#align) this.context.textAlign = this.#align = side;
    if (baseline === this.#baseline) return;
    // Browsers differ in where the top of a text is, so `fillText` adds the distance to the baseline itself.
    this.context.textBaseline = baseline === 'top' ? 'alphabetic' : baseline;
    this.#baseline = baseline;
  }

  fillText(text: string, x: number, y: number, color: string, font: string): void {
    const height = fontSizeOf(font);
    if (height * this.#scale < LEGIBLE) {
      this.#drawBar(text.length, x, y, color, height);
      return;
    }
    this.#useFont(text, font);
    this.#useFill(color);
    this.context.fillText(text, x, this.#baseline === 'top' ? y + baselineOf(font) : y);
  }

  /** Draws the outlines of the letters. */
  strokeText(text: string, x: number, y: number, color: string, font: string): void {
    this.#useFont(text, font);
    this.#useStroke(color, 1);
    this.context.strokeText(text, x, this.#baseline === 'top' ? y + baselineOf(font) : y);
  }

  #useFont(text: string, font: string): void {
    if (font !== this.#font) {
      this.context.font = withStandIn(font);
      this.#font = font;
    }
    const direction = isRightToLeft(text) ? 'rtl' : 'ltr';
    if (direction !== this.#direction) this.context.direction = this.#direction = direction;
  }

  /** Draws a line of text that is too small to read as a thin bar, which takes a fraction of the time. */
  #drawBar(letters: number, x: number, y: number, color: string, height: number): void {
    const width = 0.45 * height * letters;
    const top = this.#baseline === 'top' ? y + 0.4 * height : y - 0.6 * height;
    this.#useFill(color);
    this.context.fillRect(x - PART_LEFT[this.#align] * width, top, width, 0.22 * height);
  }

  image(picture: Picture | undefined, rect: Rect, partX = 1, partY = 1): void {
    if (!picture) return;
    const [width, height] = [picture.naturalWidth, picture.naturalHeight];
    this.#drawPart(picture, 0, 0, Math.min(width * partX, width), Math.min(height * partY, height), rect);
  }

  sprite(sheet: Picture | undefined, cell: Rect, rect: Rect): void {
    if (sheet) this.#drawPart(sheet, cell.left, cell.top, cell.width, cell.height, rect);
  }

  /** Draws another canvas of the same size on top. `matrix` moves and scales it, in page pixels. */
  layer(canvas: HTMLCanvasElement, matrix = Matrix.identity): void {
    const { m11, m12, m21, m22, offsetX, offsetY } = matrix;
    const ratio = this.#view?.ratio ?? 1;
    this.resetAlpha();
    this.context.setTransform(m11, m12, m21, m22, offsetX * ratio, offsetY * ratio);
    this.context.drawImage(canvas, 0, 0);
    this.inMap();
  }

  /** Fills an area of the page with copies of the picture in its natural size, transformed by the matrix. */
  tiles(picture: Picture, { m11, m12, m21, m22, offsetX, offsetY }: Matrix, { width, height }: Area): void {
    if (!this.canDraw(picture)) return;
    const pattern = this.#patterns.get(picture) ?? this.context.createPattern(picture, 'repeat');
    if (!pattern) return;
    this.#patterns.set(picture, pattern);
    pattern.setTransform({ a: m11, b: m12, c: m21, d: m22, e: offsetX, f: offsetY });
    this.inPage();
    this.context.fillStyle = pattern;
    this.#fill = '';
    this.context.fillRect(0, 0, width, height);
  }

  #drawPart(picture: Picture, x: number, y: number, width: number, height: number, rect: Rect): void {
    if (!this.canDraw(picture) || width <= 0 || height <= 0) return;
    const { left, top } = rect;
    if ('imageSmoothingQuality' in this.context)
      this.context.drawImage(picture, x, y, width, height, left, top, rect.width, rect.height);
    else drawHalved(this.context, picture, new Rect(x, y, width, height), rect);
  }

  /** Drawing a broken picture would throw, and end the frame. */
  canDraw(picture: Picture | undefined): picture is HTMLImageElement {
    if (!(picture instanceof HTMLImageElement) || picture.naturalWidth === 0) return false;
    return !this.#view?.isForPng || isReadable(picture);
  }
}

/** Fills the area between two circles. */
export const fillRing = (pen: CanvasPen, { x, y }: Point, inner: number, outer: number, color: string) =>
  pen.strokeCircle(x, y, (inner + outer) / 2, color, outer - inner);
