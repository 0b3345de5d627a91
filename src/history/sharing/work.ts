/**
 * What people have done on an item, as the shared values tell it. Whoever deletes an item means to take all of that along but the
 * words that they have not heard of; an undo or redo takes back one's own work alone.
 */
import { GuidD } from '../../foundation/guid.ts';
import { TRMainNameEnum as Kinds, TRPropertyNameEnum as Properties } from '../../model/properties/edits.ts';
import type { Draft } from './readStep.ts';
import {
  ASPECT,
  hostsIn,
  MAP_ID,
  type SharedValue,
  type SharedValues,
  type Thing,
  UNCHOSEN,
  wereKnown,
} from './values.ts';
import { isWords } from './words.ts';
import { isHandle } from './writeProperty.ts';

/** How an item is shown is nobody's work. */
const VIEWS: ReadonlySet<number> = new Set([
  Properties.property_Change_Topic_IsCollapsed,
  Properties.property_Change_Topic_LayoutStructure,
]);

/** These give colours to topics of which nobody may have thought. */
const ABOUT_ALL: ReadonlySet<number> = new Set([
  Kinds.property_Change_Map_mapStyles,
  Kinds.property_Change_Map_hasRainbowStyle,
]);

/** Whether somebody has written or chosen this property of an item. */
export const isChoice = (property: number, { kind }: SharedValue): boolean =>
  property > 0 && !VIEWS.has(property) && !isHandle(property) && !ABOUT_ALL.has(kind);

/** Nobody misses what is empty, or follows by itself. */
const isWork = ({ aspect }: Thing, value: SharedValue): boolean =>
  Boolean(value.text) &&
  value.text !== GuidD.empty &&
  !value.isAuto &&
  (aspect === ASPECT.icons || isChoice(Number(aspect), value));

interface Work extends Thing {
  readonly value: SharedValue;
}

/** What is on an item and cannot be without it. A boundary does without one of several topics. */
function hangingOn(values: SharedValues, id: GuidD): Work[] {
  const isLost = (host: GuidD) => host === id || values.isDeleted(host);
  return values.hangingOn(id).flatMap((thing) => {
    const value = values.get(thing);
    if (!value || (thing.aspect === ASPECT.enclosed && !hostsIn(thing, value).every(isLost))) return [];
    // It may have hung there before, and have come back.
    const made = values.get({ id: thing.id, aspect: ASPECT.is });
    return [{ ...thing, value: made && made.time > value.time ? made : value }];
  });
}

/** All that was done on an item, the last first. */
export function workOn(values: SharedValues, id: GuidD): Work[] {
  const own = values.aspectsOf(id).flatMap((thing) => {
    const value = values.get(thing);
    return value && isWork(thing, value) ? [{ ...thing, value }] : [];
  });
  return [...own, ...hangingOn(values, id)].sort((a, b) => b.value.time - a.value.time);
}

/** As a deletion tells what of it its writer knew. */
export const timesOfWork = (values: SharedValues, id: GuidD): string =>
  workOn(values, id)
    .map(({ value }) => value.time)
    .join(',');

/** The same where a deletion is told once more: whoever does that also knows what has been done since. */
export const alsoKnown = (values: SharedValues, id: GuidD, { knownWords = '' }: SharedValue): string =>
  `${knownWords},${timesOfWork(values, id)}`;

/** Where somebody has hung it, alone or with its branch, who did not know that what it had hung on was to go. */
function savedBy(values: SharedValues, id: GuidD, deletion: SharedValue): SharedValue[] {
  const passed = new Set<GuidD>();
  let [item, before] = [id, deletion.goneWith];
  while (before && !passed.has(item)) {
    passed.add(item);
    const thing = { id: item, aspect: ASPECT.parent };
    const hung = values.get(thing);
    const [host = MAP_ID] = hung ? hostsIn(thing, hung) : [before];
    const told = values.get({ id: host, aspect: ASPECT.is });
    if (!told || told.text !== undefined) {
      // What has come back since was gone, too, when others heard of this.
      const isSaved = hung && host !== before && hung.time > (told?.time ?? 0);
      return isSaved ? [hung] : [];
    }
    [item, before] = [host, told.goneWith];
  }
  return [];
}

/** What is missed on an item, since whoever has deleted it did not know of it. The last comes first. */
export function missedOn(values: SharedValues, id: GuidD, deletion: SharedValue): SharedValue[] {
  if (deletion.text !== undefined) return [];
  const unknown = workOn(values, id)
    .filter((work) => deletion.isCareful || (work.id === id && isWords(work)))
    .map(({ value }) => value)
    .filter(({ time }) => !wereKnown(deletion, time));
  return [...unknown, ...savedBy(values, id, deletion)];
}

/** Somebody else has deleted an item that was deleted here, too: nobody misses what either of the two knew. */
export function bothDeleted(
  values: SharedValues,
  page: string,
  thing: Thing,
  outdone: () => readonly (SharedValue | undefined)[],
): Draft | undefined {
  const now = thing.aspect === ASPECT.is ? values.get(thing) : undefined;
  if (!now || now.text !== undefined) return undefined;
  const deletions = [now, ...outdone()].filter((value) => value !== undefined && value.text === undefined);
  if (!deletions.some((value) => value?.page === page)) return undefined;
  // What they knew may not have arrived yet.
  const known = new Set(deletions.flatMap((value) => value?.knownWords?.split(',').map(Number) ?? []));
  // Who knew nothing has named none.
  known.delete(0);
  if ([...known].every((time) => wereKnown(now, time))) return undefined;
  // One of the two may have meant it.
  const isCareful = deletions.every((value) => value?.isCareful) || undefined;
  return { ...thing, content: { itemType: now.itemType, isCareful, knownWords: [...known].join(',') } };
}

/** Two have deleted an item, as `bothDeleted` tells it. */
export const isAgreedDeletion = ({ aspect }: Thing, { text, kind }: SharedValue): boolean =>
  aspect === ASPECT.is && text === undefined && kind === UNCHOSEN;

/** One of the two has brought it back without having heard of that, as by pasting what was cut: so it has not been given up. */
export function broughtBack(
  values: SharedValues,
  { id, aspect }: Thing,
  outdone: () => readonly (SharedValue | undefined)[],
): Draft | undefined {
  const now = values.get({ id, aspect });
  if (!now || !isAgreedDeletion({ id, aspect }, now)) return undefined;
  const back = outdone().find((value) => value?.text !== undefined);
  return back && { id, aspect, content: { itemType: back.itemType, owner: back.owner, text: back.text } };
}
