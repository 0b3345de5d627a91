/**
 * Lists that several people may change without knowing of each other: whatever anybody has added stays, and whatever anybody has
 * taken out goes. So the value of a list also tells when its entries came or went.
 */
import type { OnLineConflict } from '../../foundation/texts/mergeNotes.ts';
import {
  applyListChange,
  differing,
  ID_LIST,
  LIST_PROPERTIES,
  type ListForm,
  withEntriesOf,
} from '../../model/records/storedLists.ts';
import type { ValueDraft } from '../readStep.ts';
import { ASPECT, type SharedValue, type ValueKey } from '../values.ts';
import { applyStepToNote, NOTE } from './notes.ts';

/** All lists but notes. Those that only give an order are left out, as their entries are items with values of their own. */
const LISTS: ReadonlyMap<string, ListForm> = new Map([
  ...Object.entries(LIST_PROPERTIES),
  [ASPECT.icons, ID_LIST],
  [ASPECT.enclosed, ID_LIST],
]);

export const isList = ({ aspect }: ValueKey): boolean => LISTS.has(aspect) || aspect === NOTE;

/** What somebody has written. */
export type TextWithChanges = Pick<SharedValue, 'text' | 'changed'>;

type Times = Map<string, number>;

/** Separates entries, as no entry of any list contains it. */
const SEPARATOR = ';';

function readTimes({ changed = '' }: TextWithChanges): Times {
  const times = changed.split(SEPARATOR).map((each): [string, number] => {
    const end = each.indexOf(' ');
    return [each.slice(end + 1), Number(each.slice(0, end))];
  });
  return new Map(times.filter(([entry, time]) => entry && time > 0));
}

function draftOf(valueKey: ValueKey, text: string, times: Times): ValueDraft {
  const changed = Array.from(times, ([entry, time]) => `${time} ${entry}`).join(SEPARATOR);
  // Only links are a property, which is automatic while there are none.
  const isAuto = Number(valueKey.aspect) > 0 ? text === '' : undefined;
  return { id: valueKey.id, aspect: valueKey.aspect, content: { text, isAuto, changed } };
}

/**
 * Applies what a step of this page has added and removed to the shared list, which the map may not show yet. `before` stood on
 * the map when the step began. Calls `onLineConflict` when others have changed the same lines of a note.
 */
export function applyStepToList(
  draft: ValueDraft,
  known: TextWithChanges | undefined,
  before: string | undefined,
  time: number,
  onLineConflict: OnLineConflict,
): ValueDraft {
  if (draft.aspect === NOTE) return applyStepToNote(draft, known, before, onLineConflict);
  const form = LISTS.get(draft.aspect);
  if (!form) return draft;
  const { text: after = '' } = draft.content;
  const now = known?.text ?? before ?? after;
  const times = readTimes(known ?? {});
  for (const entry of differing(form, before ?? now, after)) times.set(entry, time);
  return draftOf(draft, applyListChange(form, now, before ?? now, after), times);
}

/** Joins lists that were written without knowing of each other. Returns undefined when `staying` has everything already. */
export function mergeLists(
  valueKey: ValueKey,
  staying: TextWithChanges,
  others: readonly TextWithChanges[],
  before?: string,
): ValueDraft | undefined {
  const form = LISTS.get(valueKey.aspect);
  if (!form) return undefined;
  const { text: now = '' } = staying;
  const times = readTimes(staying);
  let text = now;
  for (const other of others) {
    const { text: theirs = '' } = other;
    const isChangedByThem = (entry: string) =>
      before === undefined || !form.read(before).includes(entry) || !form.read(theirs).includes(entry);
    const later = [...readTimes(other)].filter(
      ([entry, time]) => time > (times.get(entry) ?? 0) && isChangedByThem(entry),
    );
    for (const [entry, time] of later) times.set(entry, time);
    text = withEntriesOf(form, text, theirs, new Set(later.map(([entry]) => entry)));
  }
  // Two people may have taken out all topics between them: then the boundary keeps those of `staying`.
  const isEmptied = valueKey.aspect === ASPECT.enclosed && text === '';
  return text === now || isEmptied ? undefined : draftOf(valueKey, text, times);
}
