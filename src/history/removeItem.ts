import { isTopic, type MapItem } from '../model/live/item.ts';
import { setParent } from '../model/live/items/topicTree.ts';
import { selectionRemove } from '../model/live/selection.ts';
import { refreshVisibility } from '../model/live/visibility.ts';

/**
 * Removes an item from the map. Nothing of the same edit hangs on it any more, but somebody who shares the map may have hung
 * something there meanwhile: topics stay and float, lines that lose an end and boundaries that become empty are removed.
 */
export function removeItem(item: MapItem): void {
  const carried = isTopic(item) ? [...item.children, ...item.callouts] : [...item.callouts];
  for (const topic of carried) {
    setParent(topic, null);
    refreshVisibility(topic);
  }
  for (const relationship of [...item.relationships]) removeItem(relationship);
  if (isTopic(item)) {
    for (const boundary of [...item.boundaries]) {
      const others = boundary.enclosed.filter((topic) => topic !== item);
      if (others.length > 0) boundary.enclose(others);
      else removeItem(boundary);
    }
  }
  // It may have been selected while it was fading out.
  if (item.isSelected) selectionRemove(item.map, item);
  item.delete();
}
