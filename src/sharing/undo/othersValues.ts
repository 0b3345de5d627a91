/**
 * Finds the values that an undo or redo must not write, since others have changed the same things. `keptByUndo` decides before
 * what of it this map leaves out.
 */

import type { Guid } from '../../foundation/guid.ts';
import { type EditRecord, isMethod, isProperty } from '../../history/changeRecords.ts';
import { isList } from '../conflicts/lists.ts';
import { changesParent, isDeletion, type ValueDraft } from '../readStep.ts';
import { ASPECT, MAP_ID, NOT_BY_USER, type SharedValue, textOfKey, type ValueKey } from '../values.ts';
import type { UndoneStep, UndoParts } from './undoneStep.ts';

export function othersValuesIn(
  drafts: readonly ValueDraft[],
  { records, made }: UndoneStep,
  { map, values, page }: UndoParts,
): ReadonlySet<ValueDraft> {
  const before = valuesBefore(records);
  const isOthers = (value: SharedValue) => value.page !== page || value.kind === NOT_BY_USER;

  /** An item that was to be brought back, but that is still there: it needs no new record. */
  const needsNoRecord = ({ id, aspect, content }: ValueDraft) => {
    const isRecord = aspect === ASPECT.record && content.text !== undefined;
    return isRecord && !made.has(id) && !values.isDeleted(id) && map.getItem(id) !== null;
  };

  /** Others have deleted an item that was made again, so it goes at once. Its record must not replace newer words. */
  const isDeletedByOthers = ({ id }: ValueKey) => {
    const shared = values.get({ id, aspect: ASPECT.record });
    return shared !== undefined && shared.text === undefined && made.has(id) && isOthers(shared);
  };

  /**
   * Whether somebody else has changed this value since, and has not undone that: then it is not as it was `before`. Recorded
   * views and lists are always written, as they keep what others have added; but a list that comes back with its item lacks that.
   */
  const isChangedByOthers = (draft: ValueDraft) => {
    const isMerged = draft.aspect === ASPECT.view || (isList(draft) && !made.has(draft.id));
    // `keptByUndo` has decided before whether an item may be deleted.
    const value = !isMerged && !isDeletion(draft) && values.get(draft);
    if (!value) return false;
    const isUndone = value.isBack && value.text !== undefined && value.text === before.get(textOfKey(draft));
    return !isUndone && isOthers(value);
  };

  const theirs = drafts.filter(
    (draft) => needsNoRecord(draft) || isDeletedByOthers(draft) || isChangedByOthers(draft),
  );
  // The undo has made these from its own record, but the value that holds is another one.
  for (const { id, aspect } of theirs)
    if (aspect === ASPECT.record && made.has(id)) values.itemsToRemake.add(id);
  return new Set(theirs);
}

/** The values that an undo or redo has replaced on this map, by the records of the step. */
function valuesBefore(records: readonly EditRecord[]): ReadonlyMap<string, string | undefined> {
  const before = new Map<string, string | undefined>();
  const note = (id: Guid, aspect: string, text: string | undefined) => {
    const key = textOfKey({ id, aspect });
    if (!before.has(key)) before.set(key, text);
  };
  for (const action of records.flatMap(({ actions }) => actions)) {
    const { itemGuid: id = MAP_ID } = action;
    if (isProperty(action)) note(id, String(action.value?.kind), action.value?.oldValue);
    else if (isMethod(action) && changesParent(action))
      note(id, ASPECT.parent, action.values.slice(0, 2).join(';'));
  }
  return before;
}
