/**
 * When the room of a map has ended while a page was away, the page opens the stored map again. This finds what it has to bring
 * along from the copy that it had open before.
 */
import type { Guid } from '../../foundation/guid.ts';
import type { MindMap } from '../../model/live/map.ts';
import { isMapItem } from '../../model/live/walks.ts';
import { readPresent, type Written } from '../conflicts/replaced.ts';
import { isWords, LINKS } from '../conflicts/words.ts';
import { alsoKnown } from '../conflicts/work.ts';
import type { MapUpdater } from '../incoming/mapUpdater.ts';
import { type Draft, readItems, readPictures } from '../readStep.ts';
import { neededFor, needsItem } from '../undelete/needed.ts';
import { ASPECT, readKey, readValue, type SharedValues, textOfKey, textOfValue } from '../values.ts';
import { type FormerWords, presentWordsOn } from './formerWords.ts';
import { isWrittenDeletion } from './leftWork.ts';

/** An open map, and what its page knows of it. */
export interface Copy {
  readonly map: MindMap;
  readonly values: SharedValues;
  readonly updater: MapUpdater;
  readonly former: FormerWords;
}

type Work = ReadonlyMap<string, Written>;

/**
 * What was written in the earlier copy, with the items that it needs and others have deleted meanwhile. When the stored map
 * is older than the one with which that copy began, everything else that it lacks comes as well.
 */
export function workFrom(
  earlier: Copy,
  here: Copy,
  written: Work,
  isOlder: boolean,
  me: { readonly page: string; now(): number },
): Work {
  const { map, values } = earlier;
  const things = Array.from(written.keys(), readKey);
  const items = things.filter(needsItem).map(({ id }) => map.getItem(id));
  const worked: ReadonlySet<unknown> = neededFor(items.filter(isMapItem), values);
  const isDeleted = (id: Guid) => here.values.get({ id, aspect: ASPECT.is }) !== undefined;
  const missing = map.allMapItems.filter(({ id }) => !here.updater.find(id));
  const wanted = missing
    .filter((item) => worked.has(item) || (isOlder && !isDeleted(item.id)))
    .map(({ id }) => id);
  const besides = isOlder ? besideItems(earlier, here).filter((draft) => !written.has(textOfKey(draft))) : [];

  const all = new Map([...written].filter(([key, { text }]) => !isUndone(map, key, text)));
  const places = earlier.updater.places.readShown(map.getTopics(wanted));
  for (const [place, draft] of [...readItems(map, wanted), ...places, ...besides].entries()) {
    // Without an age, items keep the order of this list.
    const { made = place + 1 } = values.get(draft) ?? {};
    const value = { time: me.now(), page: me.page, kind: 0, made, ...draft.content };
    all.set(textOfKey(draft), { text: textOfValue(value) });
  }
  return new Map(Array.from(all, ([key, each]) => [key, withPresentReplaced(key, each, earlier, here)]));
}

/** Words, pictures and recorded views that the stored map may lack, except where somebody has changed them since. */
function besideItems({ map, updater }: Copy, here: Copy): Draft[] {
  const present = map.allMapItems.filter(({ id }) => here.updater.find(id));
  const pictures = readPictures(map, (id) => here.updater.isKnown(id));
  const all = [...present.flatMap(presentWordsOn), ...pictures, ...updater.views.all];
  return all.filter((draft) => !here.values.get(draft));
}

/** Whether this is the deletion of an item that others have brought back since. */
function isUndone(map: MindMap, key: string, text: string): boolean {
  const thing = readKey(key);
  if (!thing || !isWrittenDeletion(key, text)) return false;
  return (map.getItem(thing.id) ?? map.getCustomProperty(thing.id)) !== null;
}

/**
 * Sets what a written value has `replaced`, by which others decide whether it holds. Words that the earlier copy had before are
 * older than the value; any others have come since, and stay.
 */
function withPresentReplaced(key: string, written: Written, { former }: Copy, here: Copy): Written {
  const thing = readKey(key);
  const item = thing && here.updater.find(thing.id);
  if (!item) return written;
  const present = readPresent(item, thing.aspect);
  const value = readValue(written.text);
  if (thing.aspect === ASPECT.is) {
    // A new item has replaced nothing.
    if (!value || value.text !== undefined || !former.hasAllOn(item)) return written;
    // Other pages that have come back may just have sent these words again, with new times.
    const knownWords = alsoKnown(here.values, thing.id, value);
    return { text: textOfValue({ ...value, knownWords }), replaced: present };
  }
  if (!isWords(thing) || thing.aspect === LINKS) return written;
  // Another page that has come back may just have sent the replaced words again: this value needs a later time.
  if (value && present === written.replaced)
    return { ...written, text: textOfValue({ ...value, time: here.values.nextTime(value.time) }) };
  return {
    ...written,
    replaced: !present || former.has(thing, present) ? present : (written.replaced ?? ''),
  };
}
