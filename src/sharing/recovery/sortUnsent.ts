/**
 * Sorts work that may not have reached the others: what is sent again, and what has to give way, since others have changed the
 * same things. That may be days later.
 */
import type { Guid } from '../../foundation/guid.ts';
import { isTopic } from '../../model/live/item.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import { isList } from '../conflicts/lists.ts';
import { type LineConflict, NOTE } from '../conflicts/notes.ts';
import { isWordsOrList, mergeWords } from '../conflicts/words.ts';
import { isMergedDeletion, timesOfWorkKnownNow, unknownWorkOn } from '../conflicts/workOnItems.ts';
import { hasUnknownLine } from '../deletedInUse/needed.ts';
import { listOfReplaced, type Replaced, readPresent } from '../outgoing/replaced.ts';
import type { ValueDraft } from '../readStep.ts';
import {
  ASPECT,
  isPlace,
  NOT_BY_USER,
  placeKeyOf,
  readKey,
  readValue,
  type SharedValue,
  type SharedValues,
  textOfKey,
  textOfValue,
  type ValueKey,
} from '../values.ts';
import type { Copy } from './earlierCopy.ts';
import type { UnsentValues } from './unsentInMemory.ts';

interface SortedWork {
  /** The values to send again, by key. */
  readonly unsent: Map<string, string>;
  /** What stood there before, by key. */
  readonly replaced: Map<string, Replaced>;
  /** What the values in `unsent` are about. */
  readonly valueKeys: ValueKey[];
  /** Topics that were moved aside, but whose new places are not sent again: they may lie on others. */
  readonly blocking: Guid[];
  /** Values that had arrived. The page closed before it knew of that, and of what others did in the meantime. */
  readonly arrived: Map<Guid, SharedValue>;
  /** Notes and lists that hold both what was written then and what others have written. */
  readonly joined: ValueDraft[];
  readonly ownTextsReplaced: string[];
  /** Topics in whose notes others have changed the same lines. */
  readonly lineConflicts: LineConflict[];
}

/** Whether a written value is the deletion of an item. */
export const isWrittenDeletion = (key: string, text: string): boolean =>
  readKey(key)?.aspect === ASPECT.record && readValue(text)?.text === undefined;

/** Values that are to be sent again are written as if they were changed now. */
export function sortUnsent(
  written: UnsentValues,
  copy: Copy,
  me: { readonly page: string; now(): number },
): SortedWork {
  const { values, updater } = copy;
  const work: SortedWork = {
    unsent: new Map(),
    replaced: new Map(),
    valueKeys: [],
    blocking: [],
    arrived: new Map(),
    joined: [],
    ownTextsReplaced: [],
    lineConflicts: [],
  };
  for (const [key, { text, replaced: before }] of written) {
    const valueKey = readKey(key);
    const value = readValue(text);
    if (!valueKey || !value) continue;
    // Work on a deleted item that the deletion did not know.
    const unheard = valueKey.aspect === ASPECT.record ? unknownWorkOn(values, valueKey.id, value) : [];
    const isMissed =
      unheard.some(({ page }) => page !== me.page) ||
      (isWrittenDeletion(key, text) &&
        hasUnknownLine(updater.find(valueKey.id), (line) => isDeletedKnowingly(line, written, values)));
    if (isMissed || isChangedSince(valueKey, value, written, copy)) {
      if (isPlace(valueKey) && value.kind === NOT_BY_USER) work.blocking.push(valueKey.id);
      if (values.get(valueKey)?.time === value.time) work.arrived.set(valueKey.id, value);
      const item = updater.find(valueKey.id);
      const present = values.get(valueKey) ?? { text: (item && readPresent(item, valueKey.aspect)) ?? '' };
      const words = mergeWords(valueKey, present, [value], listOfReplaced(before));
      work.joined.push(...words.joined);
      work.ownTextsReplaced.push(...words.replacedTexts);
      work.lineConflicts.push(...(words.lineConflicts ?? []));
      continue;
    }
    if (before !== undefined) work.replaced.set(key, before);
    const isDeleting = isWrittenDeletion(key, text);
    // Includes the page's own words on the item, which have just been sent again with new times.
    const knownWords = isDeleting ? timesOfWorkKnownNow(values, valueKey.id, value) : value.knownWords;
    // This page can't bring back an item that it no longer has. Under the name of the closed page, others will do it.
    const isGone = !isDeleting && values.concernedBy(valueKey, value).some((id) => values.isDeleted(id));
    const repeated = {
      ...value,
      page: isGone ? value.page : me.page,
      time: values.nextTime(me.now()),
      knownWords,
    };
    values.put(valueKey, repeated);
    work.unsent.set(key, textOfValue(repeated));
    work.valueKeys.push(valueKey);
  }
  return work;
}

/** Whether the page that deleted an end of this line has deleted the line, too, and knew its present text. */
function isDeletedKnowingly(line: Relationship, written: UnsentValues, values: SharedValues): boolean {
  const { text, replaced } = written.get(textOfKey({ id: line.id, aspect: ASPECT.record })) ?? {};
  const deletion = readValue(text);
  const isNamedSince = replaced !== undefined && replaced !== readPresent(line, ASPECT.record);
  return deletion !== undefined && !isNamedSince && unknownWorkOn(values, line.id, deletion).length === 0;
}

/** Whether others have changed what this value is about, so that theirs stays, or is joined with it. */
function isChangedSince(valueKey: ValueKey, value: SharedValue, written: UnsentValues, copy: Copy): boolean {
  const item = copy.updater.find(valueKey.id);
  // An item that exists needs no record, least of all the one from another copy of the map.
  if (item && valueKey.aspect === ASPECT.record && value.text !== undefined) return true;
  const before = written.get(textOfKey(valueKey))?.replaced;
  const known = copy.values.get(valueKey);
  if (known) return staysInRoom(known, valueKey, value, before);

  // Nobody has touched it in this room, but the map may have been stored since.
  if (valueKey.aspect === ASPECT.view) return copy.updater.slides.isStored(value.text);
  if (!item) return false;
  if (before !== undefined || isList(valueKey)) return readPresent(item, valueKey.aspect) !== before;
  // The place is beside another parent than the present one: the page had rehung the topic after it was made.
  if (isPlace(valueKey) && isTopic(item) && valueKey.aspect !== placeKeyOf(item).aspect) return false;
  // If the page had made the item, and it exists, its values have arrived. But items that were cut and pasted existed before.
  const made = written.get(textOfKey({ id: valueKey.id, aspect: ASPECT.record }));
  return made !== undefined && made.replaced === undefined;
}

/** Whether what the room has stays. The unsent value was written in the place of `before`. */
function staysInRoom(known: SharedValue, valueKey: ValueKey, value: SharedValue, before?: Replaced): boolean {
  // Two people had deleted the item, and one of them has brought it back, as by pasting what was cut.
  if (known.text !== undefined && isMergedDeletion(valueKey, value)) return true;
  if (value.text !== undefined && isMergedDeletion(valueKey, known)) return false;
  // Notes are joined instead, so that lines of others stay, whenever they were written.
  if (valueKey.aspect === NOTE) return true;
  // So is a list that the page had joined itself: that was to replace what others had added, too, and they may have taken it out since.
  if (isList(valueKey) && (before === undefined || value.kind === NOT_BY_USER)) return true;
  // If the present words or list are not those that were replaced, somebody has changed them whom the page had not heard of.
  const isUnheard = known.page !== value.page && (known.text ?? '') !== (before ?? '');
  if (isWordsOrList(valueKey) && before !== undefined && isUnheard) return true;
  // Of everything else, the later value stays. One with the same time is this very one, which has arrived after all.
  return known.time >= value.time;
}
