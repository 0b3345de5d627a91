import {
  animateMatrix,
  type MatrixValues,
  resetAt,
  rotatedAt,
  scaledAndMoved,
  scaledAt,
  skewed,
  valuesOf,
} from '../animation/viewMatrix.ts';
import type { Matrix } from '../foundation/geometry/matrix.ts';
import {
  type MapPoint,
  type PagePoint,
  Point,
  Size,
  type SurfacePoint,
} from '../foundation/geometry/point.ts';
import { Rect } from '../foundation/geometry/rect.ts';
import { Thickness } from '../foundation/geometry/thickness.ts';
import { random } from '../foundation/random.ts';
import { mapExtent } from '../model/live/hitTests.ts';
import type { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import type { MapChange } from '../model/live/mapJournal.ts';
import type { MapViewport } from '../model/live/ports.ts';
import type { Pane } from './canvas/surface.ts';
import {
  boxOnPage,
  isWithin,
  matrixInto,
  matrixToBoth,
  matrixToFit,
  matrixToOpen,
  offsetInto,
  offsetToUncover,
  panStep,
  visibleArea,
} from './frame/sight.ts';

/** One step of the wheel or of a zoom button. */
const ZOOM_STEP = 1.1;
/** How many steps the view can be zoomed from its natural size, in or out. */
const MAX_STEPS = 10;
/** The limits for zooming with two fingers, which are a little narrower. */
const PINCH_SCALES = { least: 0.42684, most: 2.34371 };

/** Half of the page's text box, in page pixels. */
const HALF_TEXT_BOX = new Point(130, 40);
/** The room that the page's text box needs around the middle of a text, in page pixels. */
const TEXT_MARGIN = 48;
/** The edges of the window that a topic brought into view stays clear of, because of the page's tools. In page pixels. */
const SIGHT_MARGIN = new Thickness(84, 72, 84, 72);
/** In a small window, a topic brought into view stays this far inside the part that the tools leave free. In page pixels. */
const FREE_MARGIN = 12;
/** How long the animations of the view take, in milliseconds. */
const GLIDE = { short: 250, long: 1000, turn: 2000 };

/** How the view was moved when a new map style changed the sizes of the topics. */
interface MoveForStyles {
  readonly from: Matrix;
  readonly to: Matrix;
  /** The topics that were in view before, and the area of the page where they have to stay. */
  readonly topics: readonly Topic[];
  readonly sight: Rect;
}

/** The view of one map. Pans, zooms, rotates and skews it, at once or by an animation. */
export class Viewport implements MapViewport {
  readonly #map: MindMap;
  readonly #pane: () => Pane;
  /** From map units to page pixels. Replaced at every change, never changed itself. */
  #matrix: Matrix;
  #values: MatrixValues;
  /** The inverse of the matrix, cached until the next change, since each move of the pointer needs it. */
  #inverse: Matrix | undefined;
  /** The matrix at which a running animation will end. */
  #goal: Matrix | undefined;
  /** The `freeMiddle` to which the view was last adapted. */
  #restingOrigin: PagePoint;
  #pinch: { matrix: Matrix; scale: number; center: MapPoint };
  /** The matrix that was chosen when the map was opened. As long as it is the current one, the view hasn't been moved. */
  #openedView: Matrix | undefined;
  /** The views before and after making room for a text box or a panel. */
  #moveForPanel: { from: Matrix; to: Matrix } | undefined;
  /** Undefined again as soon as this user changes something other than the style. */
  #moveForStyles: MoveForStyles | undefined;

  /**
   * The map's origin starts in the middle. For users who want less motion the view jumps instead of gliding. `freeArea` is the
   * part of a small window that the page's tools leave free.
   */
  constructor(
    map: MindMap,
    pane: () => Pane,
    readonly wantsLessMotion = () => false,
    private readonly freeArea: () => Rect | null = () => null,
  ) {
    this.#map = map;
    this.#pane = pane;
    this.#restingOrigin = this.freeMiddle;
    this.#matrix = resetAt(this.#restingOrigin, new Point());
    this.#values = valuesOf(this.#matrix);
    this.#pinch = { matrix: this.#matrix, scale: 1, center: new Point() };
  }

  get matrix(): Readonly<Matrix> {
    return this.#matrix;
  }

  get goal(): Matrix | undefined {
    return this.#goal;
  }

  /** The matrix when a running animation has ended. */
  get #finalMatrix(): Matrix {
    return this.#goal ?? this.#matrix;
  }

  getCurrentMatrix(): Matrix {
    return this.#matrix.getCopy();
  }

  /** The matrix split into translation, scale and rotation. */
  get values(): Readonly<MatrixValues> {
    return this.#values;
  }

  get scale(): number {
    return meanScale(this.#values);
  }

  /** By how many steps the view is zoomed from its natural size. */
  get currentZoom(): number {
    return zoomStepOf(this.#values);
  }

  /** Surface pixels for each page pixel. */
  get ratio(): number {
    return this.#pane().ratio;
  }

  get windowSize(): Size {
    const { width, height } = this.#pane();
    return new Size(width, height);
  }

  /** Where the map's origin is as long as the view hasn't been moved: the middle of the free part of the window. */
  get freeMiddle(): PagePoint {
    return this.#free.getCenter();
  }

  /** The `freeMiddle` to which the view was last adapted. Frames use this one, as it needn't measure the page. */
  get restingOrigin(): PagePoint {
    return this.#restingOrigin;
  }

  get #free(): Rect {
    return this.freeArea() ?? Rect.at(new Point(), this.windowSize);
  }

  /** The area of the page where something is clearly visible: not under the page's tools, nor at the very edge. */
  get #sight(): Rect {
    return (
      this.freeArea()?.shrunkBy(FREE_MARGIN) ?? Rect.at(new Point(), this.windowSize).shrunkBy(SIGHT_MARGIN)
    );
  }

  /** The point of the map that is at `freeMiddle`. */
  get center(): MapPoint {
    return this.#mapFromPage(this.freeMiddle);
  }

  /** The box around what the window shows of the map. */
  get visibleArea(): Rect {
    return visibleArea(this.#matrix, this.#pane());
  }

  pageFromMap(point: MapPoint): PagePoint {
    return this.#matrix.transform(point);
  }

  mapFromSurface(point: SurfacePoint): MapPoint {
    this.#inverse ??= this.getCurrentMatrix().invert();
    return this.#inverse.transform(point.dividedBy(this.#pane().ratio));
  }

  #mapFromPage(point: PagePoint, matrix = this.#matrix): MapPoint {
    return matrix.getCopy().invert().transform(point);
  }

  /** The view's matrix, with a point of the map as its origin when one is given. */
  buildTransform(origin?: MapPoint | null): Matrix {
    const matrix = this.getCurrentMatrix();
    return origin ? matrix.translate(-origin.x, -origin.y) : matrix;
  }

  randomVisiblePoint(): MapPoint {
    this.#map.ports.frames.animation.endUnlessForShow();
    const { left, top, width, height } = this.visibleArea;
    const within = (start: number, length: number) => start + length * (0.05 + 0.9 * random.next());
    return new Point(within(left, width), within(top, height));
  }

  /** Sets the view at once. For animations that control it themselves. */
  setMatrix(matrix: Matrix): void {
    this.#matrix = matrix.getCopy();
    this.#inverse = undefined;
    this.#values = valuesOf(matrix);
    this.#map.ports.frames.needsRenderOfView();
  }

  /** Moves what is shown by an offset on the map. */
  panMap(offset: MapPoint): void {
    this.#stopGliding();
    this.setMatrix(this.getCurrentMatrix().translatePrepend(offset.x, offset.y));
  }

  /** Positive steps enlarge; the point stays where it is on screen. */
  zoomMap(steps: number, at: MapPoint): void {
    this.#stopGliding();
    this.setMatrix(zoomed(this.#matrix, steps, at));
  }

  zoomMapAnimate(steps: number, at: MapPoint): void {
    this.#glideTo((from) => zoomed(from, steps, at), GLIDE.short);
  }

  zoomAtMiddle(steps: number): void {
    this.zoomMapAnimate(steps, this.visibleArea.getCenter());
  }

  /** Called at each press: remembers the view, in case two fingers begin to zoom from here. */
  zoomMapRemember(center: MapPoint): void {
    this.#pinch = { matrix: this.#matrix, scale: this.scale, center: center.getCopy() };
  }

  /** `factor` is how much further apart the fingers are than at the beginning. */
  zoomMapPinch(factor: number): void {
    this.#stopGliding();
    const { matrix, scale, center } = this.#pinch;
    const wanted = clampFrom(factor * scale, PINCH_SCALES.least, PINCH_SCALES.most, scale);
    this.setMatrix(scaledAt(matrix, center, wanted / scale));
  }

  /** Pans the map if a drag is near an edge of the window. Returns how far the map has moved. */
  panNearEdge(point: SurfacePoint): MapPoint {
    const { width, height, ratio } = this.#pane();
    const step = new Point(panStep(point.x / ratio, width), panStep(point.y / ratio, height));
    if (step.length === 0) return step;
    // Converts the direction in the window to that on the map, which may be rotated.
    const offset = this.#mapFromPage(step.times(this.scale)).minus(this.#mapFromPage(new Point()));
    this.panMap(offset);
    return offset;
  }

  /** Moves a text to where native hosts expect it. Returns where the middle of its item will be on the page. */
  panToText(textPoint: MapPoint, middle: MapPoint): PagePoint {
    this.#glideForText(textPoint, this.windowSize.toPoint().dividedBy(2).minus(HALF_TEXT_BOX));
    return this.#finalMatrix.transform(middle);
  }

  /**
   * Moves the view just as far as the page's text box needs to open over a text. Returns where the text will be on the page. A
   * keyboard on the screen covers the lower half.
   */
  makeRoomForText(text: MapPoint, hasScreenKeyboard: boolean): PagePoint {
    const place = this.#finalMatrix.transform(text);
    const { width, height } = this.windowSize;
    const free = new Rect(0, 0, width, hasScreenKeyboard ? height / 2 : height).shrunkBy(TEXT_MARGIN);
    const offset = offsetInto(new Rect(place.x, place.y, 0, 0), free);
    if (offset.length > 0) this.#glideForText(text, place.plus(offset));
    return place.plus(offset);
  }

  #glideForText(text: MapPoint, place: PagePoint): void {
    this.#remembering(() => this.#glideTo((before) => this.#panned(before, text, place), GLIDE.short));
  }

  /** Remembers the view before an animation for `panMapBack`; after several in a row, the view before the first one. */
  #remembering(glide: () => void): void {
    const before = this.#finalMatrix;
    const from = this.#moveForPanel?.to.equals(before) ? this.#moveForPanel.from : before;
    glide();
    this.#moveForPanel = { from, to: this.#finalMatrix };
  }

  /**
   * Returns to the view before making room for a text box or a panel, unless the view was moved since, or `seen` would be
   * outside the window then. Returns whether it does.
   */
  panMapBack(seen: MapPoint): boolean {
    const away = this.#moveForPanel;
    this.#moveForPanel = undefined;
    if (!away?.to.equals(this.#finalMatrix) || away.from.equals(away.to)) return false;
    if (!Rect.at(new Point(), this.windowSize).contains(away.from.transform(seen))) return false;
    this.#glideTo(() => away.from, GLIDE.short);
    return true;
  }

  /**
   * Moves the view just as far as necessary to show an area of the map, with some room around it. In a small window, may also
   * zoom out, so that `owner` stays in view: the item to which the area belongs.
   */
  bringIntoSight(area: Rect, owner?: Rect): void {
    const offset = offsetInto(this.#areaOnPage(area), this.#sight);
    if (offset.length === 0) return;
    const view = this.#finalMatrix;
    const both = owner && this.freeArea() && matrixToBoth(view, area, owner, this.#sight);
    if (both) this.#glideTo(() => both, GLIDE.short);
    else this.#glideBy(area.topLeft, offset);
  }

  /** For topics that the user has not pointed at: they may be outside the window. */
  bringTopicIntoSight({ box, parentTopic }: Topic): void {
    this.bringIntoSight(box.rect, parentTopic?.box.rect);
  }

  /**
   * Called after changes of the map. A new style changes the sizes of all topics: those that were in view stay there. If the user
   * tries several styles in a row, the view before the first one counts, so that it comes back with the old sizes.
   */
  keepInSight({ boxes, cause, notes }: MapChange): void {
    const { mapStyles = this.#map.mapStyles } = notes.formerFieldsOf<MindMap>(this.#map);
    if (mapStyles === this.#map.mapStyles) {
      if (cause !== 'sync') this.#moveForStyles = undefined;
      return;
    }
    const view = this.#finalMatrix;
    const tried = this.#moveForStyles?.to.equals(view) ? this.#moveForStyles : undefined;
    const { from, topics, sight } = tried ?? { from: view, ...this.#seenBefore(boxes) };
    const [first, ...others] = topics;
    if (!first) return;
    const area = first.box.rect.getCopy();
    for (const { box } of others) area.include(box.rect);
    const to = isWithin(boxOnPage(from, area), sight) ? from : matrixInto(from, area, sight);
    this.#moveForStyles = { from, topics, sight, to };
    if (!to.equals(view)) this.#glideTo(() => to, GLIDE.short);
  }

  /** The topics that were in view with these former boxes. `sight` includes them all, even if they were at the very edge. */
  #seenBefore(boxes: MapChange['boxes']): Pick<MoveForStyles, 'topics' | 'sight'> {
    const [sight, free] = [this.#sight, this.#free];
    const topics = this.#map.topics.filter((topic) => {
      const seen = this.#areaOnPage(boxes.get(topic) ?? topic.box.rect);
      const isSeen = topic.isVisible && isWithin(seen, free);
      if (isSeen) sight.include(seen);
      return isSeen;
    });
    return { topics, sight };
  }

  /** How far something on the map would have to move to be in view. */
  offsetIntoSight(area: Rect): MapPoint {
    const view = this.#finalMatrix;
    const place = view.transform(area.topLeft).plus(offsetInto(this.#areaOnPage(area), this.#sight));
    return this.#mapFromPage(place, view).minus(area.topLeft);
  }

  /** Moves the view until an area of the map isn't covered any more by something on the page. */
  uncover(area: Rect, cover: Rect): void {
    // After a phone was turned, an earlier move to make room may have put the area outside the window.
    if (!this.#areaOnPage(area).isIntersecting(this.#free)) this.panMapBack(area.getCenter());
    const offset = offsetToUncover(this.#areaOnPage(area), this.#sight, cover, this.#free);
    if (offset.length > 0) this.#remembering(() => this.#glideBy(area.topLeft, offset));
  }

  /** Where an area of the map will be on the page when a running animation has ended. */
  #areaOnPage(area: Rect): Rect {
    return boxOnPage(this.#finalMatrix, area);
  }

  #glideBy(point: MapPoint, offset: PagePoint): void {
    if (offset.length > 0)
      this.#glideTo(
        (before) => this.#panned(before, point, before.transform(point).plus(offset)),
        GLIDE.short,
      );
  }

  /** The view `from`, moved so that a point of the map is at this place of the page. */
  #panned(from: Matrix, point: MapPoint, place: PagePoint): Matrix {
    const offset = this.#mapFromPage(place, from).minus(point);
    return from.getCopy().translatePrepend(offset.x, offset.y);
  }

  /**
   * Called when the size of the window or of the page's tools has changed, for example because a phone was turned: keeps the
   * same point of the map in the middle.
   */
  keepMiddle(): void {
    // Stopping an animation moves the view to its end.
    if (this.#goal) this.#map.ports.frames.animation.end();
    const offset = this.freeMiddle.minus(this.#restingOrigin);
    this.#restingOrigin = this.freeMiddle;
    const away = this.#moveForPanel?.to.equals(this.#matrix) ? this.#moveForPanel : undefined;
    if (offset.length > 0) this.setMatrix(this.getCurrentMatrix().translate(offset.x, offset.y));
    if (away)
      this.#moveForPanel = { from: away.from.getCopy().translate(offset.x, offset.y), to: this.#matrix };
  }

  /** Shows a point in the middle, in natural size and upright. */
  centerMapAt(point: MapPoint, onEnd?: () => void): void {
    this.#glideTo(() => resetAt(this.freeMiddle, point), GLIDE.short, onEnd);
  }

  resetMatrix(): void {
    this.#glideTo(() => resetAt(this.freeMiddle, new Point()), GLIDE.long);
  }

  /** Sets the view upright, and keeps its place and scale. */
  resetMatrixSkewRotate(): void {
    this.#glideTo((from) => scaledAndMoved(valuesOf(from)), GLIDE.long);
  }

  /** The view that shows the whole map; undefined if the current one does. */
  get matrixToAll(): Matrix | undefined {
    const corners = mapExtent(this.#map).rect.corners.map((corner) => this.#matrix.transform(corner));
    const isInSight = corners.every((corner) => this.#free.contains(corner));
    return isInSight ? undefined : this.#matrixToWhole;
  }

  /** The view that shows the whole map, clear of the page's tools. An empty map has its natural size. */
  get #matrixToWhole(): Matrix {
    const { rect, count } = mapExtent(this.#map);
    if (count === 0) return resetAt(this.freeMiddle, new Point());
    const fitted = matrixToFit(this.#map, this.#free, this.freeMiddle);
    const [seen, sight] = [boxOnPage(fitted, rect), this.#sight];
    const scale = Math.min(1, sight.width / seen.width, sight.height / seen.height);
    return scaledAt(fitted, rect.getCenter(), scale);
  }

  /** Sets the view of a map that has just been opened, unless the whole map is visible already. */
  showOpened(): void {
    const { rect, count } = mapExtent(this.#map);
    const [sight, seen] = [this.#sight, this.#areaOnPage(rect)];
    if (count > 0 && !isWithin(seen, sight)) this.setMatrix(matrixToOpen(this.#map, sight));
    this.#openedView = this.#matrix;
  }

  /** Called when a picture has loaded late, which makes its topic grow. Adapts the view only if the user hasn't done anything. */
  followPicture(): void {
    const { stack, ports } = this.#map;
    const isUntouched = this.#openedView === this.#matrix && !stack.lastStep && !ports.settings.actionDown;
    if (isUntouched) this.showOpened();
  }

  /** Shows the whole map. */
  fitWholeMap(): void {
    this.#glideTo(() => this.#matrixToWhole, GLIDE.long);
  }

  /** Turns the map counter-clockwise about the middle of the window; radians, as for the skews. */
  rotateMap(angle: number): void {
    this.#glideTo((from) => rotatedAt(from, this.#mapFromPage(this.freeMiddle, from), angle), GLIDE.turn);
  }

  skewMapX(angle: number): void {
    this.#glideTo((from) => skewed(from, angle, 0), GLIDE.turn);
  }

  skewMapY(angle: number): void {
    this.#glideTo((from) => skewed(from, 0, angle), GLIDE.turn);
  }

  /**
   * Animates the view. `target` gets the end of a running animation, so that two quick clicks move the view twice as far. Other
   * animations end at once. The view doesn't move while the user is pressing something.
   */
  #glideTo(target: (from: Matrix) => Matrix, duration: number, onEnd?: () => void): void {
    const here = this.#matrix;
    const to = target(this.#goal ?? here);
    if (this.wantsLessMotion()) {
      this.#map.ports.frames.animation.end();
      this.setMatrix(to);
      onEnd?.();
      return;
    }
    const arrive = () => {
      this.#goal = undefined;
      onEnd?.();
    };
    const show = (matrix: Matrix) => this.setMatrix(matrix);
    const { frames, settings } = this.#map.ports;
    animateMatrix(frames, here, to, show, arrive, duration, () => settings.actionDown);
    this.#goal = to;
    // Starting has ended the running animation, which has jumped to its own target.
    this.setMatrix(here);
  }

  /** Called before the user moves the view: stops a running animation of it at its current place. */
  #stopGliding(): void {
    if (!this.#goal) return;
    const here = this.#matrix;
    this.#map.ports.frames.animation.end();
    this.setMatrix(here);
  }
}

const meanScale = ({ scaleX, scaleY }: MatrixValues) => (scaleX + scaleY) / 2;
const zoomStepOf = (values: MatrixValues) => Math.log(meanScale(values)) / Math.log(ZOOM_STEP);

/** Keeps a value within limits. If the previous value was beyond one, the new one may be there too, but no further away. */
const clampFrom = (value: number, least: number, most: number, before: number) =>
  Math.min(Math.max(value, Math.min(least, before)), Math.max(most, before));

function zoomed(matrix: Matrix, steps: number, at: MapPoint): Matrix {
  const step = zoomStepOf(valuesOf(matrix));
  const next = clampFrom(step + steps, -MAX_STEPS, MAX_STEPS, step);
  return scaledAt(matrix, at, ZOOM_STEP ** (next - step));
}
