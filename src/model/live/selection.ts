/**
 * The selected items, on which the next command acts; some act only on the one selected last. Listeners and the page are
 * told of every change.
 */

import type { Rect } from '../../foundation/geometry/rect.ts';
import type { MapItem, MapObject } from './item.ts';
import { placeOf } from './lastPlace.ts';
import type { MindMap } from './map.ts';

function notifySelection(map: MindMap): void {
  const { userState } = map;
  userState.justDeselected = null;
  userState.mayHaveLostKeys = false;
  userState.addedByOthers.clear();
  userState.selectedBefore = [];
  if (map.lastSelectedTopic) userState.lastPlace = placeOf(map.lastSelectedTopic);
  // The next topic belongs to the selected item, not to the marked place.
  if (map.lastSelected) map.overlays.placeMark = null;
  for (const listener of [...map.selectionListeners]) listener();
  map.ports.ui.onSelectionChanged();
  map.needsRender();
}

/** Without a selection, commands act on the map itself. */
export const isActedOn = (item: MapObject | undefined): boolean =>
  item?.isSelected === true ||
  (item !== undefined && item === item.map && item.map.selectedItems.length === 0);

/** This and `addSilently` call no listeners: they are for changes in several steps, which are announced once at the end. */
function clearSilently(map: MindMap): void {
  for (const item of map.selectedItems) item.isSelected = false;
  map.selectedItems.length = 0;
}

function addSilently(map: MindMap, item: MapObject): void {
  if (item.isSelected) return;
  item.isSelected = true;
  map.selectedItems.push(item);
}

export function selectionClear(map: MindMap): void {
  clearSilently(map);
  notifySelection(map);
}

export function selectionAdd(map: MindMap, item: MapObject): void {
  addSilently(map, item);
  notifySelection(map);
}

export function selectionRemove(map: MindMap, item: MapObject): void {
  const index = map.selectedItems.indexOf(item);
  if (index >= 0) map.selectedItems.splice(index, 1);
  item.isSelected = false;
  notifySelection(map);
}

export function selectionAddOrRemove(map: MindMap, item: MapObject): void {
  if (item.isSelected) selectionRemove(map, item);
  else selectionAdd(map, item);
}

/** Selects this item alone, or nothing. The page hears of the empty selection in between. */
export function selectOnly(map: MindMap, item: MapObject | null): void {
  selectionClear(map);
  if (item) selectionAdd(map, item);
}

/** Selects these alone. The page hears of it once. */
export function selectThese(map: MindMap, items: Iterable<MapObject>): void {
  clearSilently(map);
  for (const item of items) addSilently(map, item);
  notifySelection(map);
}

/** Selects those of the items that are visible. */
export function selectVisible(map: MindMap, items: readonly MapItem[]): void {
  selectThese(
    map,
    items.filter(({ isVisible }) => isVisible),
  );
}

/** The topics come last, since some commands act only on the item that was selected last. */
export const selectAll = (map: MindMap): void =>
  selectVisible(map, [...map.boundaries, ...map.relationships, ...map.topics]);

/** Shows the rubber band and selects the topics that it touches. Without one the selection stays. */
export function setSelectionRectangle(map: MindMap, rectangle: Rect | null): void {
  map.overlays.selectionRectangle = rectangle;
  if (!rectangle) return;
  selectThese(
    map,
    map.topics.filter(({ isVisible, box }) => isVisible && box.rect.isIntersecting(rectangle)),
  );
}

/** Selects the central topic, or the first floating one, unless a topic was selected last. Returns whether it had to. */
export function ensureTopicSelected(map: MindMap): boolean {
  if (map.lastSelectedTopic) return false;
  const topic = map.central ?? map.floats[0];
  if (topic) selectOnly(map, topic);
  else notifySelection(map);
  return true;
}
