/**
 * Sorts work that may not have reached the others: what is sent again, and what has to give way, since others have changed the
 * same things. That may be days later.
 */
import type { Guid } from '../../foundation/guid.ts';
import { isTopic } from '../../model/live/item.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import { isList } from '../conflicts/lists.ts';
import { NOTE, type TwoVersions } from '../conflicts/notes.ts';
import { listOfReplaced, type Replaced, readPresent, type Written } from '../conflicts/replaced.ts';
import { isWordsOrList, mergeWords } from '../conflicts/words.ts';
import { alsoKnown, isMergedDeletion, unknownWorkOn } from '../conflicts/work.ts';
import type { MapUpdater } from '../incoming/mapUpdater.ts';
import type { Draft } from '../readStep.ts';
import { hasUnknownLine } from '../undelete/needed.ts';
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

interface LeftWork {
  /** The values to send again, by key, and what stood there before. */
  readonly again: Map<string, string>;
  readonly replaced: Map<string, Replaced>;
  /** What the values in `again` are about. */
  readonly things: ValueKey[];
  /** Topics that were moved aside, but whose new places are not sent again: they may lie on others. */
  readonly inTheWay: Guid[];
  /** Values that had arrived. The page closed before it knew of that, and of what others did in the meantime. */
  readonly arrived: Map<Guid, SharedValue>;
  /** Notes and lists that hold both what was written then and what others have written. */
  readonly joined: Draft[];
  /** Texts that others have replaced. */
  readonly givenWay: string[];
  /** Topics in whose notes others have changed the same lines. */
  readonly lineConflicts: TwoVersions[];
}

/** Whether a written value is the deletion of an item. */
export const isWrittenDeletion = (key: string, text: string): boolean =>
  readKey(key)?.aspect === ASPECT.is && readValue(text)?.text === undefined;

/** Values that are to be sent again are written as if they were changed now. */
export function sortLeftWork(
  written: ReadonlyMap<string, Written>,
  values: SharedValues,
  updater: MapUpdater,
  me: { readonly page: string; now(): number },
): LeftWork {
  const work: LeftWork = {
    again: new Map(),
    replaced: new Map(),
    things: [],
    inTheWay: [],
    arrived: new Map(),
    joined: [],
    givenWay: [],
    lineConflicts: [],
  };
  for (const [key, { text, replaced: before }] of written) {
    const thing = readKey(key);
    const value = readValue(text);
    if (!thing || !value) continue;
    // Work on a deleted item that the deletion did not know.
    const unheard = thing.aspect === ASPECT.is ? unknownWorkOn(values, thing.id, value) : [];
    const isMissed =
      unheard.some(({ page }) => page !== me.page) ||
      (isWrittenDeletion(key, text) &&
        hasUnknownLine(updater.find(thing.id), (line) => isGoing(line, written, values)));
    if (isMissed || isChangedSince(thing, value, written, values, updater)) {
      if (isPlace(thing) && value.kind === NOT_BY_USER) work.inTheWay.push(thing.id);
      if (values.get(thing)?.time === value.time) work.arrived.set(thing.id, value);
      const item = updater.find(thing.id);
      const present = values.get(thing) ?? { text: (item && readPresent(item, thing.aspect)) ?? '' };
      const words = mergeWords(thing, present, [value], listOfReplaced(before));
      work.joined.push(...words.joined);
      work.givenWay.push(...words.givenWay);
      work.lineConflicts.push(...(words.lineConflicts ?? []));
      continue;
    }
    if (before !== undefined) work.replaced.set(key, before);
    const isDeleting = isWrittenDeletion(key, text);
    // Includes the page's own words on the item, which have just been sent again with new times.
    const knownWords = isDeleting ? alsoKnown(values, thing.id, value) : undefined;
    // This page can't bring back an item that it no longer has. Under the name of the closed page, others will do it.
    const isGone = !isDeleting && values.concernedBy(thing, value).some((id) => values.isDeleted(id));
    const repeated = {
      ...value,
      page: isGone ? value.page : me.page,
      time: values.nextTime(me.now()),
      knownWords,
    };
    values.put(thing, repeated);
    work.again.set(key, textOfValue(repeated));
    work.things.push(thing);
  }
  return work;
}

/** Whether the line was deleted, too, with the text that it has now. */
function isGoing(line: Relationship, written: ReadonlyMap<string, Written>, values: SharedValues): boolean {
  const { text, replaced } = written.get(textOfKey({ id: line.id, aspect: ASPECT.is })) ?? {};
  const deletion = readValue(text);
  const isNamedSince = replaced !== undefined && replaced !== readPresent(line, ASPECT.is);
  return deletion !== undefined && !isNamedSince && unknownWorkOn(values, line.id, deletion).length === 0;
}

function isChangedSince(
  thing: ValueKey,
  value: SharedValue,
  written: ReadonlyMap<string, Written>,
  values: SharedValues,
  updater: MapUpdater,
): boolean {
  const item = updater.find(thing.id);
  const { time, text, page } = value;
  // An item that exists needs no record, least of all the one from another copy of the map.
  if (thing.aspect === ASPECT.is && text !== undefined && item) return true;
  const known = values.get(thing);
  // Two people had deleted the item, and one of them has brought it back.
  if (known?.text !== undefined && isMergedDeletion(thing, value)) return true;
  const before = written.get(textOfKey(thing))?.replaced;
  // If the present value is not the one that was replaced, somebody has changed it whom the page had not heard of.
  const isUnheard = before !== undefined && known?.page !== page && (known?.text ?? '') !== (before ?? '');
  // Notes are joined instead, so that lines of others stay, whenever they were written.
  if (known && thing.aspect === NOTE) return true;
  // A value with the same time is this very one, which has arrived after all.
  if (known) return known.time >= time || (isWordsOrList(thing) && isUnheard);
  // Nobody has touched it in this room, but the map may have been stored since.
  if (thing.aspect === ASPECT.view) return updater.views.isStored(text);
  if (!item) return false;
  if (before !== undefined || isList(thing)) return readPresent(item, thing.aspect) !== before;
  // The place is beside another parent than the present one: the page had rehung the topic after it was made.
  if (isPlace(thing) && isTopic(item) && thing.aspect !== placeKeyOf(item).aspect) return false;
  // If the page had made the item, and it exists, its values have arrived. But items that were cut and pasted existed before.
  const made = written.get(textOfKey({ id: thing.id, aspect: ASPECT.is }));
  return made !== undefined && made.replaced === undefined;
}
