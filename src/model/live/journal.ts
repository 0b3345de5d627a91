/** What a change of the map has touched: an edit, an undo or redo, or what somebody else has changed. */
import type { Easing } from '../../foundation/easing.ts';
import type { RectF } from '../../foundation/rect.ts';
import type { Property } from '../properties/property.ts';
import type { IBalloonable, MapItem } from './item.ts';
import type { PTopic } from './items/topic.ts';

export interface CellBefore {
  readonly value: unknown;
  readonly isAutomatic: boolean;
}

/** How what a hand has thrown is seen on its way; the map has it at the place already where it lands. */
export interface Flight {
  /** Milliseconds. */
  readonly duration: number;
  readonly ease: Easing;
}

/** Everything as it was before; the map itself holds how it is now. Only what ended up different stands here. */
export interface Changes {
  /** The kind of edit. */
  readonly kind: number;
  readonly cause: 'edit' | 'undo' | 'redo' | 'others';
  readonly flight?: Flight | undefined;
  /** Also automatic values that have followed others. */
  readonly cells: ReadonlyMap<Property<unknown>, CellBefore>;
  /** Only those that somebody has set or taken back: a new map style changes tens of thousands of others. */
  readonly chosen: ReadonlyMap<Property<unknown>, CellBefore>;
  /** The boxes of topics that have moved or changed their size. */
  readonly boxes: ReadonlyMap<PTopic, RectF>;
  /** The former parents of topics that hang elsewhere now. */
  readonly parents: ReadonlyMap<PTopic, IBalloonable | null>;
  readonly created: ReadonlySet<MapItem>;
  readonly deleted: ReadonlySet<MapItem>;
  /** Items that were seen and are hidden now, or the other way round. */
  readonly hidden: ReadonlySet<MapItem>;
  readonly revealed: ReadonlySet<MapItem>;
}

/** Notes while an edit runs or a record is applied, and at no other time, as when a map opens. */
export interface Journal {
  /** What the edit under way has changed so far; of cells only those that say how much room a topic takes. */
  readonly open: Changes | undefined;
  /** Calls back when a change is complete; the result ends that. */
  onChange(listener: (changes: Changes) => void): () => void;
}
