import type { Fadable } from '../../animation/fades.ts';
import type { Rect } from '../../foundation/geometry/rect.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { CanvasPen } from '../canvas/canvasPen.ts';
import type { Pen } from '../canvas/pen.ts';
import { RecordingPen } from '../canvas/recordingPen.ts';
import type { DrawableGroup } from './drawableLayer.ts';

/** Draws one item, or its tie. */
export class Drawable<T extends MapItem = MapItem, Made = unknown> {
  /** The group that contains this drawable; its area has to include the drawable's. */
  group: DrawableGroup | undefined;
  opacity = 1;
  /** The data from which the item was last drawn, to tell whether it has changed; undefined before that. */
  madeFrom: Made | undefined;
  readonly #item: T;
  readonly #look: Look<T, Made>;
  #area: Rect | undefined;
  #sketch: RecordingPen | undefined;
  #isDrawn = false;

  constructor(item: T, look: Look<T, Made>) {
    this.#item = item;
    this.#look = look;
  }

  /** The area that the item covers. Calculated when first needed, since thousands of drawables may be created in one frame. */
  get area(): Rect {
    this.#area ??= this.#look.area(this.#item);
    return this.#area;
  }

  /** The `area` in smaller pieces, as a line covers little of the box around it. */
  get areas(): readonly Rect[] {
    return this.#look.areas?.(this.#item, this.madeFrom) ?? [this.area];
  }

  /** Called when the item looks different: forgets how it was drawn. */
  renew(): void {
    this.#area = undefined;
    this.group?.growTo(this.area);
    this.madeFrom = undefined;
    this.#sketch = undefined;
    this.#isDrawn = false;
  }

  /** Draws the item. The second time, records how, and from then on repeats that without reading the item. */
  draw(pen: CanvasPen, castsShadows: boolean, seen: Rect): void {
    if (!canBeSeen(this.#item)) return;
    pen.setStrength(this.opacity);
    if (this.#look.drawInside?.(pen, this.#item, seen)) {
      this.madeFrom = this.#look.madeFrom?.(this.#item);
      return;
    }
    if (this.#isDrawn) {
      this.#sketch ??= this.#makeSketch(castsShadows);
      this.#sketch.drawAgain(pen);
    } else {
      this.#look.draw(pen, this.#item);
      this.madeFrom = this.#look.madeFrom?.(this.#item);
    }
    this.#isDrawn = true;
  }

  #makeSketch(castsShadows: boolean): RecordingPen {
    const sketch = new RecordingPen(castsShadows);
    this.#look.draw(sketch, this.#item);
    return sketch;
  }
}

/** How items of one kind are drawn, and which area they cover. */
export interface Look<T, Made = unknown> {
  area(item: T): Rect;
  /** The `area` in smaller pieces, for an item that was drawn from `madeFrom`. */
  areas?(item: T, madeFrom: Made | undefined): readonly Rect[];
  draw(pen: Pen, item: T): void;
  /** If the visible area lies completely inside the item, fills only that and returns true. */
  drawInside?(pen: Pen, item: T, seen: Rect): boolean;
  madeFrom?(item: T): Made;
}

/** The drawables for items of one kind. Each is created when first needed, and can be freed together with its item. */
export class Drawables<T extends MapItem, Made = unknown> {
  readonly #drawables = new WeakMap<T, Drawable<T, Made>>();

  constructor(private readonly look: Look<T, Made>) {}

  of(item: T): Drawable<T, Made> {
    const drawable = this.#drawables.get(item) ?? new Drawable(item, this.look);
    this.#drawables.set(item, drawable);
    return drawable;
  }

  known(item: T): Drawable<T, Made> | undefined {
    return this.#drawables.get(item);
  }
}

/** During a replay, most items are still invisible, and needn't be drawn. */
const canBeSeen = ({ opacities }: Fadable) =>
  opacities.length === 0 || opacities.some((alpha) => alpha !== 0);
