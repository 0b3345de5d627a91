import type { Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { withStandIn } from '../canvas/fontStack.ts';
import { type Area, type Pane, resizeCanvas } from '../canvas/surface.ts';
import { frameOf, type Hole, INSET, placeBalloon } from './balloon.ts';

const SHADE = 'rgba(0,0,0,0.42)';
const CORNER = 3;
/** The z-index: below the map while the tour is off, above the whole page while it is on. */
const STACKING = { off: '1998', on: '7771998' };
/** Height of a line, in sizes of its font. */
const LINE = 1.5;

const EXIT = 'EXIT';
/** Font size, padding, and distance to the edge of a label in a corner, and to something that is to be pressed there. */
const LABEL = { size: 14, aside: 25, above: 5, toEdge: 13, clear: 8 };

const fontOf = (size: number, weight = '') => withStandIn(`${weight}${size}px Arial`);

/** Covers the page during the guided tour, but for a hole over what the step is about. All places are page pixels. */
export class TourVeil {
  readonly #context: CanvasRenderingContext2D | null;
  #pane: Pane = { width: 0, height: 0, ratio: 1 };
  #hole: Hole = { rect: null, center: null, radius: 10 };
  #lines: readonly string[] = [];
  #direction = 'up';
  #fontSize = 16;
  /** Describes what the canvas shows, to skip drawing the same again. */
  #drawn = '';

  constructor(readonly canvas: HTMLCanvasElement) {
    this.#context = canvas.getContext('2d');
  }

  /** This clears the canvas, so that it has to be drawn again. */
  resize(pane: Pane): void {
    this.#pane = pane;
    this.#drawn = '';
    resizeCanvas(this.canvas, pane);
  }

  lift(isOn: boolean): void {
    this.canvas.style.zIndex = isOn ? STACKING.on : STACKING.off;
  }

  /** Each ";" begins a new line. */
  setText(text: string | null, direction: string, fontSize: number): void {
    this.#lines = text?.split(';') ?? [];
    this.#direction = direction;
    this.#fontSize = fontSize;
  }

  /** There may be both holes, or none. */
  setHole(rect: Rect | null, center: Point | null, radius: number): void {
    this.#hole = { rect, center, radius };
  }

  /** Without a hole, the whole page counts as one. */
  isInHole(point: Point): boolean {
    const { rect, center, radius } = this.#hole;
    if (!rect && !center) return true;
    return (rect?.contains(point) ?? false) || (center !== null && center.distanceTo(point) <= radius);
  }

  isOnExit(point: Point): boolean {
    return this.#exit().contains(point);
  }

  /** Draws only when something has changed. */
  redraw(): void {
    const { rect, center, radius } = this.#hole;
    const picture = [rect, center, radius, this.#direction, this.#fontSize, ...this.#lines].join('|');
    const context = this.#context;
    if (!context || picture === this.#drawn) return;
    this.#drawn = picture;
    const { width, height, ratio } = this.#pane;
    context.setTransform(ratio, 0, 0, ratio, 0, 0);
    context.clearRect(0, 0, width, height);
    context.fillStyle = SHADE;
    context.fillRect(0, 0, width, height);
    this.#cutHoles(context);
    this.#drawBalloon(context);
    drawLabel(context, this.#exit(), EXIT);
  }

  #cutHoles(context: CanvasRenderingContext2D): void {
    const { rect, center, radius } = this.#hole;
    context.globalCompositeOperation = 'destination-out';
    context.fillStyle = '#fff';
    if (center) {
      context.beginPath();
      context.arc(center.x, center.y, radius, 0, 2 * Math.PI);
      context.fill();
    }
    if (rect) fillRounded(context, rect);
    context.globalCompositeOperation = 'source-over';
  }

  #drawBalloon(context: CanvasRenderingContext2D): void {
    if (this.#lines.length === 0) return;
    const size = this.#fontSize;
    context.font = fontOf(size, 'bold ');
    const width = Math.max(...this.#lines.map((line) => context.measureText(line).width));
    const text = new Rect(0, 0, width, this.#lines.length * size * LINE);
    const page = new Rect(0, 0, this.#pane.width, this.#pane.height);
    const balloon = placeBalloon(this.#direction, this.#hole, text, page, this.#exit());
    if (!balloon) return;
    const { tip, base, box } = balloon;
    const isDark = this.#direction === 'center';
    context.fillStyle = isDark ? '#000' : '#fff';
    context.beginPath();
    for (const { x, y } of [tip, ...base]) context.lineTo(x, y);
    context.fill();
    fillRounded(context, box);
    context.fillStyle = isDark ? '#fff' : '#000';
    context.font = fontOf(size, 'bold ');
    writeLines(context, this.#lines, size, box.left + INSET, box.top + INSET);
  }

  /** The label at the right bottom, or in another corner when something is to be pressed there. */
  #exit(): Rect {
    const { toEdge, clear } = LABEL;
    const { left, top, width, height } = labelArea(this.#context, this.#pane, EXIT);
    const corners = [
      [left, top],
      [toEdge, top],
      [left, toEdge],
      [toEdge, toEdge],
    ].map(([x, y]) => new Rect(x, y, width, height));
    const offered = frameOf(this.#hole);
    const isFree = (corner: Rect) => !offered?.isIntersecting(corner.grownBy(clear));
    return corners.find(isFree) ?? corners[0] ?? Rect.empty;
  }
}

/** The place of a label at the right bottom of an area. */
function labelArea(context: CanvasRenderingContext2D | null, area: Area, text: string): Rect {
  const { size, aside, above, toEdge } = LABEL;
  if (context) context.font = fontOf(size);
  const width = (context?.measureText(text).width ?? 0) + 2 * aside;
  const height = size * LINE + 2 * above;
  return new Rect(area.width - width - toEdge, area.height - height - toEdge, width, height);
}

function drawLabel(context: CanvasRenderingContext2D, label: Rect, text: string): void {
  const { size, aside, above } = LABEL;
  context.fillStyle = '#fff';
  fillRounded(context, label);
  context.fillStyle = '#000';
  context.font = fontOf(size);
  writeLines(context, [text], size, label.left + aside, label.top + above);
}

/**
 * Draws a label at the right bottom of an area, in page pixels. With a point, draws nothing and returns whether the point is on
 * the label.
 */
export function drawInfo(
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
  hit: Point | null,
  text: string,
): boolean {
  const label = labelArea(context, { width, height }, text);
  if (!hit) drawLabel(context, label, text);
  return hit !== null && label.contains(hit);
}

function fillRounded(context: CanvasRenderingContext2D, { x, y, width, height }: Rect): void {
  context.beginPath();
  context.roundRect(x, y, width, height, CORNER);
  context.fill();
}

function writeLines(
  context: CanvasRenderingContext2D,
  lines: readonly string[],
  size: number,
  left: number,
  top: number,
): void {
  context.textAlign = 'left';
  context.textBaseline = 'top';
  lines.forEach((line, row) => {
    context.fillText(line, left, top + 0.25 * size + row * LINE * size);
  });
}
