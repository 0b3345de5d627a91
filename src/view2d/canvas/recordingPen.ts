/*
 * Turns each drawing call into a function that repeats it on a canvas pen, and keeps these
 * functions in the order of the calls. Replaying runs through the list without using it up, so one
 * recording serves many times. Shorthands such as `fillPath` and `fade` end in `drawPath` and
 * `setAlpha` and are thereby recorded too. Text alignment and opacity are also tracked here while
 * recording.
 */
import type { Rect } from '../../foundation/geometry/rect.ts';
import type { Picture } from '../../model/live/ports.ts';
import type { OutlinePath } from '../../shapes/outlinePath.ts';
import type { CanvasPen } from './canvasPen.ts';
import { type Pen, PenShorthands } from './pen.ts';

type Stroke = (pen: CanvasPen) => void;

/** A pen that records how an item is drawn, to draw it again without reading the item. */
export class RecordingPen extends PenShorthands implements Pen {
  readonly #strokes: Stroke[] = [];
  // The drawing of every item begins and ends with full opacity.
  #alpha = 1;
  /**
   * Alignment isn't recorded by itself, but goes along with each text.
   */
  #align: CanvasTextAlign = 'start';
  #baseline: CanvasTextBaseline = 'top';

  /**
   * Decided once for the whole recording: without shadows, their calls leave no strokes behind.
   */
  constructor(private readonly castsShadows: boolean) {
    super();
  }

  #add(stroke: Stroke): void {
    this.#strokes.push(stroke);
  }

  drawAgain(pen: CanvasPen): void {
    for (const stroke of this.#strokes) stroke(pen);
  }

  drawPath(
    path: OutlinePath,
    fill: string | null,
    stroke: string | null,
    width: number,
    dx = 0,
    dy = 0,
  ): void {
    // The figure outlives a replay and is built anew only when the pen's detail differs from the
    // last one. Replays at details 2, 2 and 4 build it twice. The path is read at that moment, not
    // while recording, so it has to keep its shape.
    let figure = new Path2D();
    let detail = 0;
    this.#add((pen) => {
      if (detail !== pen.detail) {
        figure = new Path2D();
        detail = pen.detail;
        // The shift goes into the figure itself, which is why `drawFigure` gets no dx and dy.
        path.drawInPieces(detail, figure, dx, dy);
      }
      pen.drawFigure(figure, fill, stroke, width);
    });
  }

  fillRect(rect: Rect, color: string): void {
    // The caller may change its rectangle after this call; the recording must not move with it.
    const copy = rect.getCopy();
    this.#add((pen) => pen.fillRect(copy, color));
  }

  strokeLine(x1: number, y1: number, x2: number, y2: number, color: string, width: number): void {
    this.#add((pen) => pen.strokeLine(x1, y1, x2, y2, color, width));
  }

  mark(path: OutlinePath, color: string, rim: string, width: number): void {
    this.#add((pen) => pen.mark(path, color, rim, width));
  }

  frame(rect: Rect, color: string, rim: string): void {
    const copy = rect.getCopy();
    this.#add((pen) => pen.frame(copy, color, rim));
  }

  fillCircle(x: number, y: number, radius: number, color: string): void {
    this.#add((pen) => pen.fillCircle(x, y, radius, color));
  }

  strokeCircle(x: number, y: number, radius: number, color: string, width: number): void {
    this.#add((pen) => pen.strokeCircle(x, y, radius, color, width));
  }

  alignText(align: CanvasTextAlign, baseline: CanvasTextBaseline): void {
    this.#align = align;
    this.#baseline = baseline;
  }

  fillText(text: string, x: number, y: number, color: string, font: string): void {
    // Taken now, since the fields may have changed by the time the stroke is replayed.
    const [align, baseline] = [this.#align, this.#baseline];
    this.#add((pen) => {
      pen.alignText(align, baseline);
      pen.fillText(text, x, y, color, font);
    });
  }

  /**
   * A picture that is undefined now stays so in every replay. Once it has loaded, the item has to
   * be recorded again.
   */
  image(picture: Picture | undefined, rect: Rect, partX?: number, partY?: number): void {
    const copy = rect.getCopy();
    this.#add((pen) => pen.image(picture, copy, partX, partY));
  }

  sprite(sheet: Picture | undefined, cell: Rect, rect: Rect): void {
    const [from, to] = [cell.getCopy(), rect.getCopy()];
    this.#add((pen) => pen.sprite(sheet, from, to));
  }

  setAlpha(alpha: number): void {
    // Leaves out calls that change nothing: 1, 0.5, 0.5, 1 records only 0.5 and the last 1.
    if (alpha === this.#alpha) return;
    this.#alpha = alpha;
    this.#add((pen) => pen.setAlpha(alpha));
  }

  setDash(dash?: readonly number[]): void {
    this.#add((pen) => pen.setDash(dash));
  }

  setJoin(join?: CanvasLineJoin): void {
    this.#add((pen) => pen.setJoin(join));
  }

  setCap(cap?: CanvasLineCap): void {
    this.#add((pen) => pen.setCap(cap));
  }

  castShadow(): void {
    if (this.castsShadows) this.#add((pen) => pen.castShadow());
  }

  endShadow(): void {
    if (this.castsShadows) this.#add((pen) => pen.endShadow());
  }

  turnAt(x: number, y: number, angle: number): void {
    this.#add((pen) => pen.turnAt(x, y, angle));
  }

  inMap(): void {
    this.#add((pen) => pen.inMap());
  }

  inPage(): void {
    this.#add((pen) => pen.inPage());
  }
}
