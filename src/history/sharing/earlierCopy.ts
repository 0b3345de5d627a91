/**
 * The room of a map has ended while a page was away, and the page opens the stored map: what it brings into that from the
 * copy that it had open.
 */
import type { GuidD } from '../../foundation/guid.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { isMapItem } from '../../model/live/walks.ts';
import type { MapBringer } from './bringMap.ts';
import { type FormerWords, presentWordsOn } from './formerWords.ts';
import { isDeletion } from './leftWork.ts';
import { neededFor } from './needed.ts';
import { type Draft, readItems, readPictures } from './readStep.ts';
import { readPresent, type Written } from './replaced.ts';
import {
  ASPECT,
  isPlace,
  keyOf,
  readKey,
  readValue,
  type SharedValues,
  type Thing,
  textOfValue,
} from './values.ts';
import { isWords, LINKS } from './words.ts';
import { alsoKnown } from './work.ts';

/** An open map, and what its page knows of it. */
export interface Copy {
  readonly map: PMapDocument;
  readonly values: SharedValues;
  readonly bringer: MapBringer;
  readonly former: FormerWords;
}

type Work = ReadonlyMap<string, Written>;

/** Who only moves an item, or has deleted it, does not need it to be there. */
export const isWork = (thing: Thing | undefined): thing is Thing =>
  thing !== undefined && !isPlace(thing) && thing.aspect !== ASPECT.is;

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
  const items = things.filter(isWork).map(({ id }) => map.getMapItemByUID(id));
  const worked: ReadonlySet<unknown> = neededFor(items.filter(isMapItem), values);
  const isDeleted = (id: GuidD) => here.values.get({ id, aspect: ASPECT.is }) !== undefined;
  const missing = map.allMapItems.filter(({ guID }) => !here.bringer.find(guID));
  const wanted = missing
    .filter((item) => worked.has(item) || (isOlder && !isDeleted(item.guID)))
    .map(({ guID }) => guID);
  const besides = isOlder ? besideItems(earlier, here).filter((draft) => !written.has(keyOf(draft))) : [];

  const all = new Map([...written].filter(([key, { text }]) => !isUndone(map, key, text)));
  const places = earlier.bringer.places.tell(map.getTopicsByUID(wanted));
  for (const [place, draft] of [...readItems(map, wanted), ...places, ...besides].entries()) {
    // They keep their order.
    const { made = place + 1 } = values.get(draft) ?? {};
    const value = { time: me.now(), page: me.page, kind: 0, made, ...draft.content };
    all.set(keyOf(draft), { text: textOfValue(value) });
  }
  return new Map(Array.from(all, ([key, each]) => [key, judge(key, each, earlier, here)]));
}

/** What else the stored map may lack. What somebody has changed since it was opened here stays so. */
function besideItems({ map, bringer }: Copy, here: Copy): Draft[] {
  const present = map.allMapItems.filter(({ guID }) => here.bringer.find(guID));
  const pictures = readPictures(map, (id) => here.bringer.isKnown(id));
  const all = [...present.flatMap(presentWordsOn), ...pictures, ...bringer.views.all];
  return all.filter((draft) => !here.values.get(draft));
}

/** What one has deleted there, others may have brought back since: then it stays. */
function isUndone(map: PMapDocument, key: string, text: string): boolean {
  const thing = readKey(key);
  if (!thing || !isDeletion(key, text)) return false;
  return (map.getMapItemByUID(thing.id) ?? map.getOtherItemByUID(thing.id)) !== null;
}

/**
 * Tells in the place of what something was written. Words that the earlier copy has known before are older than what was
 * written there; any others have come since, and stay.
 */
function judge(key: string, written: Written, { former }: Copy, here: Copy): Written {
  const thing = readKey(key);
  const item = thing && here.bringer.find(thing.id);
  if (!item) return written;
  const present = readPresent(item, thing.aspect);
  const value = readValue(written.text);
  if (thing.aspect === ASPECT.is) {
    // Nothing tells of a new item what stood there.
    if (!value || value.text !== undefined || !former.hasAllOn(item)) return written;
    // Others who have come back may just have said these words again.
    const knownWords = alsoKnown(here.values, thing.id, value);
    return { text: textOfValue({ ...value, knownWords }), replaced: present };
  }
  if (!isWords(thing) || thing.aspect === LINKS) return written;
  // Somebody else who has come back may just have said again what these have replaced.
  if (value && present === written.replaced)
    return { ...written, text: textOfValue({ ...value, time: here.values.nextTime(value.time) }) };
  return {
    ...written,
    replaced: !present || former.has(thing, present) ? present : (written.replaced ?? ''),
  };
}
