/** Changes one value of the selected items: one step for all of them. */

import type { Cell } from '../../properties/cell.ts';
import type { EditKind } from '../../properties/edits.ts';
import { edit } from '../edit.ts';
import { isRelationship, type MapItem } from '../item.ts';
import type { MindMap } from '../map.ts';
import type { NextRelationshipStyle } from '../styles/nextRelationshipStyle.ts';
import { chooseValue } from './chooseValue.ts';
import { updateDependentValues } from './dependentValues.ts';

export interface Format<T, Item extends MapItem> {
  /** The kind of edit. */
  readonly kind: EditKind;
  /** The items that take the value, in the order in which they are recorded. */
  readonly items: (map: MindMap) => readonly Item[];
  readonly cell: (item: Item) => Cell<T>;
  /** Where the next new relationship finds the value, once a relationship was changed. */
  readonly remembered?: (style: NextRelationshipStyle) => Cell<T>;
  /** The next new relationship takes the value also when none is selected. */
  readonly forNextAnyway?: true;
}

/** An item's cell, and what it held before. */
interface Change<T> {
  readonly item: MapItem;
  readonly cell: Cell<T>;
  readonly value: T;
  readonly isAutomatic: boolean;
}

export function changeFormat<T, Item extends MapItem>(
  map: MindMap,
  { kind, items, cell: cellOf, remembered, forNextAnyway }: Format<T, Item>,
  value: T,
): void {
  edit(map, kind, () => {
    const changes = items(map).map((item) => {
      const cell = cellOf(item);
      return { item, cell, value: cell.getValue(), isAutomatic: cell.isAutomatic() };
    });
    for (const change of changes) recordChange(change, value);
    if (forNextAnyway || changes.some(({ item }) => isRelationship(item)))
      remembered?.(map.nextRelationshipStyle).setValue(value);
  });
}

function recordChange<T>({ item, cell, value: oldValue, isAutomatic }: Change<T>, value: T): void {
  // An automatic value may have followed that of another selected item by now; undo must find the old one.
  cell.setValue(oldValue, isAutomatic, false);
  chooseValue(cell, value);
  updateDependentValues(item, cell.field.id);
}
