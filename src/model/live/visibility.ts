/** What of a map can be seen: a topic hides with its parent, and under a collapsed one; all else hides with its hosts. */
import { isBoundary, isTopic, type MapItem } from './item.ts';
import type { PTopic } from './items/topic.ts';
import { hangsOn, itemsBelow } from './walks.ts';

const isShown = (item: MapItem) => item.isVisible;

function isLetSeen(item: MapItem): boolean {
  if (isBoundary(item)) return item.parents.some(isShown);
  if (!isTopic(item)) return hangsOn(item).every(isShown);
  const { parent, pTarent } = item;
  const isFolded = !item.isCallout && pTarent?.collapsed.getValue();
  return parent ? parent.isVisible && !isFolded : item.isVisible;
}

/** For an item that has just been made from its record; a line or boundary may be stored as hidden. */
export function settleVisibility(item: MapItem): void {
  if (isTopic(item) || item.isVisible) item.visible.setValue(isLetSeen(item));
}

/** Settles the item and everything that hangs on it. A topic without a parent has nobody to hide it any more. */
export function refreshVisibility(item: MapItem): void {
  if (isTopic(item) && !item.parent) item.visible.setValue(true);
  for (const below of itemsBelow([item])) below.visible.setValue(isLetSeen(below));
}

/** Leaves no trace in the history: the command that calls it records what is to be undone. */
export function setIsCollapsed(topic: PTopic, isCollapsed: boolean, isAutomatic = false): void {
  topic.collapsed.setValue(isCollapsed, isAutomatic);
  refreshVisibility(topic);
}
