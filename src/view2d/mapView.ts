import { wantsLessMotion } from '../foundation/browser/device.ts';
import { Point, type SurfacePoint } from '../foundation/geometry/point.ts';
import type { Rect } from '../foundation/geometry/rect.ts';
import type { Settings } from '../foundation/settings.ts';
import type { MindMap } from '../model/live/map.ts';
import { blur } from './blur.ts';
import { type Pane, Surface, watchWindow, windowPane } from './canvas/surface.ts';
import { CurrentPicture } from './frame/currentPicture.ts';
import { atWholePixels, ItemsLayer } from './frame/itemsLayer.ts';
import { drawFrame, drawOverlays } from './frame/painter.ts';
import { MapDisplay } from './mapDisplay.ts';
import { drawForPrint } from './printing.ts';
import { ToolTip } from './tooltip.ts';
import { TopicElements } from './topicElements.ts';
import type { TourVeil } from './tour/tourVeil.ts';
import { Viewport } from './viewport.ts';

/** In surface pixels. */
const BLUR_RADIUS = 20;

/** The 3D scene lies right below the map, or right above it. */
const BELOW_MAP = '1999';
const ABOVE_MAP = '2001';

interface MapViewParts {
  settings: Pick<Settings, 'useDevicePixelRatio'>;
  canvas: HTMLCanvasElement;
  /** Veils the map during the guided tour. A page may do without it, and without the 3D scene. */
  tourCanvas?: HTMLCanvasElement | null;
  canvas3D?: HTMLCanvasElement | null;
  /** The container for the topics' hidden elements (see `TopicElements`). Native hosts have none. */
  topicElements?: HTMLElement | null;
  ui: {
    /** Called when the size of the map on the page has changed: the page closes its panels and rearranges everything else. */
    resized(): void;
    /** The part of a small window that the page's tools leave free, in page pixels; null where they hardly cover the map. */
    freeArea?(): Rect | null;
  };
}

/** Shows the active map in the window. There is one view for the page, whatever map is open. */
export class MindMapView {
  readonly name = 'MindMapView';
  readonly toolTip = new ToolTip(() => this.#map?.ports.frames.needsRenderOfView());
  /** Called before the map is drawn for paper. */
  beforePrint: () => void = () => {};

  readonly #parts: MapViewParts;
  readonly #surface: Surface;
  readonly #items = new ItemsLayer();
  readonly #topicElements: TopicElements | undefined;
  readonly #viewports = new WeakMap<MindMap, Viewport>();
  readonly #displays = new WeakMap<MindMap, MapDisplay>();
  #pane: Pane;
  #map: MindMap | null = null;
  readonly #picture = new CurrentPicture();
  /** The map looks different since the topics' elements on the page were updated. */
  #isAllNew = false;
  #isBlurred = false;
  /** The canvas for printing, while the page is being printed. */
  #sheet: HTMLCanvasElement | null = null;
  #veil: TourVeil | undefined;

  constructor(parts: MapViewParts) {
    this.#parts = parts;
    this.#surface = new Surface(parts.canvas);
    this.#topicElements = parts.topicElements ? new TopicElements(parts.topicElements) : undefined;
    this.#pane = this.#fitSurfaces();
    watchWindow(() => this.onResize());
    document.fonts.addEventListener('loadingdone', () => this.redraw());
    // The page's own pictures, such as those of notes and links, may come after the map.
    window.addEventListener('load', () => this.redraw());
    document.addEventListener('visibilitychange', () => {
      if (document.hidden) this.#items.release();
    });
    window.addEventListener('beforeprint', () => {
      this.beforePrint();
      // Not all browsers report the end of a print, so the last sheet may still be there.
      this.#sheet?.remove();
      this.#sheet = this.#map && drawForPrint(this.#map);
      if (this.#sheet) parts.canvas.after(this.#sheet);
    });
    window.addEventListener('afterprint', () => this.#sheet?.remove());
  }

  /** The map that is shown. */
  get map(): MindMap | null {
    return this.#map;
  }

  get canvas(): HTMLCanvasElement {
    return this.#parts.canvas;
  }

  /** The surface of the 3D scene, which sizes it. Some pages have none. */
  get canvas3D(): HTMLCanvasElement | null {
    return this.#parts.canvas3D ?? null;
  }

  /** Surface pixels for each page pixel: events on the map count in these. */
  get ratio(): number {
    return this.#pane.ratio;
  }

  /** The middle of the window in surface pixels, like the places of events. */
  get windowCenter(): SurfacePoint {
    const { width, height, ratio } = this.#pane;
    return new Point(width, height).times(ratio / 2);
  }

  /** Width divided by height. */
  get windowAspect(): number {
    return this.#pane.width / this.#pane.height;
  }

  /** Everything on the map is drawn blurred. */
  get blurCanvas(): boolean {
    return this.#isBlurred;
  }

  set blurCanvas(isBlurred: boolean) {
    this.#isBlurred = isBlurred;
    this.#map?.ports.frames.needsRenderOfView();
  }

  /** Each map keeps its own place, zoom and rotation; a map gets its viewport when it is made. */
  viewportOf(map: MindMap): Viewport {
    const { freeArea } = this.#parts.ui;
    const viewport =
      this.#viewports.get(map) ?? new Viewport(map, () => this.#pane, wantsLessMotion, freeArea);
    this.#viewports.set(map, viewport);
    return viewport;
  }

  /** The display layer of a map, which animates its changes. */
  displayOf(map: MindMap): MapDisplay {
    const display = this.#displays.get(map) ?? new MapDisplay(map, wantsLessMotion);
    this.#displays.set(map, display);
    return display;
  }

  /** Shows this map from the next frame on. Called once it is whole, so a map that fails to load leaves no trace. */
  activate(map: MindMap): void {
    if (this.#map) this.displayOf(this.#map).endAnimations();
    this.#map = map;
    this.#items.release();
    this.displayOf(map);
    this.toolTip.hide();
    map.needsRender();
  }

  /** Draws what the frame loop asks for: one picture of the active map. */
  draw(): void {
    const map = this.#map;
    if (!map) return;
    const { pen } = this.#surface;
    const { frames, surroundings } = map.ports;
    this.#items.startFrame(surroundings.clock);
    const { ratio } = this.#pane;
    const { goal, restingOrigin } = this.viewportOf(map);
    const matrix = atWholePixels(this.viewportOf(map).getCurrentMatrix(), ratio);
    const view = { matrix, pane: this.#pane, goal: goal && atWholePixels(goal, ratio), rest: restingOrigin };
    const scale = this.viewportOf(map).scale;
    const display = this.displayOf(map);
    const known =
      frames.onlyViewMoved && !display.isAnimating ? this.#picture.unchanged(map, scale) : undefined;
    this.#isAllNew ||= !known;
    let isDrawn = false;
    display.draw((shown) => {
      const renewed = known ?? this.#picture.update(map, shown, scale);
      // Dragged topics have to follow the pointer at once.
      const mayWait = !display.isAnimating && map.overlays.draggedTopics.size === 0;
      isDrawn = drawFrame(pen, map, view, renewed, this.#items, mayWait);
      if (isDrawn) drawOverlays(pen, map, view, this.toolTip);
    });
    frames.isUnfinished = this.#items.isUnfinished;
    // Thousands of elements take longer than a frame, so that the picture comes first.
    if (isDrawn && this.#isAllNew) {
      this.#topicElements?.follow(map);
      this.#isAllNew = false;
    }
    if (isDrawn && this.#isBlurred) blur(pen.context, BLUR_RADIUS);
  }

  /** Draws everything anew, for changes that the map knows nothing of: a picture or a font has arrived. */
  redraw(): void {
    this.#picture.invalidate();
    this.#map?.needsRender();
  }

  onResize(): void {
    this.#pane = this.#fitSurfaces();
    if (this.#map) this.viewportOf(this.#map).keepMiddle();
    this.#map?.needsRender();
    this.#parts.ui.resized();
  }

  /** Lies over the whole page during the guided tour. Some pages have none. */
  get tourCanvas(): HTMLCanvasElement | null {
    return this.#parts.tourCanvas ?? null;
  }

  /** Keeps the veil of the guided tour as large as the window from now on. */
  prepareQuickTour(veil: TourVeil): void {
    this.#veil = veil;
    this.onResize();
  }

  onGoingIn2D3D(in3D: boolean): void {
    const { canvas3D } = this.#parts;
    if (canvas3D) canvas3D.style.zIndex = in3D ? ABOVE_MAP : BELOW_MAP;
    if (in3D) this.#items.release();
    this.onResize();
  }

  #fitSurfaces(): Pane {
    const pane = windowPane(this.#parts.settings);
    this.#surface.resize(pane);
    this.#veil?.resize(pane);
    return pane;
  }
}
