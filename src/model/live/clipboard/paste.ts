import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import { Guid } from '../../../foundation/guid.ts';
import { EditKind } from '../../properties/edits.ts';
import type { MapItemRecord } from '../../records/mapItems.ts';
import type { FormerBoxes } from '../clearance/past.ts';
import { leaveSharedBoundaries } from '../commands/createLines.ts';
import { unfold } from '../commands/fold.ts';
import { deleteItems, recordArrival } from '../commands/itemRecords.ts';
import { edit } from '../edit.ts';
import { updateRainbowColor } from '../formats/rainbow.ts';
import { isMapItem, isRelationship, isTopic, type MapItem } from '../item.ts';
import type { Relationship } from '../items/relationship.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { countPictures, pictureImporter, picturesOf } from '../pictures/pastedPictures.ts';
import { type PastedGroup, placePasted } from '../placement/placement.ts';
import { createItemFromData } from '../storage/itemsFromData.ts';
import { initVisibility } from '../visibility.ts';
import { inDeletionOrder } from '../walks.ts';
import { type ClipboardData, clipboard, lastStepCheck } from './clipboard.ts';
import { moveOf } from './move.ts';
import { prepareForPaste } from './pastePreparation.ts';

const { method_Create_CutPaste, method_Create_CopyPaste } = EditKind;

/** Pastes onto the last selected item what was copied last. */
export function paste(map: MindMap): void {
  if (clipboard.object) applyPaste(map, clipboard.object, clipboard.lastActionWasCut);
}

const isSubtopicOf = (parent: Topic) => (item: MapItem) =>
  isTopic(item) && item.parentTopic === parent && !item.isCallout;

/** The callouts of a pasted line come along with the branch. Then they follow the line, which may take another course here. */
function moveMiddleWithCallouts(line: Relationship, formerBoxes: FormerBoxes): void {
  const { middleBefore, callouts } = line;
  const [callout] = callouts;
  const box = callout && formerBoxes.get(callout);
  if (middleBefore && box) line.rememberMiddle(middleBefore.plus(callout.box.center).minus(box.getCenter()));
}

interface Made {
  item: MapItem;
  hasNewPictures: boolean;
}

/** Pastes the content as new items, or brings back the ones that were cut. The content itself is not changed. */
export function applyPaste(map: MindMap, data: ClipboardData, wasCut: boolean): void {
  const target = map.lastSelectedItem;
  const move = moveOf(map, data, target);
  const paste = prepareForPaste(move?.data ?? data, target, {
    advancedRelationships: map.ports.settings.advancedRelationships,
    isMove: move !== undefined,
  });
  if (!paste) return;
  edit(map, wasCut ? method_Create_CutPaste : method_Create_CopyPaste, (step, past) => {
    const replaced = [...(move?.returned ?? []), paste.replaced].filter(isMapItem);
    for (const topic of replaced.filter(isTopic)) leaveSharedBoundaries(step, topic);
    deleteItems(step, inDeletionOrder(replaced), { isWithoutFade: true });
    const importPictures = pictureImporter(map, data);
    const make = (item: MapItemRecord, formerBoxes: Map<Topic, Rect>, isBranch: boolean): Made[] => {
      // Content from elsewhere may name an item twice.
      if (map.getItem(item.record.guid ?? Guid.empty)) return [];
      const before = countPictures(map);
      const withPictures = item.kind === 'topic' ? { ...item, record: importPictures(item.record) } : item;
      const made = createItemFromData(map, withPictures);
      if (isTopic(made) && item.kind === 'topic' && item.box) formerBoxes.set(made, item.box);
      // A line that was copied alone gets other ends, and its callouts come beside the old ones.
      if (isBranch && isRelationship(made) && item.kind === 'relationship' && item.middle)
        made.rememberMiddle(item.middle);
      return made ? [{ item: made, hasNewPictures: isTopic(made) && countPictures(map) > before }] : [];
    };
    /** Makes all items of a group, then places them, and records them last. */
    const pasteGroup = (items: readonly MapItemRecord[], group: PastedGroup) => {
      const formerBoxes = new Map<Topic, Rect>();
      const made = items.flatMap((item) => make(item, formerBoxes, group.isBranch));
      for (const [topic, box] of formerBoxes) {
        const { width, height } = boxWithImage(topic);
        topic.box.setPosition(box.getCenter().minus(new Point(width / 2, height / 2)));
      }
      placePasted(map, made.map(({ item }) => item).filter(isTopic), group, formerBoxes);
      for (const { item, hasNewPictures } of made) {
        if (isRelationship(item)) moveMiddleWithCallouts(item, formerBoxes);
        initVisibility(item);
        // The colour has to be there when the item is recorded: undo would take a later change for that of another user.
        if (isTopic(item)) updateRainbowColor(item);
        recordArrival(step, item, isTopic(item) && hasNewPictures ? picturesOf(map, [item]) : undefined);
      }
      past.notePasted(formerBoxes);
      return made.map(({ item }) => item);
    };
    const hasTarget = target !== null;
    const count = paste.topics.length;
    const pasted = [
      ...pasteGroup(paste.boundary, { hasTarget, isBranch: false }),
      ...paste.topics.flatMap((items, index) =>
        pasteGroup(items, { hasTarget, isBranch: true, index, count }),
      ),
      ...paste.relationships.flatMap((items) => pasteGroup(items, { hasTarget, isBranch: false })),
    ];
    if (isTopic(target) && pasted.some(isSubtopicOf(target))) unfold(step, target);
  });
  if (move && clipboard.cut) clipboard.cut.isPasted = lastStepCheck(map);
}
