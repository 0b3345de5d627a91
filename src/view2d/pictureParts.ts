import type { RectF } from '../foundation/rect.ts';
import type { MapItem } from '../model/live/item.ts';
import type { IAlphaville } from '../presentation/liveliness/fades.ts';
import type { CanvasPen } from './canvasPen.ts';
import type { Group } from './layer.ts';
import type { Pen } from './pen.ts';
import { Sketch } from './sketch.ts';

/** Draws one item, or its tie. */
export class Part<T extends MapItem = MapItem> {
  /** Grows with the part. */
  group: Group | undefined;
  strength = 1;
  /** What the figure was made from when it was drawn; none before that. */
  madeFrom: unknown;
  readonly #item: T;
  readonly #look: Look<T>;
  #area: RectF | undefined;
  #sketch: Sketch | undefined;
  #isDrawn = false;

  constructor(item: T, look: Look<T>) {
    this.#item = item;
    this.#look = look;
  }

  /** Thousands of parts may be made in a frame: where each lies is found out when it is asked for. */
  get area(): RectF {
    this.#area ??= this.#look.area(this.#item);
    return this.#area;
  }

  /** Where something is to be seen of it: a line fills little of its area. */
  get areas(): readonly RectF[] {
    return this.#look.areas?.(this.#item, this.madeFrom) ?? [this.area];
  }

  /** The item looks otherwise now. */
  renew(): void {
    this.#area = undefined;
    this.group?.growTo(this.area);
    this.madeFrom = undefined;
    this.#sketch = undefined;
    this.#isDrawn = false;
  }

  /** The second time it remembers how, and from then on the item is not asked any more. */
  draw(pen: CanvasPen, castsShadows: boolean, seen: RectF): void {
    if (!canBeSeen(this.#item)) return;
    pen.setStrength(this.strength);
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

  #makeSketch(castsShadows: boolean): Sketch {
    const sketch = new Sketch(castsShadows);
    this.#look.draw(sketch, this.#item);
    return sketch;
  }
}

/** Where items of one kind are seen, and what draws them. */
export interface Look<T> {
  area(item: T): RectF;
  /** The same in smaller pieces, of what it was made from when it was drawn. */
  areas?(item: T, madeFrom: unknown): readonly RectF[];
  draw(pen: Pen, item: T): void;
  /** Draws less, and says so, where all that is seen lies well inside the item. */
  drawInside?(pen: Pen, item: T, seen: RectF): boolean;
  madeFrom?(item: T): unknown;
}

/** The parts of one kind, each made when it is first needed, and kept as long as somebody knows the item. */
export class Parts<T extends MapItem> {
  readonly #parts = new WeakMap<T, Part>();

  constructor(private readonly look: Look<T>) {}

  of(item: T): Part {
    const part = this.#parts.get(item) ?? new Part(item, this.look);
    this.#parts.set(item, part);
    return part;
  }

  known(item: T): Part | undefined {
    return this.#parts.get(item);
  }
}

/** While the map is built again, most of it waits for its turn. */
const canBeSeen = ({ alphas }: IAlphaville) => alphas.length === 0 || alphas.some((alpha) => alpha !== 0);
