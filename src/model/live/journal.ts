/** What a change of the map has touched: an edit, an undo or redo, or what somebody else has changed. */
import type { Easing } from '../../foundation/easing.ts';
import type { Rect } from '../../foundation/geometry/rect.ts';
import type { Property } from '../properties/property.ts';
import type { MapItem, TopicHost } from './item.ts';
import type { Topic } from './items/topic.ts';

export interface CellBefore {
  readonly value: unknown;
  readonly isAutomatic: boolean;
}

/** How thrown topics are animated. In the map they already are where they will land. */
export interface Flight {
  /** Milliseconds. */
  readonly duration: number;
  readonly ease: Easing;
}

/** The state before a change, as far as it differs from the present one, which the map itself holds. */
export interface Changes {
  /** The kind of edit. */
  readonly kind: number;
  readonly cause: 'edit' | 'undo' | 'redo' | 'others';
  readonly flight?: Flight | undefined;
  /** Includes automatic values that have changed because other values did. */
  readonly cells: ReadonlyMap<Property<unknown>, CellBefore>;
  /** The `cells` without those that were automatic and still are: a new map style changes tens of thousands of them. */
  readonly chosen: ReadonlyMap<Property<unknown>, CellBefore>;
  /** The boxes of topics that have moved or changed their size. */
  readonly boxes: ReadonlyMap<Topic, Rect>;
  /** The former parents of topics that hang elsewhere now. */
  readonly parents: ReadonlyMap<Topic, TopicHost | null>;
  readonly created: ReadonlySet<MapItem>;
  readonly deleted: ReadonlySet<MapItem>;
  /** Items that were seen and are hidden now, or the other way round. */
  readonly hidden: ReadonlySet<MapItem>;
  readonly revealed: ReadonlySet<MapItem>;
}
