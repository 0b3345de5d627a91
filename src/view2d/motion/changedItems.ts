import { isMapItem, type MapItem, MapObject } from '../../model/live/item.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';

/** The items with a changed property, including those of their fonts and labels. */
export function changedItems({ cells }: MapChange): Set<MapItem> {
  const items = new Set<MapItem>();
  for (const { owner } of cells.keys()) {
    const item = owner.recordOwner ?? owner;
    if (item instanceof MapObject && isMapItem(item)) items.add(item);
  }
  return items;
}
