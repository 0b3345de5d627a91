import { EditKind } from '../../properties/edits.ts';
import { edit } from '../edit.ts';
import type { MindMap } from '../map.ts';
import { selectionClear } from '../selection.ts';
import { inDeletionOrder } from '../walks.ts';
import { leaveSharedBoundaries } from './createLines.ts';
import { deleteItems } from './itemRecords.ts';

const { method_Delete_Selected, method_Delete_Cut } = EditKind;

/** Deletes the selected items, with everything that hangs on them. */
export function deleteSelected(map: MindMap, isCut = false): void {
  const { selectedTopics, selectedRelationships, selectedBoundaries } = map;
  const selected = [...selectedRelationships, ...selectedBoundaries, ...selectedTopics];
  if (selected.length === 0) return;
  // Before the step, since listeners may have something to finish that is an edit itself.
  selectionClear(map);
  edit(map, isCut ? method_Delete_Cut : method_Delete_Selected, (step) => {
    for (const topic of selectedTopics) leaveSharedBoundaries(step, topic);
    deleteItems(step, inDeletionOrder(selected));
  });
}
