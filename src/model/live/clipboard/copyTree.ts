/** Copies the selected items, each with everything that hangs on it. */
import { GuidD } from '../../../foundation/guid.ts';
import type { MapItemRecord } from '../../records/mapItems.ts';
import { deleteSelected } from '../commands/deleteSelected.ts';
import { recordOf } from '../commands/itemRecords.ts';
import { isBoundary, isRelationship, isTopic, type MapItem } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { branchWithCallouts, hangsOn, itemsBelow, leadingTo } from '../walks.ts';
import { type ClipboardData, clipboard, type DataItems, newClipboardData } from './clipboard.ts';
import { picturesOf } from './pastedPictures.ts';
import { withNewIds } from './pastePreparation.ts';

/** With nothing selected the clipboard is empty afterwards. */
export function copySelected(map: PMapDocument): void {
  clipboard.object = getADataCopyOfTree(map);
  clipboard.lastActionWasCut = false;
}

export function cutSelected(map: PMapDocument): void {
  copySelected(map);
  clipboard.lastActionWasCut = true;
  deleteSelected(map, true);
}

/** Nothing when nothing is selected. */
export function getADataCopyOfTree(map: PMapDocument): ClipboardData | null {
  const { selectedTopics, selectedRelationships, selectedBoundaries } = map;
  const starts = startsAmong([...selectedBoundaries, ...selectedTopics, ...selectedRelationships]);
  if (starts.length === 0) return null;
  const groups = groupsOf(starts);
  const startingWith = (isKind: (item: MapItem) => boolean) =>
    groups.filter((_, index) => isKind(starts[index] as MapItem));
  return newClipboardData({
    boundaryStartingData: startingWith(isBoundary),
    topicStartingData: startingWith(isTopic),
    relationStartingData: startingWith(isRelationship),
    ...picturesOf(map, itemsBelow(starts).filter(isTopic)),
  });
}

/** The selected items that do not come along with others. */
function startsAmong(selected: readonly MapItem[]): MapItem[] {
  const starts = new Set<MapItem>();
  // What hangs on a selected item may still stay behind, as a boundary does that needs more topics than are copied.
  for (let left = selected; left.length > 0; ) {
    const among = new Set(left);
    const hangsOnOthers = (item: MapItem) =>
      [...leadingTo([item])].some((host) => host !== item && among.has(host));
    const tops = left.filter((item) => !hangsOnOthers(item));
    // Lines may hang on each other.
    for (const item of tops.length > 0 ? tops : left) starts.add(item);
    const copied = new Set(itemsBelow([...starts]));
    left = left.filter((item) => !copied.has(item));
  }
  return selected.filter((item) => starts.has(item));
}

/** A group for each start. What hangs on several groups comes once, at the end of the last of them. */
function groupsOf(starts: readonly MapItem[]): DataItems[] {
  const copied = itemsBelow(starts);
  const records = withNewIds(copied.map(recordOf));
  const groupAt = new Map(starts.map((start, index) => [start, index]));
  const members = starts.map((): { items: MapItem[]; records: MapItemRecord[] } => ({
    items: [],
    records: [],
  }));
  copied.forEach((item, row) => {
    const hosts = hangsOn(item).map((host) => groupAt.get(host) ?? 0);
    const index = groupAt.get(item) ?? Math.max(...hosts);
    groupAt.set(item, index);
    const copy = records[row];
    if (!copy) return;
    members[index]?.items.push(item);
    members[index]?.records.push(copy);
  });
  return members.map(({ items, records }, index) => ({
    guid: GuidD.create(),
    text: textOf(starts[index] as MapItem, items),
    items: records,
  }));
}

/** A boundary has no text, so the first thing in it that has one speaks for it. */
function textOf(start: MapItem, copied: readonly MapItem[]): string | undefined {
  if (isTopic(start)) return outlineOf(start);
  const speaker = isRelationship(start)
    ? start
    : copied.find((item) => isTopic(item) || isRelationship(item));
  if (isTopic(speaker)) return speaker.text.getValue();
  return isRelationship(speaker) ? speaker.textNode.text.getValue() : undefined;
}

/** A line for each topic, with a tab for each level. */
function outlineOf(root: PTopic): string {
  const levels = new Map<PTopic, number>();
  const lines = branchWithCallouts(root).map((topic) => {
    const { pTarent } = topic;
    const level = topic === root || !pTarent ? 0 : (levels.get(pTarent) ?? 0) + 1;
    levels.set(topic, level);
    return '\t'.repeat(level) + topic.text.getValue().replace(/\r\n|\r|\n/g, ' ');
  });
  return lines.join('\r\n');
}
