/** Copies the selected items, each with everything that hangs on it. */
import { Guid } from '../../../foundation/guid.ts';
import type { MapItemRecord } from '../../records/mapItems.ts';
import { deleteSelected } from '../commands/deleteSelected.ts';
import { recordOf } from '../commands/itemRecords.ts';
import { isBoundary, isRelationship, isTopic, type MapItem } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { picturesOf } from '../pictures/pastedPictures.ts';
import { inColumnOrder } from '../placement/siblingOrder.ts';
import { branchWithCallouts, dependenciesOf, itemsBelow, withDependencies } from '../walks.ts';
import {
  type ClipboardData,
  type Cut,
  clipboard,
  type DataItems,
  lastStepCheck,
  newClipboardData,
} from './clipboard.ts';
import { newIdsFor, sameIdsFor, withIds } from './pastePreparation.ts';

/** With nothing selected the clipboard is empty afterwards. */
export function copySelected(map: MindMap): void {
  clipboard.object = copySelection(map);
  clipboard.lastActionWasCut = false;
}

export function cutSelected(map: MindMap): void {
  const object = copySelection(map, true);
  const cut: Cut = { object, map: map.id };
  Object.assign(clipboard, { object, lastActionWasCut: true, cut });
  deleteSelected(map, true);
  cut.isInEffect = lastStepCheck(map);
}

/** A copy of the selected items; null when nothing is selected. Items that are cut keep their identifiers. */
export function copySelection(map: MindMap, isCut = false): ClipboardData | null {
  const { selectedTopics, selectedRelationships, selectedBoundaries } = map;
  const topics = inColumnOrder(selectedTopics);
  return copyOfItems(map, [...selectedBoundaries, ...topics, ...selectedRelationships], isCut);
}

/** A copy of any items, selected or not; null when there are none. */
export function copyOfItems(map: MindMap, items: readonly MapItem[], isCut = false): ClipboardData | null {
  const starts = startsAmong(items);
  if (starts.length === 0) return null;
  const groups = groupsOf(starts, new Set(items), isCut);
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
  // An item that hangs on a selected one is not always copied with it: a boundary may need more topics. So each round looks for
  // starts among those that are left.
  for (let remaining = selected; remaining.length > 0; ) {
    const among = new Set(remaining);
    const hangsOnOthers = (item: MapItem) =>
      [...withDependencies([item])].some((dependency) => dependency !== item && among.has(dependency));
    const tops = remaining.filter((item) => !hangsOnOthers(item));
    // Lines may hang on each other in a circle, and then none of them is a top.
    for (const item of tops.length > 0 ? tops : remaining) starts.add(item);
    const copied = new Set(itemsBelow([...starts]));
    remaining = remaining.filter((item) => !copied.has(item));
  }
  return selected.filter((item) => starts.has(item));
}

function copyOf(item: MapItem): MapItemRecord {
  if (isTopic(item)) return { kind: 'topic', record: item.toRecord(), box: item.box.rect.getCopy() };
  if (isRelationship(item))
    return { kind: 'relationship', record: item.toRecord(), middle: item.middleBefore };
  return recordOf(item);
}

/** A group for each start. What hangs on several groups comes once, at the end of the last of them. */
function groupsOf(starts: readonly MapItem[], selected: ReadonlySet<MapItem>, isCut: boolean): DataItems[] {
  const copied = itemsBelow(starts);
  const originals = copied.map(copyOf);
  const records = withIds(originals, isCut ? sameIdsFor(originals) : newIdsFor(originals));
  const groupAt = new Map(starts.map((start, index) => [start, index]));
  const members = starts.map((): { items: MapItem[]; records: MapItemRecord[] } => ({
    items: [],
    records: [],
  }));
  copied.forEach((item, row) => {
    const dependencies = dependenciesOf(item).map((dependency) => groupAt.get(dependency) ?? 0);
    const index = groupAt.get(item) ?? Math.max(...dependencies);
    groupAt.set(item, index);
    const copy = records[row];
    if (!copy) return;
    copy.record.oGuid = item.id;
    members[index]?.items.push(item);
    members[index]?.records.push(copy);
  });
  return members.map(({ items, records }) => ({
    guid: Guid.create(),
    text: textOf(items, selected),
    items: records,
  }));
}

/** The outlines and labels of what was selected. A boundary has no text: if nothing else has one, that of its callout is used. */
function textOf(copied: readonly MapItem[], selected: ReadonlySet<MapItem>): string {
  const included = new Set<MapItem>();
  const texts: string[] = [];
  for (const item of copied) {
    if (!selected.has(item) || included.has(item)) continue;
    if (isRelationship(item)) texts.push(inOneLine(item.textNode.text.getValue()));
    if (!isTopic(item)) continue;
    const branch = branchWithCallouts(item);
    for (const topic of branch) included.add(topic);
    texts.push(outlineOf(branch));
  }
  const text = texts.filter((text) => text !== '').join(LINE_BREAK);
  const [start, ...others] = copied;
  return !text && start && isBoundary(start) ? textAt(others.find((item) => !isBoundary(item))) : text;
}

function textAt(item: MapItem | undefined): string {
  if (!item || isBoundary(item)) return '';
  return inOneLine((isTopic(item) ? item : item.textNode).text.getValue());
}

const LINE_BREAK = '\r\n';

export const inOneLine = (text: string) => text.replace(/\r\n|\r|\n/g, ' ');

/** A line for each topic, with a tab for each level below the first one. */
function outlineOf(branch: readonly Topic[]): string {
  const depths = new Map<Topic | null, number>();
  const lines = branch.map((topic) => {
    const depth = (depths.get(topic.parentTopic) ?? -1) + 1;
    depths.set(topic, depth);
    return '\t'.repeat(depth) + inOneLine(topic.text.getValue());
  });
  return lines.join(LINE_BREAK);
}
