/**
 * Changes one value of the selected items: one step for all of them, and one animation. The items have the new value
 * at once, since the page reads it back; from the first frame on they show how they get there.
 */
import type { FADING_LAYERS } from '../../../presentation/liveliness/fades.ts';
import {
  fadeLayersOutIn,
  multiAnimateColor,
  registerAnimateColor,
} from '../../../presentation/liveliness/itemAnimations.ts';
import type { Property } from '../../properties/property.ts';
import { editDuring } from '../edit.ts';
import { isRelationship, type MapItem } from '../item.ts';
import type { PMapDocument } from '../map.ts';
import type { MRelationshipStyle } from '../styles/creationStyle.ts';
import { chooseValue } from './chooseValue.ts';
import { settleFollowers } from './followers.ts';

export interface Format<T, Item extends MapItem> {
  /** The kind of edit. */
  readonly kind: number;
  /** The items that take the value, in the order in which the step tells of them. */
  readonly items: (map: PMapDocument) => readonly Item[];
  readonly cell: (item: Item) => Property<T>;
  /** Where the next new relationship finds the value, once a relationship was changed. */
  readonly remembered?: (style: MRelationshipStyle) => Property<T>;
  /** The next new relationship takes the value also when none is selected. */
  readonly forNextAnyway?: true;
}

/** For what cannot be blended. */
export interface FadedFormat<T, Item extends MapItem> extends Format<T, Item> {
  readonly layers: keyof typeof FADING_LAYERS;
  /** All that fades, where this is not just the changed items. */
  readonly fading?: (map: PMapDocument) => readonly MapItem[];
}

/** An item's cell, and what it held before. */
interface Change<T> {
  readonly item: MapItem;
  readonly cell: Property<T>;
  readonly value: T;
  readonly isAutomatic: boolean;
}

export function changeColor<Item extends MapItem>(
  map: PMapDocument,
  format: Format<string, Item>,
  color: string,
): void {
  editDuring(map, format.kind, (_, done) => {
    const changes = changeAll(map, format, color);
    for (const change of changes) {
      const update = (passing: string) => write(change, passing);
      registerAnimateColor(change.item, { from: change.value, to: color, update });
    }
    const items = changes.map(({ item }) => item);
    multiAnimateColor(map.ports.frames, items, done);
  });
}

export function changeInFade<T, Item extends MapItem>(
  map: PMapDocument,
  format: FadedFormat<T, Item>,
  value: T,
): void {
  editDuring(map, format.kind, (_, done) => {
    const changes = changeAll(map, format, value);
    const look = {
      atStart: () => {
        for (const change of changes) write(change, change.value, change.isAutomatic);
      },
      inMiddle: () => {
        for (const change of changes) write(change, value);
      },
    };
    const items = format.fading?.(map) ?? changes.map(({ item }) => item);
    fadeLayersOutIn(map.ports.frames, items, format.layers, look, done);
  });
}

function write<T>({ item, cell }: Change<T>, value: T, isAutomatic = false): void {
  cell.setValue(value, isAutomatic);
  settleFollowers(item, cell.field.id);
}

function changeAll<T, Item extends MapItem>(
  map: PMapDocument,
  { items, cell: cellOf, remembered, forNextAnyway }: Format<T, Item>,
  value: T,
): Change<T>[] {
  const changes = items(map).map((item) => {
    const cell = cellOf(item);
    return { item, cell, value: cell.getValue(), isAutomatic: cell.isAutomatic() };
  });
  for (const change of changes) recordChange(change, value);
  if (forNextAnyway || changes.some(({ item }) => isRelationship(item)))
    remembered?.(map.mementoRelationshipStyle).setValue(value);
  return changes;
}

function recordChange<T>({ item, cell, value: oldValue, isAutomatic }: Change<T>, value: T): void {
  // An automatic value may have followed that of another selected item by now; undo must find the old one.
  cell.setValue(oldValue, isAutomatic, false);
  chooseValue(cell, value);
  settleFollowers(item, cell.field.id);
}
