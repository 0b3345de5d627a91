/** Decides which items are visible: topics hide with their parent, or when it is folded; all others with what they hang on. */
import { later } from '../../foundation/timers.ts';
import { EditKind } from '../properties/edits.ts';
import { isAlive, isBoundary, isMapItem, isTopic, type MapItem, type TopicParent } from './item.ts';
import type { Topic } from './items/topic.ts';
import type { MindMap } from './map.ts';
import { dependenciesOf, itemsBelow, withDependencies } from './walks.ts';

/** A boundary whose first topic is hidden is not drawn, so nothing can hang on it. */
const isShown = (item: TopicParent): boolean =>
  item.isVisible && (!isBoundary(item) || item.enclosed[0]?.isVisible === true);

function shouldBeVisible(item: MapItem): boolean {
  if (isBoundary(item)) return item.enclosed.some(isShown);
  if (!isTopic(item)) return dependenciesOf(item).every(isShown);
  const { parent, parentTopic } = item;
  const isHidden = !item.isCallout && parentTopic?.isFolded;
  return parent ? isShown(parent) && !isHidden : item.isVisible;
}

/** For an item that has just been made from its record; a line or boundary may be stored as hidden. */
export function initVisibility(item: MapItem): void {
  if (isTopic(item) || item.isVisible) item.visible.setValue(shouldBeVisible(item));
}

/** Updates the item and everything that hangs on it. A topic without a parent is always visible. */
export function refreshVisibility(item: MapItem): void {
  if (isTopic(item) && !item.parent) item.visible.setValue(true);
  for (const below of itemsBelow([item])) below.visible.setValue(shouldBeVisible(below));
}

/** What is selected, and all that it hangs on. */
const workedOn = ({ selectedItems }: MindMap) => withDependencies(selectedItems.filter(isMapItem));

/** Leaves no trace in the history: the command that calls it records what is to be undone. */
export function setFolded(topic: Topic, isFolded: boolean, isAutomatic = false): void {
  const { map, children, collapsed } = topic;
  const inUse = isFolded && map.journal.isSyncing ? workedOn(map) : new Set<MapItem>();
  if (children.some((child) => inUse.has(child))) keepUnfolded(topic);
  else map.userState.unfoldedHere.delete(topic);
  collapsed.setValue(isFolded, isAutomatic);
  refreshVisibility(topic);
}

/** Others have folded a branch in which this user works: it is hidden on this page only when something else is selected. */
function keepUnfolded(topic: Topic): void {
  const { selectionListeners, userState } = topic.map;
  const { unfoldedHere } = userState;
  if (unfoldedHere.size === 0) {
    // Commands may select several things one after the other.
    const foldLater = () => later(0, foldUnused);
    const foldUnused = () => {
      const inUse = workedOn(topic.map);
      // With nothing selected, the user may be about to continue there.
      for (const each of unfoldedHere) if (inUse.size > 0 && !inUse.has(each)) foldHere(each);
      if (unfoldedHere.size === 0) selectionListeners.delete(foldLater);
    };
    selectionListeners.add(foldLater);
  }
  unfoldedHere.add(topic);
}

/** Hides on this page, too, what others have folded. */
export function foldHere(topic: Topic): void {
  const { journal, userState } = topic.map;
  journal.record(EditKind.property_Change_Topic_IsCollapsed, 'sync', () => {
    userState.unfoldedHere.delete(topic);
    if (isAlive(topic)) refreshVisibility(topic);
  });
}

/** Called after the map was reopened: others may have folded the branch in which this user works. */
export function unfoldAroundSelection(map: MindMap): void {
  const inUse = workedOn(map);
  const folded = [...inUse]
    .filter(isTopic)
    .filter(({ isFolded, children }) => isFolded && children.some((child) => inUse.has(child)));
  map.journal.record(EditKind.property_Change_Topic_IsCollapsed, 'sync', () => {
    for (const topic of folded) {
      keepUnfolded(topic);
      refreshVisibility(topic);
    }
  });
}

/** Reads the map as others see it, so that branches that are unfolded only on this page are stored as folded. */
export function asOthersSeeIt<T>(map: MindMap, read: () => T): T {
  const unfolded = [...map.userState.unfoldedHere];
  if (unfolded.length === 0) return read();
  try {
    return map.journal.temporarily(() => {
      map.userState.unfoldedHere.clear();
      for (const topic of unfolded) if (isAlive(topic)) refreshVisibility(topic);
      return read();
    });
  } finally {
    for (const topic of unfolded) map.userState.unfoldedHere.add(topic);
  }
}
