import type { MatrixF } from '../foundation/matrix.ts';
import { RectF } from '../foundation/rect.ts';
import { type Clock, pageClock } from '../foundation/timers.ts';
import type { Background } from './background.ts';
import type { CanvasPen, PenView } from './canvasPen.ts';
import type { Renewed } from './currentPicture.ts';
import type { Excerpt, MapPicture } from './mapPicture.ts';
import { visibleArea } from './sight.ts';
import { type Pane, Surface } from './surface.ts';

interface Shown {
  readonly picture: MapPicture;
  readonly view: PenView;
}

/** What is being drawn on the spare surface, a slice in each frame. */
interface Draft extends Shown {
  /** The part of the picture to go on with. */
  next: number;
  /** Among these, as they were when it was begun. */
  readonly parts: MapPicture['parts'];
  /** Where it has changed since then, in map units. */
  readonly changed: RectF[];
  /** How long it has taken so far, in milliseconds. */
  spent: number;
}

/**
 * How long a frame may draw on a sharper picture, in milliseconds. The browser takes several times as long to paint that.
 * Large maps go on in short slices, and in longer ones when the view rests or somebody waits for a new look.
 */
const SLICE = { ordinary: 12, moving: 2, resting: 5, awaited: 8 };
/**
 * So many new looks in a row may each give way to the next one before anybody has seen them. Then one is drawn at once: else
 * a map that changes all the time would never be seen.
 */
const MOST_UNSEEN = 3;
/** A map that took less, in milliseconds, is drawn in one go, and so is sharp in every frame. */
const ORDINARY_COST = 6;

/**
 * Keeps the drawn items on a clear surface, and decides what of it must be drawn anew: all of it, or only the strips that
 * a moved view uncovers. A zoomed view shows what there is, scaled, until the sharp picture is ready. The drawing of the
 * items knows nothing of it.
 */
export class ItemsLayer {
  /**
   * The second one takes the moved picture, since moving a surface onto itself is several times as slow, and the sharper
   * one while that is being drawn.
   */
  #surfaces: readonly [Surface, Surface] | undefined;
  #pane: Pane | undefined;
  #shown: Shown | undefined;
  #draft: Draft | undefined;
  /** So many new looks have given way to another one since the last one was seen. */
  #unseen = 0;
  /** How long the last two pictures of a zoomed view took, in milliseconds: the browser may have been busy during one. */
  #costs: readonly [number, number] = [0, 0];
  /** That of the last frame. */
  #view: PenView | undefined;
  /** What lies behind the items, for as long as they keep their look. */
  background: Background | undefined;
  /** Where a gliding view comes to rest. */
  goal: PenView | undefined;
  #clock = pageClock;
  #frameStart = 0;

  /** The last frame showed a scaled picture, and the next one goes on with the sharp one. */
  get isUnfinished(): boolean {
    return this.#draft !== undefined;
  }

  /** Whatever a frame does from now on takes some of its time, also before it draws the items. */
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
   * A map that looks otherwise everywhere, and is too large for one frame, is drawn a slice in each, beside what is shown.
   * Until that is ready there is no answer, and the old look has to stay: people never see half a map.
   */
  whenReady(renewed: Renewed, view: PenView, pane: Pane): Renewed | undefined {
    const { picture, areas } = renewed;
    const shown = this.#shown;
    if (!shown || this.#pane !== pane || shown.picture === picture) return renewed;
    if (!scaleBetween(shown.view, view, pane)) return renewed;
    const begun = this.#draft;
    const goesOn = begun?.picture === picture && begun.parts === picture.parts && areas !== undefined;
    if (goesOn) begun.changed.push(...areas);
    else if (begun && ++this.#unseen > MOST_UNSEEN) return renewed;
    const draft = goesOn ? begun : newDraft(picture, view);
    this.#draft = draft;
    // To find out what is new, and to make a picture of it, may have taken the whole of the first frame.
    const isReady = goesOn ? this.#drawOn(SLICE.awaited) : this.#drawOn(SLICE.ordinary, this.#frameStart);
    if (!isReady) return undefined;
    this.#drawSharp({ picture, areas: draft.changed }, draft.view);
    return { picture, areas: [] };
  }

  wereSeenFrom({ matrix }: PenView): boolean {
    return this.#view?.matrix.equals(matrix) ?? false;
  }

  /**
   * Lays the items over what the pen has drawn: as they are, or as they were when their new look is not ready. The view has
   * to stand at whole surface pixels.
   */
  draw(pen: CanvasPen, ready: Renewed | undefined, view: PenView, pane: Pane): void {
    const old = this.#shown;
    const scaled = ready ? this.#renew(ready, view, pane) : old && scaleBetween(old.view, view, pane);
    this.#view = view;
    if (this.#surfaces) pen.layer(this.#surfaces[0].canvas, scaled);
    else ready?.picture.draw(pen, visibleArea(view.matrix, pane));
  }

  /** Answers how what there is has to be scaled, until it is sharp. */
  #renew({ picture, areas }: Renewed, view: PenView, pane: Pane): MatrixF | undefined {
    if (!this.#surfacesFor(pane)) return undefined;
    const isSame = this.#shown?.picture === picture && areas?.length === 0;
    const scaled = isSame ? this.#sharpen(view, pane) : undefined;
    if (scaled) return scaled;
    this.#draft = undefined;
    this.#drawSharp({ picture, areas }, view);
    return undefined;
  }

  /**
   * Draws on at the sharp picture of a zoomed or turned view. Until that is ready, it answers how the present one has to be
   * scaled. A picture is finished also when the view has changed again meanwhile: else a long zoom would show nothing new before
   * its end. A fast glide outwards is drawn as it will end, since any other picture would have cut edges.
   */
  #sharpen(view: PenView, pane: Pane): MatrixF | undefined {
    const isResting = this.wereSeenFrom(view);
    while (this.#surfaces && this.#shown && !wayBetween(this.#shown.view, view)) {
      const { picture, view: before } = this.#shown;
      const scaled = scaleBetween(before, view, pane);
      if (!scaled) return undefined;
      const goal = this.#goalOutwards(view, pane);
      if (goal?.matrix.equals(before.matrix)) return scaled;
      this.#draft ??= newDraft(picture, view);
      const draft = this.#draft;
      const slow = goal ? SLICE.awaited : isResting ? SLICE.resting : SLICE.moving;
      const slice = Math.min(...this.#costs) < ORDINARY_COST ? SLICE.ordinary : slow;
      if (!this.#drawOn(slice)) {
        if (goal && !goal.matrix.equals(draft.view.matrix)) this.#draft = newDraft(picture, goal);
        return scaled;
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

  /** Draws for so many milliseconds on the spare surface. Shows that, and says so, when all is there. */
  #drawOn(slice: number, since = this.#clock.now()): boolean {
    const draft = this.#draft;
    if (!this.#surfaces || !draft) return true;
    const [shown, spare] = this.#surfaces;
    const clock = this.#clock;
    const start = clock.now();
    const next = drawPart(spare, wholeOf(spare), draft, draft.next, () => clock.now() - since < slice);
    draft.spent += clock.now() - start;
    draft.next = next ?? 0;
    if (next !== undefined) return false;
    this.#surfaces = [spare, shown];
    this.#shown = draft;
    this.#draft = undefined;
    this.#unseen = 0;
    return true;
  }

  #drawSharp({ picture, areas }: Renewed, view: PenView): void {
    const surfaces = this.#surfaces;
    if (!surfaces) return;
    const whole = wholeOf(surfaces[0]);
    const { width, height } = whole;
    const way = this.#shown?.picture === picture ? wayBetween(this.#shown.view, view) : undefined;
    const changed = areas && way && partsOf(whole, areas, view);
    if (!changed || Math.abs(way.x) >= width || Math.abs(way.y) >= height) {
      drawPart(surfaces[0], whole, { picture, view });
    } else {
      const surface = way.x === 0 && way.y === 0 ? surfaces[0] : this.#move(surfaces, way, picture, view);
      for (const part of changed) {
        drawPart(surface, part, { picture: picture.excerpt(areaOf(part, view)), view });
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
      // Without a surface of their own the items are simply drawn in every frame.
      return undefined;
    }
  }

  #move([from, to]: readonly [Surface, Surface], { x, y }: Way, picture: MapPicture, view: PenView): Surface {
    const { context } = to.pen;
    const { width, height } = to.canvas;
    context.resetTransform();
    context.globalAlpha = 1;
    context.globalCompositeOperation = 'copy';
    // Some graphics processors mix neighbours even at whole pixels, and many moves would add up to a blur.
    context.imageSmoothingEnabled = false;
    context.drawImage(from.canvas, x, y);
    context.imageSmoothingEnabled = true;
    context.globalCompositeOperation = 'source-over';
    const uncover = (strip: RectF) =>
      drawPart(to, strip, { picture: picture.excerpt(areaOf(strip, view)), view });
    if (x !== 0) uncover(new RectF(x > 0 ? 0 : width + x, 0, Math.abs(x), height));
    if (y !== 0) uncover(new RectF(0, y > 0 ? 0 : height + y, width, Math.abs(y)));
    this.#surfaces = [to, from];
    return to;
  }
}

const newDraft = (picture: MapPicture, view: PenView): Draft => ({
  picture,
  view,
  parts: picture.parts,
  next: 0,
  changed: [],
  spent: 0,
});

function newSurface(pane: Pane): Surface {
  const surface = new Surface(document.createElement('canvas'));
  surface.resize(pane);
  // Browsers take their memory when they are first drawn on, for half a frame: not in the first one that moves the map.
  surface.pen.context.clearRect(0, 0, 1, 1);
  return surface;
}

const wholeOf = ({ canvas: { width, height } }: Surface) => new RectF(0, 0, width, height);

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

/**
 * How the picture of one view has to be moved and scaled to show another. Nothing of a view that has jumped elsewhere: there
 * is nothing to show yet; nor of one that was flat in the middle of a turn.
 */
function scaleBetween(before: PenView, now: PenView, pane: Pane): MatrixF | undefined {
  const isInSight = visibleArea(before.matrix, pane).isIntersecting(visibleArea(now.matrix, pane));
  if (!isInSight || !before.matrix.hasInverse) return undefined;
  return before.matrix.getCopy().invert().append(now.matrix);
}

/** Beyond this share of the surface it is drawn as a whole. */
const MOST = 0.6;
/** Two parts are drawn as one when that covers hardly more than both: by so much of the smaller one. */
const HARDLY_MORE = 0.6;

/** However small the map is shown, marks stay as wide, and reach so far beyond the area of their item: in page pixels. */
const MARK = 5;

/** The parts of the surface that show these areas of the map, in whole surface pixels; nothing when they fill most of it. */
function partsOf(whole: RectF, areas: readonly RectF[], { matrix, ratio }: PenView): RectF[] | undefined {
  const parts: RectF[] = [];
  const margin = Math.ceil(MARK * ratio);
  for (const { allPoints } of areas) {
    const corners = allPoints.map((point) => matrix.transform(point).times(ratio));
    const { left, top, right, bottom } = RectF.around(...corners);
    const [x, y] = [Math.max(0, Math.floor(left) - margin), Math.max(0, Math.floor(top) - margin)];
    const width = Math.min(whole.right, Math.ceil(right) + margin) - x;
    const height = Math.min(whole.bottom, Math.ceil(bottom) + margin) - y;
    if (width > 0 && height > 0) addPart(parts, new RectF(x, y, width, height));
  }
  const covered = parts.reduce((sum, part) => sum + sizeOf(part), 0);
  return covered > MOST * sizeOf(whole) ? undefined : parts;
}

const sizeOf = ({ width, height }: RectF) => width * height;

function addPart(parts: RectF[], added: RectF): void {
  let part = added;
  for (let i = 0; i < parts.length; i++) {
    const other = parts[i] as RectF;
    const both = other.getCopy();
    both.union(part);
    const [size, otherSize] = [sizeOf(part), sizeOf(other)];
    // By the larger one, the first pieces of a slanting line would take in all others, and with them the box around it.
    if (sizeOf(both) > size + otherSize + HARDLY_MORE * Math.min(size, otherSize)) continue;
    parts.splice(i, 1);
    part = both;
    // It may have come near to those before.
    i = -1;
  }
  parts.push(part);
}

/**
 * Draws what lies in a part of the surface, which is given in whole surface pixels. It may go on from where it had no more
 * time before, and answers where to go on next.
 */
function drawPart(
  { pen }: Surface,
  part: RectF,
  { picture, view }: { picture: Excerpt; view: PenView },
  from = 0,
  hasTime = () => true,
): number | undefined {
  const { context } = pen;
  const { left, top, width, height } = part;
  context.save();
  context.resetTransform();
  context.beginPath();
  context.rect(left, top, width, height);
  context.clip();
  if (from === 0) context.clearRect(left, top, width, height);
  pen.begin(view);
  const next = picture.drawFrom(from, pen, areaOf(part, view), hasTime);
  context.restore();
  return next;
}

/** The area of the map from which something can reach into a part of the surface. */
function areaOf({ left, top, width, height }: RectF, { matrix, ratio }: PenView): RectF {
  const moved = matrix.getCopy().translate(MARK - left / ratio, MARK - top / ratio);
  return visibleArea(moved, { width: width / ratio + 2 * MARK, height: height / ratio + 2 * MARK });
}

/** The nearest view whose origin lies on a corner of surface pixels: one that is moved there stays sharp. */
export function atWholePixels(matrix: MatrixF, ratio: number): MatrixF {
  const { offsetX, offsetY } = matrix;
  const [x, y] = [Math.round(offsetX * ratio) / ratio, Math.round(offsetY * ratio) / ratio];
  return matrix.getCopy().translate(x - offsetX, y - offsetY);
}
