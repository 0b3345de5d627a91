import { Guid } from '../../foundation/guid.ts';
import { type Cell, type CellsOf, defineCells, setUserValues, userValues } from '../properties/cell.ts';
import { automaticValue } from '../properties/defaults.ts';
import { ItemType } from '../properties/editEnums.ts';
import type { Field, FieldTable, ValuesOf } from '../properties/fieldKinds.ts';
import { MapObject } from './item.ts';
import type { MindMap } from './map.ts';

interface StoredItem<F extends FieldTable> extends MapObject {
  readonly map: MindMap | null;
  readonly id: Guid;
  /** What the user set, as a record. */
  toRecord(): ValuesOf<F>;
}

type StoredItemClass<F extends FieldTable> = new (
  map: MindMap | null,
  record?: ValuesOf<F>,
) => StoredItem<F> & CellsOf<F>;

interface Kind<Item> {
  readonly itemType?: ItemType;
  /** The automatic values of the item's cells; a cell without one is empty, false or 0. */
  readonly defaults?: Readonly<Record<string, ((item: Item) => unknown) | undefined>>;
}

/**
 * The base of a small item that consists of its stored values: a font, an icon, an entry of a style. One made from a
 * record takes over its identifier, any other gets a new one.
 */
export function storedItem<F extends FieldTable & { readonly guid: Field<Guid> }>(
  fields: F,
  { itemType = ItemType.some, defaults = {} }: Kind<MapObject> = {},
): StoredItemClass<F> {
  class Item extends MapObject {
    declare readonly guid: Cell<Guid>;

    constructor(
      readonly map: MindMap | null,
      record?: ValuesOf<F>,
    ) {
      super();
      if (record) setUserValues(this.#cells, fields, record);
      else this.guid.setValue(Guid.create());
    }

    get #cells(): this & CellsOf<F> {
      return this as this & CellsOf<F>; // `defineCells` below gives them
    }

    get id(): Guid {
      return this.guid.getValue();
    }

    override get itemType(): ItemType {
      return itemType;
    }

    override automaticValue<T>(name: string, field: Field<T>): T {
      return automaticValue(defaults, this, name, field);
    }

    toRecord(): ValuesOf<F> {
      return userValues(this.#cells, fields);
    }
  }
  defineCells(Item.prototype, fields);
  return Item as unknown as StoredItemClass<F>; // with the cells that `defineCells` gives it
}
