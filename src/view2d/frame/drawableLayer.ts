import { differenceOf } from '../../foundation/difference.ts';
import type { Rect } from '../../foundation/geometry/rect.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { Drawable, Drawables } from './drawables.ts';

/** Drawables that are drawn one after the other are mostly close together, so they are searched in groups of this size. */
const GROUP_SIZE = 20;

/** A few successive drawables. They are searched one by one only if the area around them all is hit. */
export class DrawableGroup {
  #area: Rect | undefined;

  constructor(readonly drawables: readonly Drawable[]) {
    for (const drawable of drawables) drawable.group = this;
  }

  /** Called when one of the drawables has a new area. */
  growTo(area: Rect): void {
    this.#area?.include(area);
  }

  drawablesIn(area: Rect): readonly Drawable[] {
    this.#area ??= areaAround(this.drawables);
    if (!this.#area?.isIntersecting(area)) return [];
    return this.drawables.filter((drawable) => drawable.area.isIntersecting(area));
  }
}

function areaAround(drawables: readonly Drawable[]): Rect | undefined {
  const area = drawables[0]?.area.getCopy();
  for (const drawable of drawables) area?.include(drawable.area);
  return area;
}

function inGroups(drawables: readonly Drawable[]): DrawableGroup[] {
  const groups: DrawableGroup[] = [];
  for (let i = 0; i < drawables.length; i += GROUP_SIZE)
    groups.push(new DrawableGroup(drawables.slice(i, i + GROUP_SIZE)));
  return groups;
}

/** The drawables of one layer of the picture, in drawing order. When some are added or removed, the other groups stay. */
export class DrawableLayer<T extends MapItem> {
  #items: readonly T[] = [];
  readonly #groups: DrawableGroup[] = [];

  constructor(private readonly kind: Drawables<T>) {}

  get drawables(): readonly Drawable[] {
    return this.#groups.flatMap(({ drawables }) => drawables);
  }

  drawablesIn(area: Rect): readonly Drawable[] {
    return this.#groups.flatMap((group) => group.drawablesIn(area));
  }

  /** Sets the items in their new drawing order. Returns the drawables that were added or removed. */
  arrange(items: readonly T[]): Drawable[] {
    const { start, ends } = differenceOf(this.#items, items);
    const come = items.slice(start, ends[1]).map((item) => this.kind.of(item));
    const gone = new Set(this.#replace(start, ends[0], come));
    this.#items = items;
    const isNew = (drawable: Drawable) => !gone.delete(drawable);
    return [...come.filter(isNew), ...gone];
  }

  /** Replaces the drawables from index `start` to `end` by others, and returns them. Only their groups are rebuilt. */
  #replace(start: number, end: number, by: readonly Drawable[]): readonly Drawable[] {
    const groups = this.#groups;
    const sizeOf = (index: number) => groups[index]?.drawables.length ?? 0;
    // The groups from `first` to `last` hold these drawables. The other two are the numbers of drawables before and up to them.
    let first = 0;
    let before = 0;
    while (before + sizeOf(first) < start) before += sizeOf(first++);
    let last = first;
    let after = before;
    while (after < end) after += sizeOf(last++);
    const drawables = groups.slice(first, last).flatMap((group) => group.drawables);
    const replaced = drawables.slice(start - before, end - before);
    const now = [...drawables.slice(0, start - before), ...by, ...drawables.slice(end - before)];
    groups.splice(first, last - first, ...inGroups(now));
    return replaced;
  }
}
