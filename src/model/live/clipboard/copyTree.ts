/** Copies the selected items, each with everything that hangs on it. */
import { GuidD } from '../../../foundation/guid.ts';
import { deleteSelected } from '../commands/deleteSelected.ts';
import { recordOf } from '../commands/itemRecords.ts';
import { isRelationship, isTopic, type MapItem } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { branchWithCallouts, itemsBelow } from '../walks.ts';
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
  const selected = [...selectedBoundaries, ...selectedTopics, ...selectedRelationships];
  if (selected.length === 0) return null;
  return newClipboardData({
    boundaryStartingData: selectedBoundaries.map(groupOf),
    topicStartingData: selectedTopics.map(groupOf),
    relationStartingData: selectedRelationships.map(groupOf),
    ...picturesOf(map, itemsBelow(selected).filter(isTopic)),
  });
}

function groupOf(start: MapItem): DataItems {
  const copied = itemsBelow([start]);
  const items = withNewIds(copied.map(recordOf));
  items.forEach(({ record }, i) => {
    record.oGuid = copied[i]?.guID;
  });
  return { guid: GuidD.create(), text: textOf(start, copied), items };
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
