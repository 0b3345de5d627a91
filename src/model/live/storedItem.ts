import { GuidD } from '../../foundation/guid.ts';
import { automaticValue } from '../properties/defaults.ts';
import { TRItemTypeEnum } from '../properties/editEnums.ts';
import type { Field, FieldTable, ValuesOf } from '../properties/fieldKinds.ts';
import {
  type CellsOf,
  defineCells,
  type Property,
  setUserValues,
  userValues,
} from '../properties/property.ts';
import { IMapItem } from './item.ts';
import type { PMapDocument } from './map.ts';

interface StoredItem<F extends FieldTable> extends IMapItem {
  readonly map: PMapDocument | null;
  readonly guID: GuidD;
  /** What the user set, as a record. */
  getDB(): ValuesOf<F>;
}

type StoredItemClass<F extends FieldTable> = new (
  map: PMapDocument | null,
  record?: ValuesOf<F>,
) => StoredItem<F> & CellsOf<F>;

interface Kind<Item> {
  readonly itemType?: TRItemTypeEnum;
  /** The automatic values of the item's cells; a cell without one is empty, false or 0. */
  readonly defaults?: Readonly<Record<string, ((item: Item) => unknown) | undefined>>;
}

/**
 * The base of a small item that consists of its stored values: a font, an icon, an entry of a style. One made from a
 * record takes over its identifier, any other gets a new one.
 */
export function storedItem<F extends FieldTable & { readonly guid: Field<GuidD> }>(
  fields: F,
  { itemType = TRItemTypeEnum.some, defaults = {} }: Kind<IMapItem> = {},
): StoredItemClass<F> {
  class Item extends IMapItem {
    declare readonly guid: Property<GuidD>;

    constructor(
      readonly map: PMapDocument | null,
      record?: ValuesOf<F>,
    ) {
      super();
      if (record) setUserValues(this.cells, fields, record);
      else this.guid.setValue(GuidD.create());
    }

    private get cells(): this & CellsOf<F> {
      return this as this & CellsOf<F>; // `defineCells` below gives them
    }

    get guID(): GuidD {
      return this.guid.getValue();
    }

    override get itemType(): TRItemTypeEnum {
      return itemType;
    }

    override automaticValue<T>(name: string, field: Field<T>): T {
      return automaticValue(defaults, this, name, field);
    }

    getDB(): ValuesOf<F> {
      return userValues(this.cells, fields);
    }
  }
  defineCells(Item.prototype, fields);
  return Item as unknown as StoredItemClass<F>; // as above
}
