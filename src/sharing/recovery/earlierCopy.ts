/**
 * When the room of a map has ended while a page was away, the page opens the stored map again. This finds what it has to bring
 * along from the copy that it had open before.
 */

import type { Guid } from '../../foundation/guid.ts';
import { isMapItem } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import { isWords, LINKS } from '../conflicts/words.ts';
import { timesOfWorkKnownNow } from '../conflicts/workOnItems.ts';
import { neededFor, needsItem } from '../deletedInUse/needed.ts';
import type { MapUpdater } from '../incoming/mapUpdater.ts';
import { readPresent } from '../outgoing/replaced.ts';
import { readItems, readPictures, type ValueDraft } from '../readStep.ts';
import { ASPECT, readKey, readValue, type SharedValues, textOfKey, textOfValue } from '../values.ts';
import { type FormerWords, presentWordsOn } from './formerWords.ts';
import { isWrittenDeletion } from './sortUnsent.ts';
import type { UnsentValue, UnsentValues } from './unsentInMemory.ts';

/** An open map, and what its page knows of it. */
export interface Copy {
  readonly map: MindMap;
  readonly values: SharedValues;
  readonly updater: MapUpdater;
  readonly former: FormerWords;
}

/**
 * What was written in the earlier copy, with the items that it needs and others have deleted meanwhile. When the stored map
 * is older than the one with which that copy began, everything else that it lacks comes as well.
 */
export function workFrom(
  earlier: Copy,
  current: Copy,
  written: UnsentValues,
  isOlder: boolean,
  me: { readonly page: string; now(): number },
): UnsentValues {
  const { map, values } = earlier;
  const valueKeys = Array.from(written.keys(), readKey);
  const items = valueKeys.filter(needsItem).map(({ id }) => map.getItem(id));
  const worked: ReadonlySet<unknown> = neededFor(items.filter(isMapItem), values);
  const isDeleted = (id: Guid) => current.values.get({ id, aspect: ASPECT.record }) !== undefined;
  const missing = map.allMapItems.filter(({ id }) => !current.updater.find(id));
  const wanted = missing
    .filter((item) => worked.has(item) || (isOlder && !isDeleted(item.id)))
    .map(({ id }) => id);
  const besides = isOlder
    ? missingValues(earlier, current).filter((draft) => !written.has(textOfKey(draft)))
    : [];

  const all = new Map([...written].filter(([key, { text }]) => !isUndone(map, key, text)));
  const places = earlier.updater.places.readShown(map.getTopics(wanted));
  for (const [index, draft] of [...readItems(map, wanted), ...places, ...besides].entries()) {
    // Without an age, items keep the order of this list.
    const { made = index + 1 } = values.get(draft) ?? {};
    const value = { time: me.now(), page: me.page, kind: 0, made, ...draft.content };
    all.set(textOfKey(draft), { text: textOfValue(value) });
  }
  return new Map(Array.from(all, ([key, each]) => [key, withPresentReplaced(key, each, earlier, current)]));
}

/** Words, pictures and recorded views that the stored map may lack, except where somebody has changed them since. */
function missingValues({ map, updater }: Copy, current: Copy): ValueDraft[] {
  const present = map.allMapItems.filter(({ id }) => current.updater.find(id));
  const pictures = readPictures(map, (id) => current.updater.isKnown(id));
  const all = [...present.flatMap(presentWordsOn), ...pictures, ...updater.slides.all];
  return all.filter((draft) => !current.values.get(draft));
}

/** Whether this is the deletion of an item that others have brought back since. */
function isUndone(map: MindMap, key: string, text: string): boolean {
  const valueKey = readKey(key);
  if (!valueKey || !isWrittenDeletion(key, text)) return false;
  return (map.getItem(valueKey.id) ?? map.getCustomProperty(valueKey.id)) !== null;
}

/**
 * Sets what a written value has `replaced`, by which others decide whether it holds. Words that the earlier copy had before are
 * older than the value; any others have come since, and stay.
 */
function withPresentReplaced(
  key: string,
  written: UnsentValue,
  { former }: Copy,
  current: Copy,
): UnsentValue {
  const valueKey = readKey(key);
  const item = valueKey && current.updater.find(valueKey.id);
  if (!item) return written;
  const present = readPresent(item, valueKey.aspect);
  const value = readValue(written.text);
  if (valueKey.aspect === ASPECT.record) {
    // A new item has replaced nothing.
    if (!value || value.text !== undefined || !former.hasAllOn(item)) return written;
    // Other pages that have come back may just have sent these words again, with new times.
    const knownWords = timesOfWorkKnownNow(current.values, valueKey.id, value);
    return { text: textOfValue({ ...value, knownWords }), replaced: present };
  }
  if (!isWords(valueKey) || valueKey.aspect === LINKS) return written;
  // Another page that has come back may just have sent the replaced words again: this value needs a later time.
  if (value && present === written.replaced)
    return { ...written, text: textOfValue({ ...value, time: current.values.nextTime(value.time) }) };
  return {
    ...written,
    replaced: !present || former.has(valueKey, present) ? present : (written.replaced ?? ''),
  };
}
