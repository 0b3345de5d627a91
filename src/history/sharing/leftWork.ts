/**
 * Work that may not have reached the others, and is said once more. That may be days later: whatever has been changed since
 * stays.
 */
import type { GuidD } from '../../foundation/guid.ts';
import { isTopic } from '../../model/live/item.ts';
import type { PRelationship } from '../../model/live/items/relationship.ts';
import type { MapBringer } from './bringMap.ts';
import { isList } from './lists.ts';
import { hasUnknownLine } from './needed.ts';
import { NOTE, type TwoVersions } from './notes.ts';
import type { Draft } from './readStep.ts';
import { listOfReplaced, type Replaced, readPresent, type Written } from './replaced.ts';
import {
  ASPECT,
  isPlace,
  keyOf,
  placeOf,
  readKey,
  readValue,
  type SharedValue,
  type SharedValues,
  type Thing,
  textOfValue,
  UNCHOSEN,
} from './values.ts';
import { bothWords, isWritten } from './words.ts';
import { alsoKnown, isAgreedDeletion, missedOn } from './work.ts';

interface LeftWork {
  /** What is said again, by key, and what stood there before. */
  readonly again: Map<string, string>;
  readonly replaced: Map<string, Replaced>;
  readonly things: Thing[];
  /** They may have arrived before they went aside. */
  readonly inTheWay: GuidD[];
  /** The page closed before it knew of that, and of what others did in the meantime. */
  readonly arrived: Map<GuidD, SharedValue>;
  /** Notes and lists that hold both what was written then and what others have written. */
  readonly joined: Draft[];
  /** Texts in the place of which others have written theirs. */
  readonly givenWay: string[];
  /** Topics in whose notes others have changed the same lines. */
  readonly twice: TwoVersions[];
}

/** Something was deleted, as the shared values tell it. */
export const isDeletion = (key: string, text: string): boolean =>
  readKey(key)?.aspect === ASPECT.is && readValue(text)?.text === undefined;

/** Signs what is to be said again as if it were changed now. */
export function sortLeftWork(
  written: ReadonlyMap<string, Written>,
  values: SharedValues,
  bringer: MapBringer,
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
    twice: [],
  };
  for (const [key, { text, replaced: before }] of written) {
    const thing = readKey(key);
    const value = readValue(text);
    if (!thing || !value) continue;
    // What was deleted without knowing what somebody had written on it.
    const unheard = thing.aspect === ASPECT.is ? missedOn(values, thing.id, value) : [];
    const isMissed =
      unheard.some(({ page }) => page !== me.page) ||
      (isDeletion(key, text) &&
        hasUnknownLine(bringer.find(thing.id), (line) => isGoing(line, written, values)));
    if (isMissed || isChangedSince(thing, value, written, values, bringer)) {
      if (isPlace(thing) && value.kind === UNCHOSEN) work.inTheWay.push(thing.id);
      if (values.get(thing)?.time === value.time) work.arrived.set(thing.id, value);
      const item = bringer.find(thing.id);
      const present = values.get(thing) ?? { text: (item && readPresent(item, thing.aspect)) ?? '' };
      const words = bothWords(thing, present, [value], listOfReplaced(before));
      work.joined.push(...words.joined);
      work.givenWay.push(...words.givenWay);
      work.twice.push(...(words.twice ?? []));
      continue;
    }
    if (before !== undefined) work.replaced.set(key, before);
    const isDeleting = isDeletion(key, text);
    // Also one's own, which have just been said again.
    const knownWords = isDeleting ? alsoKnown(values, thing.id, value) : undefined;
    // This page cannot bring back what it has not got any more: that is left to others, as for everybody who is gone.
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

/** The line was deleted, too, with the name that it has now. */
function isGoing(line: PRelationship, written: ReadonlyMap<string, Written>, values: SharedValues): boolean {
  const { text, replaced } = written.get(keyOf({ id: line.guID, aspect: ASPECT.is })) ?? {};
  const deletion = readValue(text);
  const isNamedSince = replaced !== undefined && replaced !== readPresent(line, ASPECT.is);
  return deletion !== undefined && !isNamedSince && missedOn(values, line.guID, deletion).length === 0;
}

function isChangedSince(
  thing: Thing,
  value: SharedValue,
  written: ReadonlyMap<string, Written>,
  values: SharedValues,
  bringer: MapBringer,
): boolean {
  const item = bringer.find(thing.id);
  const { time, text, page } = value;
  // What is there needs nobody to bring it back, least of all as it was in another copy of the map.
  if (thing.aspect === ASPECT.is && text !== undefined && item) return true;
  const known = values.get(thing);
  // It was brought back by one of the two.
  if (known?.text !== undefined && isAgreedDeletion(thing, value)) return true;
  const before = written.get(keyOf(thing))?.replaced;
  // What these were not written in the place of is by somebody who was not heard of.
  const isUnheard = before !== undefined && known?.page !== page && (known?.text ?? '') !== (before ?? '');
  // Lines of others stay in a note, whenever they came.
  if (known && thing.aspect === NOTE) return true;
  // Of the same time is the very same value, which has arrived after all.
  if (known) return known.time >= time || (isWritten(thing) && isUnheard);
  // Nobody has touched it in this room, but the map may have been stored since.
  if (thing.aspect === ASPECT.view) return bringer.views.isStored(text);
  if (!item) return false;
  if (before !== undefined || isList(thing)) return readPresent(item, thing.aspect) !== before;
  // It was hung elsewhere since it was made.
  if (isPlace(thing) && isTopic(item) && thing.aspect !== placeOf(item).aspect) return false;
  // An item that was made then, and is there, has arrived. What was cut and pasted has been there before.
  const made = written.get(keyOf({ id: thing.id, aspect: ASPECT.is }));
  return made !== undefined && made.replaced === undefined;
}
