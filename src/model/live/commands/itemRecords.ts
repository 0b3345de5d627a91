/** Live items as records: in change records, and on the clipboard. */
import { deletionKindOf, MethodId } from '../../properties/edits.ts';
import { boundarySchema, relationshipSchema } from '../../records/lineRecords.ts';
import type { MapItemRecord } from '../../records/mapItems.ts';
import { toJsonText } from '../../records/schema.ts';
import { topicSchema } from '../../records/topicRecord.ts';
import { isBoundary, isTopic, type MapItem } from '../item.ts';
import { type PastedPictures, picturesSchema } from '../pictures/pastedPictures.ts';
import type { OpenStep } from '../ports.ts';
import { selectionRemove } from '../selection.ts';

export function recordOf(item: MapItem): MapItemRecord {
  if (isTopic(item)) return { kind: 'topic', record: item.toRecord() };
  if (isBoundary(item)) return { kind: 'boundary', record: item.toRecord() };
  return { kind: 'relationship', record: item.toRecord() };
}

export function jsonOf(item: MapItemRecord): string {
  if (item.kind === 'topic') return toJsonText(topicSchema, item.record);
  if (item.kind === 'boundary') return toJsonText(boundarySchema, item.record);
  return toJsonText(relationshipSchema, item.record);
}

const RESTORE_KINDS = {
  topic: MethodId.method_Restore_Topic,
  relationship: MethodId.method_Restore_Relation,
  boundary: MethodId.method_Restore_Boundary,
} as const;

/** Records that an item was added to the map, in its present state, and the pictures that were added with it. */
export function recordArrival(step: OpenStep, item: MapItem, pictures?: PastedPictures): void {
  const stored = recordOf(item);
  const brought = pictures ? [toJsonText(picturesSchema, pictures)] : [];
  step.addMethod(item, [jsonOf(stored), ...brought], RESTORE_KINDS[stored.kind]);
}

interface Deletion {
  /** Undo and redo show it without any fade, whatever the rest of the step does. */
  isWithoutFade?: boolean;
}

/** Deletes items as a part of the open step. Each has to come before what it hangs on. */
export function deleteItems(
  step: OpenStep,
  items: readonly MapItem[],
  { isWithoutFade = false }: Deletion = {},
): void {
  for (const item of items) {
    const json = jsonOf(recordOf(item));
    step.addMethod(item, isWithoutFade ? [json, 'true'] : [json], deletionKindOf(item.itemType));
    if (item.isSelected) selectionRemove(item.map, item);
    item.delete();
  }
}
