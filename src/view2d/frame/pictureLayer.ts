import { differenceOf } from '../../foundation/difference.ts';
import type { Rect } from '../../foundation/geometry/rect.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { Part, Parts } from './pictureParts.ts';

/** Parts that are drawn one after the other are mostly close together, so they are searched in groups of this size. */
const GROUP_SIZE = 20;

/** A few successive parts. They are searched one by one only if the area around them all is hit. */
export class Group {
  #area: Rect | undefined;

  constructor(readonly parts: readonly Part[]) {
    for (const part of parts) part.group = this;
  }

  /** Called when one of the parts has a new area. */
  growTo(area: Rect): void {
    this.#area?.include(area);
  }

  partsIn(area: Rect): readonly Part[] {
    this.#area ??= areaAround(this.parts);
    if (!this.#area?.isIntersecting(area)) return [];
    return this.parts.filter((part) => part.area.isIntersecting(area));
  }
}

function areaAround(parts: readonly Part[]): Rect | undefined {
  const area = parts[0]?.area.getCopy();
  for (const part of parts) area?.include(part.area);
  return area;
}

function inGroups(parts: readonly Part[]): Group[] {
  const groups: Group[] = [];
  for (let i = 0; i < parts.length; i += GROUP_SIZE) groups.push(new Group(parts.slice(i, i + GROUP_SIZE)));
  return groups;
}

/** The parts of one layer of the picture, in drawing order. When some are added or removed, the other groups stay. */
export class Layer<T extends MapItem> {
  #items: readonly T[] = [];
  readonly #groups: Group[] = [];

  constructor(private readonly kind: Parts<T>) {}

  get parts(): readonly Part[] {
    return this.#groups.flatMap(({ parts }) => parts);
  }

  partsIn(area: Rect): readonly Part[] {
    return this.#groups.flatMap((group) => group.partsIn(area));
  }

  /** Sets the items in their new drawing order. Returns the parts that were added or removed. */
  arrange(items: readonly T[]): Part[] {
    const { start, ends } = differenceOf(this.#items, items);
    const come = items.slice(start, ends[1]).map((item) => this.kind.of(item));
    const gone = new Set(this.#replace(start, ends[0], come));
    this.#items = items;
    const isNew = (part: Part) => !gone.delete(part);
    return [...come.filter(isNew), ...gone];
  }

  /** Replaces the parts from index `start` to `end` by others, and returns them. Only their groups are rebuilt. */
  #replace(start: number, end: number, by: readonly Part[]): readonly Part[] {
    const groups = this.#groups;
    const sizeOf = (index: number) => groups[index]?.parts.length ?? 0;
    // The groups from `first` to `last` hold these parts. The other two are the numbers of parts before and up to them.
    let first = 0;
    let before = 0;
    while (before + sizeOf(first) < start) before += sizeOf(first++);
    let last = first;
    let after = before;
    while (after < end) after += sizeOf(last++);
    const parts = groups.slice(first, last).flatMap((group) => group.parts);
    const replaced = parts.slice(start - before, end - before);
    const now = [...parts.slice(0, start - before), ...by, ...parts.slice(end - before)];
    groups.splice(first, last - first, ...inGroups(now));
    return replaced;
  }
}
