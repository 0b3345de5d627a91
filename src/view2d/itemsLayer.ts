import type { MatrixF } from '../foundation/matrix.ts';
import { RectF } from '../foundation/rect.ts';
import type { CanvasPen, PenView } from './canvasPen.ts';
import type { MapPicture } from './mapPicture.ts';
import { type Pane, Surface } from './surface.ts';
import { visibleArea } from './viewport.ts';

interface Shown {
  readonly picture: MapPicture;
  readonly view: PenView;
}

/**
 * Keeps the drawn items on a clear surface, and decides what of it must be drawn anew: all of it, or only the strips that
 * a moved view uncovers. The drawing of the items knows nothing of it.
 */
export class ItemsLayer {
  /** The second one takes the moved picture: moving a surface onto itself is several times as slow. */
  #surfaces: readonly [Surface, Surface] | undefined;
  #pane: Pane | undefined;
  #shown: Shown | undefined;

  /** Frees the surfaces; the next frame makes new ones. */
  release(): void {
    for (const { canvas } of this.#surfaces ?? []) canvas.width = canvas.height = 0;
    this.#surfaces = undefined;
    this.#shown = undefined;
  }

  /** Lays the items over what the pen has drawn. The view has to stand at whole surface pixels. */
  draw(pen: CanvasPen, picture: MapPicture, view: PenView, pane: Pane): void {
    const surfaces = this.#surfacesFor(pane);
    if (!surfaces) {
      picture.draw(pen, visibleArea(view.matrix, pane));
      return;
    }
    const way = this.#shown?.picture === picture ? wayBetween(this.#shown.view, view) : undefined;
    const { width, height } = surfaces[0].canvas;
    if (!way || Math.abs(way.x) >= width || Math.abs(way.y) >= height) {
      drawPart(surfaces[0], new RectF(0, 0, width, height), picture, view);
    } else if (way.x !== 0 || way.y !== 0) this.#move(surfaces, way, picture, view);
    this.#shown = { picture, view };
    pen.layer((this.#surfaces ?? surfaces)[0].canvas);
  }

  #surfacesFor(pane: Pane): readonly [Surface, Surface] | undefined {
    if (this.#surfaces && this.#pane === pane) return this.#surfaces;
    this.release();
    this.#pane = pane;
    try {
      const surfaces = [newSurface(pane), newSurface(pane)] as const;
      this.#surfaces = surfaces;
      return surfaces;
    } catch {
      // Without a surface of their own the items are simply drawn in every frame.
      return undefined;
    }
  }

  #move([from, to]: readonly [Surface, Surface], { x, y }: Way, picture: MapPicture, view: PenView): void {
    const { context } = to.pen;
    const { width, height } = to.canvas;
    context.resetTransform();
    context.globalAlpha = 1;
    context.globalCompositeOperation = 'copy';
    context.drawImage(from.canvas, x, y);
    context.globalCompositeOperation = 'source-over';
    if (x !== 0) drawPart(to, new RectF(x > 0 ? 0 : width + x, 0, Math.abs(x), height), picture, view);
    if (y !== 0) drawPart(to, new RectF(0, y > 0 ? 0 : height + y, width, Math.abs(y)), picture, view);
    this.#surfaces = [to, from];
  }
}

function newSurface(pane: Pane): Surface {
  const surface = new Surface(document.createElement('canvas'));
  surface.resize(pane);
  return surface;
}

/** In surface pixels. */
interface Way {
  readonly x: number;
  readonly y: number;
}

/** How far the picture has moved from one view to another; nothing when it looks different there. */
function wayBetween(before: PenView, now: PenView): Way | undefined {
  const [a, b] = [before.matrix, now.matrix];
  const isSame = a.m11 === b.m11 && a.m12 === b.m12 && a.m21 === b.m21 && a.m22 === b.m22;
  if (!isSame || (before.shadow === undefined) !== (now.shadow === undefined)) return undefined;
  return {
    x: Math.round((b.offsetX - a.offsetX) * now.ratio),
    y: Math.round((b.offsetY - a.offsetY) * now.ratio),
  };
}

/** Draws what lies in a part of the surface, which is given in whole surface pixels. */
function drawPart({ pen }: Surface, part: RectF, picture: MapPicture, view: PenView): void {
  const { context } = pen;
  const { left, top, width, height } = part;
  context.save();
  context.resetTransform();
  context.beginPath();
  context.rect(left, top, width, height);
  context.clip();
  context.clearRect(left, top, width, height);
  pen.begin(view);
  picture.draw(pen, areaOf(part, view));
  context.restore();
}

function areaOf({ left, top, width, height }: RectF, { matrix, ratio }: PenView): RectF {
  const moved = matrix.getCopy().translate(-left / ratio, -top / ratio);
  return visibleArea(moved, { width: width / ratio, height: height / ratio });
}

/** The nearest view whose origin lies on a corner of surface pixels: one that is moved there stays sharp. */
export function atWholePixels(matrix: MatrixF, ratio: number): MatrixF {
  const { offsetX, offsetY } = matrix;
  const [x, y] = [Math.round(offsetX * ratio) / ratio, Math.round(offsetY * ratio) / ratio];
  return matrix.getCopy().translate(x - offsetX, y - offsetY);
}
