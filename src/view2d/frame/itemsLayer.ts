import type { Matrix } from '../../foundation/geometry/matrix.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { type Clock, pageClock } from '../../foundation/timers.ts';
import type { CanvasPen, PenView } from '../canvas/canvasPen.ts';
import { type Pane, Surface } from '../canvas/surface.ts';
import type { Background } from './background.ts';
import type { PictureUpdate } from './currentPicture.ts';
import type { Excerpt, MapPicture } from './mapPicture.ts';
import { visibleArea } from './sight.ts';

interface Shown {
  readonly picture: MapPicture;
  readonly view: PenView;
}

/** A picture that is being drawn on the spare surface, one slice per frame. */
interface PictureDraft extends Shown {
  /** The index of the drawable to continue with. */
  next: number;
  /** The drawables of the picture when the draft was begun. */
  readonly drawables: MapPicture['drawables'];
  /** The areas that have changed since then, in map units. */
  readonly changed: Rect[];
  /** How long it has taken so far, in milliseconds. */
  spent: number;
}

/**
 * How long one frame may work on a draft, in milliseconds; the browser then takes several times as long to paint it. Large
 * maps get short slices while the view moves, and longer ones when it rests or when a new look is awaited.
 */
const SLICE = { ordinary: 12, moving: 2, resting: 5, awaited: 8 };
/**
 * How many drafts in a row may be replaced by a newer one before they are shown. Then one is drawn at once: a map that changes
 * all the time would otherwise never be updated on the screen.
 */
const MAX_UNSEEN = 3;
/** A map that takes less time than this, in milliseconds, is drawn in one go, and so is sharp in every frame. */
const ORDINARY_COST = 6;

/**
 * Keeps the drawn items on a transparent surface, and decides what of it must be redrawn: all, the changed areas, or only the
 * strips that a moved view uncovers. A zoomed view shows the old picture, scaled, until the sharp one is ready.
 */
export class ItemsLayer {
  /**
   * The surface that is shown, and a spare one. A moved picture is copied to the spare one, since copying a surface onto itself
   * is several times slower, and drafts are drawn there.
   */
  #surfaces: readonly [Surface, Surface] | undefined;
  #pane: Pane | undefined;
  #shown: Shown | undefined;
  #draft: PictureDraft | undefined;
  /** How many drafts have been replaced since one was last shown. */
  #unseen = 0;
  /** How long the last two drafts of a zoomed view took, in milliseconds: the browser may have been busy during one. */
  #costs: readonly [number, number] = [0, 0];
  /** The view of the last frame. */
  #view: PenView | undefined;
  /** The background that belongs to the look of the items on the surface. */
  background: Background | undefined;
  /** The view at which a running animation will end. */
  goal: PenView | undefined;
  #clock = pageClock;
  #frameStart = 0;

  /** Whether a draft is under way, so that the next frame must continue it. */
  get isUnfinished(): boolean {
    return this.#draft !== undefined;
  }

  /** Called when a frame begins: what it does before it draws the items also takes some of its time. */
  startFrame(clock: Clock): void {
    this.#clock = clock;
    this.#frameStart = clock.now();
  }

  /** Frees the surfaces; the next frame makes new ones. */
  release(): void {
    for (const { canvas } of this.#surfaces ?? []) canvas.width = canvas.height = 0;
    this.#surfaces = undefined;
    this.#shown = undefined;
    this.#draft = undefined;
  }

  /**
   * If the whole map looks different, draws it as a draft, which may take several frames. Returns undefined until that is
   * complete: the old look then has to stay, so that people never see half a map.
   */
  drawDraft(renewed: PictureUpdate, view: PenView, pane: Pane): PictureUpdate | undefined {
    const { picture, areas } = renewed;
    const shown = this.#shown;
    if (!shown || this.#pane !== pane || shown.picture === picture) return renewed;
    if (!scaleBetween(shown.view, view, pane)) return renewed;
    const begun = this.#draft;
    const goesOn = begun?.picture === picture && begun.drawables === picture.drawables && areas !== undefined;
    if (goesOn) begun.changed.push(...areas);
    else if (begun && ++this.#unseen > MAX_UNSEEN) return renewed;
    const draft = goesOn ? begun : newDraft(picture, view);
    this.#draft = draft;
    // The first slice counts from the start of the frame, as finding the changes may already have taken all its time.
    const isReady = goesOn
      ? this.#continueDraft(SLICE.awaited)
      : this.#continueDraft(SLICE.ordinary, this.#frameStart);
    if (!isReady) return undefined;
    this.#drawSharp({ picture, areas: draft.changed }, draft.view);
    return { picture, areas: [] };
  }

  isLastView({ matrix }: PenView): boolean {
    return this.#view?.matrix.equals(matrix) ?? false;
  }

  /**
   * Draws the items on top of what the pen has drawn: with their new look, or without `ready` with the old one. The view has to
   * be at whole surface pixels (see `atWholePixels`).
   */
  draw(pen: CanvasPen, ready: PictureUpdate | undefined, view: PenView, pane: Pane): void {
    const old = this.#shown;
    const scaling = ready ? this.#renew(ready, view, pane) : old && scaleBetween(old.view, view, pane);
    this.#view = view;
    if (this.#surfaces) pen.layer(this.#surfaces[0].canvas, scaling);
    else ready?.picture.draw(pen, visibleArea(view.matrix, pane));
  }

  /** Updates the surface. Returns the matrix by which it has to be scaled as long as it isn't sharp. */
  #renew({ picture, areas }: PictureUpdate, view: PenView, pane: Pane): Matrix | undefined {
    if (!this.#surfacesFor(pane)) return undefined;
    const isSame = this.#shown?.picture === picture && areas?.length === 0;
    const scaling = isSame ? this.#sharpen(view, pane) : undefined;
    if (scaling) return scaling;
    this.#draft = undefined;
    this.#drawSharp({ picture, areas }, view);
    return undefined;
  }

  /**
   * Continues the sharp picture of a zoomed or rotated view. Until that is ready, returns the matrix that scales the old one. A
   * draft is finished even if the view has changed again meanwhile: a long zoom would otherwise show nothing new before its end.
   * If an animation zooms out, the draft shows its final view, since any other picture would soon be too small for the window.
   */
  #sharpen(view: PenView, pane: Pane): Matrix | undefined {
    const isResting = this.isLastView(view);
    while (this.#surfaces && this.#shown && !shiftBetween(this.#shown.view, view)) {
      const { picture, view: before } = this.#shown;
      const scaling = scaleBetween(before, view, pane);
      if (!scaling) return undefined;
      const goal = this.#goalOutwards(view, pane);
      if (goal?.matrix.equals(before.matrix)) return scaling;
      this.#draft ??= newDraft(picture, view);
      const draft = this.#draft;
      const slow = goal ? SLICE.awaited : isResting ? SLICE.resting : SLICE.moving;
      const slice = Math.min(...this.#costs) < ORDINARY_COST ? SLICE.ordinary : slow;
      if (!this.#continueDraft(slice)) {
        if (goal && !goal.matrix.equals(draft.view.matrix)) this.#draft = newDraft(picture, goal);
        return scaling;
      }
      this.#costs = [this.#costs[1], draft.spent];
      if (draft.view === view) break;
    }
    return undefined;
  }

  #goalOutwards({ matrix }: PenView, pane: Pane): PenView | undefined {
    const { goal } = this;
    const isWider = goal && visibleArea(goal.matrix, pane).width > visibleArea(matrix, pane).width;
    return isWider ? goal : undefined;
  }

  /**
   * Works on the draft until `slice` milliseconds after `since`, and swaps the surfaces when it is complete. Returns true if
   * nothing is left to draw.
   */
  #continueDraft(slice: number, since = this.#clock.now()): boolean {
    const draft = this.#draft;
    if (!this.#surfaces || !draft) return true;
    const [shown, remaining] = this.#surfaces;
    const clock = this.#clock;
    const start = clock.now();
    const next = drawArea(
      remaining,
      wholeOf(remaining),
      draft,
      draft.next,
      () => clock.now() - since < slice,
    );
    draft.spent += clock.now() - start;
    draft.next = next ?? 0;
    if (next !== undefined) return false;
    this.#surfaces = [remaining, shown];
    this.#shown = draft;
    this.#draft = undefined;
    this.#unseen = 0;
    return true;
  }

  #drawSharp({ picture, areas }: PictureUpdate, view: PenView): void {
    const surfaces = this.#surfaces;
    if (!surfaces) return;
    const fullArea = wholeOf(surfaces[0]);
    const { width, height } = fullArea;
    const shift = this.#shown?.picture === picture ? shiftBetween(this.#shown.view, view) : undefined;
    const changed = areas && shift && areasOnSurface(fullArea, areas, view);
    if (!changed || Math.abs(shift.x) >= width || Math.abs(shift.y) >= height) {
      drawArea(surfaces[0], fullArea, { picture, view });
    } else {
      const surface =
        shift.x === 0 && shift.y === 0 ? surfaces[0] : this.#move(surfaces, shift, picture, view);
      for (const area of changed) {
        drawArea(surface, area, { picture: picture.excerpt(mapAreaOf(area, view)), view });
      }
    }
    this.#shown = { picture, view };
    this.#unseen = 0;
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
      // Without a surface of their own, the items are drawn directly in every frame.
      return undefined;
    }
  }

  #move(
    [from, to]: readonly [Surface, Surface],
    { x, y }: Shift,
    picture: MapPicture,
    view: PenView,
  ): Surface {
    const { context } = to.pen;
    const { width, height } = to.canvas;
    context.resetTransform();
    context.globalAlpha = 1;
    // Faster than the operation "copy", for which some browsers need more than a frame.
    context.clearRect(0, 0, width, height);
    // Some graphics processors blend neighbouring pixels even here, and many moves would add up to a blur.
    context.imageSmoothingEnabled = false;
    context.drawImage(from.canvas, x, y);
    context.imageSmoothingEnabled = true;
    const uncover = (strip: Rect) =>
      drawArea(to, strip, { picture: picture.excerpt(mapAreaOf(strip, view)), view });
    if (x !== 0) uncover(new Rect(x > 0 ? 0 : width + x, 0, Math.abs(x), height));
    if (y !== 0) uncover(new Rect(0, y > 0 ? 0 : height + y, width, Math.abs(y)));
    this.#surfaces = [to, from];
    return to;
  }
}

const newDraft = (picture: MapPicture, view: PenView): PictureDraft => ({
  picture,
  view,
  drawables: picture.drawables,
  next: 0,
  changed: [],
  spent: 0,
});

function newSurface(pane: Pane): Surface {
  const surface = new Surface(document.createElement('canvas'));
  surface.resize(pane);
  // Browsers allocate a canvas when it is first drawn on, which takes half a frame: better now than when the map first moves.
  surface.pen.context.clearRect(0, 0, 1, 1);
  return surface;
}

const wholeOf = ({ canvas: { width, height } }: Surface) => new Rect(0, 0, width, height);

/** An offset in surface pixels. */
interface Shift {
  readonly x: number;
  readonly y: number;
}

/** How far the picture has moved from one view to another; undefined if more than its place is different. */
function shiftBetween(before: PenView, now: PenView): Shift | undefined {
  const [a, b] = [before.matrix, now.matrix];
  const isSame = a.m11 === b.m11 && a.m12 === b.m12 && a.m21 === b.m21 && a.m22 === b.m22;
  if (!isSame || (before.shadow === undefined) !== (now.shadow === undefined)) return undefined;
  return {
    x: Math.round((b.offsetX - a.offsetX) * now.ratio),
    y: Math.round((b.offsetY - a.offsetY) * now.ratio),
  };
}

/**
 * The matrix that moves and scales the picture of one view to fit another. Undefined if the two views show no common area of
 * the map, or if the first one can't be inverted, which happens in the middle of a half turn.
 */
function scaleBetween(before: PenView, now: PenView, pane: Pane): Matrix | undefined {
  const isInSight = visibleArea(before.matrix, pane).isIntersecting(visibleArea(now.matrix, pane));
  if (!isInSight || !before.matrix.hasInverse) return undefined;
  return before.matrix.getCopy().invert().append(now.matrix);
}

/** If the changed areas cover more than this share of the surface, all of it is redrawn. */
const MAX_REDRAWN = 0.6;
/** Two areas are merged if the box around both exceeds their total size by at most this share of the smaller one. */
const MAX_GROWTH = 0.6;

/** How far selection marks may reach beyond the area of their item, in page pixels. Their width doesn't shrink with the map. */
const MARK_MARGIN = 5;

/** Where the surface shows these areas of the map, in whole surface pixels; undefined if they cover most of it. */
function areasOnSurface(
  fullArea: Rect,
  mapAreas: readonly Rect[],
  { matrix, ratio }: PenView,
): Rect[] | undefined {
  const areas: Rect[] = [];
  const margin = Math.ceil(MARK_MARGIN * ratio);
  for (const mapArea of mapAreas) {
    const corners = mapArea.corners.map((point) => matrix.transform(point).times(ratio));
    const { left, top, right, bottom } = Rect.around(...corners);
    const [x, y] = [Math.max(0, Math.floor(left) - margin), Math.max(0, Math.floor(top) - margin)];
    const width = Math.min(fullArea.right, Math.ceil(right) + margin) - x;
    const height = Math.min(fullArea.bottom, Math.ceil(bottom) + margin) - y;
    if (width > 0 && height > 0) addArea(areas, new Rect(x, y, width, height));
  }
  const covered = areas.reduce((sum, area) => sum + sizeOf(area), 0);
  return covered > MAX_REDRAWN * sizeOf(fullArea) ? undefined : areas;
}

const sizeOf = ({ width, height }: Rect) => width * height;

function addArea(areas: Rect[], added: Rect): void {
  for (const [i, other] of areas.entries()) {
    const both = other.getCopy();
    both.include(added);
    const [size, otherSize] = [sizeOf(added), sizeOf(other)];
    // Compared with the larger area, the pieces along a slanting line would all merge, up to the box around the whole line.
    if (sizeOf(both) > size + otherSize + MAX_GROWTH * Math.min(size, otherSize)) continue;
    areas.splice(i, 1);
    // The merged area may now be close to earlier ones.
    addArea(areas, both);
    return;
  }
  areas.push(added);
}

/**
 * How far the clip reaches beyond a redrawn area, in surface pixels. Browsers leave out a text whose outline only touches the
 * clip, although its letters, which are fitted to whole pixels, may reach a pixel further. They round the clip up when they
 * test that, but draw nothing on so thin an edge.
 */
const CLIP_MARGIN = 1 / 1024;

/**
 * Redraws an area of the surface, given in whole surface pixels. Starts at the drawable of the picture with index `from`, and
 * returns the index to continue with if there was no more time.
 */
function drawArea(
  { pen }: Surface,
  area: Rect,
  { picture, view }: { picture: Excerpt; view: PenView },
  from = 0,
  hasTime = () => true,
): number | undefined {
  const { context } = pen;
  const { left, top, width, height } = area;
  context.save();
  context.resetTransform();
  context.beginPath();
  context.rect(left - CLIP_MARGIN, top - CLIP_MARGIN, width + 2 * CLIP_MARGIN, height + 2 * CLIP_MARGIN);
  context.clip();
  if (from === 0) context.clearRect(left, top, width, height);
  pen.begin(view);
  const next = picture.drawFrom(from, pen, mapAreaOf(area, view), hasTime);
  context.restore();
  return next;
}

/** The area of the map from which something can reach into an area of the surface. */
function mapAreaOf({ left, top, width, height }: Rect, { matrix, ratio }: PenView): Rect {
  const moved = matrix.getCopy().translate(MARK_MARGIN - left / ratio, MARK_MARGIN - top / ratio);
  return visibleArea(moved, {
    width: width / ratio + 2 * MARK_MARGIN,
    height: height / ratio + 2 * MARK_MARGIN,
  });
}

/** The nearest view whose origin is at whole surface pixels, so that its picture stays sharp when it is moved. */
export function atWholePixels(matrix: Matrix, ratio: number): Matrix {
  const { offsetX, offsetY } = matrix;
  const [x, y] = [Math.round(offsetX * ratio) / ratio, Math.round(offsetY * ratio) / ratio];
  return matrix.getCopy().translate(x - offsetX, y - offsetY);
}
