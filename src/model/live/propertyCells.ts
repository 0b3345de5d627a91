import { type Cell, type CellOwner, cellOf } from '../properties/cell.ts';
import { ItemType } from '../properties/editEnums.ts';
import { type FieldTable, NO_PROPERTY_ID } from '../properties/fieldKinds.ts';
import {
  BOUNDARY_FIELDS,
  CUSTOM_PROPERTY_FIELDS,
  FONT_FIELDS,
  MAP_FIELDS,
  NOTE_FIELDS,
  RELATIONSHIP_FIELDS,
  TEXT_NODE_FIELDS,
  TOPIC_FIELDS,
} from '../properties/fields.ts';
import { isBoundary, isRelationship, isTopic, type MapObject } from './item.ts';

/** The cell of an item, or of a part of it, whose changes are recorded under this number. */
export function cellByNumber(item: MapObject, id: number): Cell<unknown> | undefined {
  if (id === NO_PROPERTY_ID) return undefined;
  for (const [part, fields] of partsOf(item)) {
    const name = Object.keys(fields).find((key) => fields[key]?.id === id);
    if (name) return cellOf(part, name);
  }
  return undefined;
}

/** The item and what it owns, each with its fields. */
export function partsOf(item: MapObject): (readonly [CellOwner, FieldTable])[] {
  if (isBoundary(item)) return [[item, BOUNDARY_FIELDS]];
  if (isTopic(item)) {
    return [
      [item, TOPIC_FIELDS],
      [item.font, FONT_FIELDS],
      [item.note, NOTE_FIELDS],
    ];
  }
  if (isRelationship(item)) {
    return [
      [item, RELATIONSHIP_FIELDS],
      [item.textNode, TEXT_NODE_FIELDS],
      [item.textNode.font, FONT_FIELDS],
    ];
  }
  return [[item, item.itemType === ItemType.map ? MAP_FIELDS : CUSTOM_PROPERTY_FIELDS]];
}
