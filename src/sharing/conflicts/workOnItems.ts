/**
 * The work that people have done on an item, by the shared values. A deletion takes all of it along, except words and images that
 * its writer did not know. An undo or redo takes back only the user's own work. What several people have deleted stays gone, unless
 * one of them has brought it back before hearing of the others.
 */
import { Guid } from '../../foundation/guid.ts';
import { EditKind, PropertyId } from '../../model/properties/edits.ts';
import type { ValueDraft } from '../readStep.ts';
import {
  ASPECT,
  deletionKnew,
  dependenciesIn,
  isHandle,
  MAP_ID,
  NOT_BY_USER,
  type SharedValue,
  type SharedValues,
  type ValueKey,
} from '../values.ts';
import { isWords } from './words.ts';

/** These only change how an item is shown, and don't count as work. */
const VIEWS: ReadonlySet<number> = new Set([
  PropertyId.property_Change_Topic_IsCollapsed,
  PropertyId.property_Change_Topic_LayoutStructure,
]);

/** Styles of the whole map also colour topics that nobody has worked on, so they don't count as work on an item. */
const MAP_STYLE_KINDS: ReadonlySet<number> = new Set([
  EditKind.property_Change_Map_mapStyles,
  EditKind.property_Change_Map_hasRainbowStyle,
]);

/** Whether somebody has written or chosen this property of an item. */
export const isChoice = (property: number, { kind }: SharedValue): boolean =>
  property > 0 && !VIEWS.has(property) && !isHandle(property) && !MAP_STYLE_KINDS.has(kind);

/** Empty and automatic values are no work. */
const isWork = ({ aspect }: ValueKey, value: SharedValue): boolean =>
  Boolean(value.text) &&
  value.text !== Guid.empty &&
  !value.isAuto &&
  (aspect === ASPECT.icons || isChoice(Number(aspect), value));

interface Work extends ValueKey {
  readonly value: SharedValue;
}

/** The values that hang other items on this one, which can't be without it. A boundary can, if it encloses other topics, too. */
function hangingOn(values: SharedValues, id: Guid): Work[] {
  const isLost = (parent: Guid) => parent === id || values.isDeleted(parent);
  return values.hangingOn(id).flatMap((valueKey) => {
    const value = values.get(valueKey);
    if (!value || (valueKey.aspect === ASPECT.enclosed && !dependenciesIn(valueKey, value).every(isLost)))
      return [];
    // If the hanging item was deleted and brought back since, the time of that counts.
    const made = values.get({ id: valueKey.id, aspect: ASPECT.record });
    return [{ ...valueKey, value: made && made.time > value.time ? made : value }];
  });
}

/** All work on an item, the latest first. */
function workOn(values: SharedValues, id: Guid): Work[] {
  const own = values.aspectsOf(id).flatMap((valueKey) => {
    const value = values.get(valueKey);
    return value && isWork(valueKey, value) ? [{ ...valueKey, value }] : [];
  });
  return [...own, ...hangingOn(values, id)].sort((a, b) => b.value.time - a.value.time);
}

/** The text by which a deletion tells what work its writer knew. */
export const timesOfWork = (values: SharedValues, id: Guid): string =>
  workOn(values, id)
    .map(({ value }) => value.time)
    .join(',');

/** The text by which a deletion that is sent once more tells what work its writer knows by now. */
export const timesOfWorkKnownNow = (
  values: SharedValues,
  id: Guid,
  { knownWords = '' }: SharedValue,
): string => `${knownWords},${timesOfWork(values, id)}`;

/** The value by which somebody has moved a topic, or one above it, out of a deleted branch without knowing of the deletion. */
function savedBy(values: SharedValues, id: Guid, deletion: SharedValue): SharedValue[] {
  const passed = new Set<Guid>();
  let [item, before] = [id, deletion.goneWith];
  while (before && !passed.has(item)) {
    passed.add(item);
    const valueKey = { id: item, aspect: ASPECT.parent };
    const parentValue = values.get(valueKey);
    const [parent = MAP_ID] = parentValue ? dependenciesIn(valueKey, parentValue) : [before];
    const parentRecord = values.get({ id: parent, aspect: ASPECT.record });
    if (!parentRecord || parentRecord.text !== undefined) {
      // A parent that was brought back after the move had been deleted as well, so the move has not saved the topic.
      const isSaved = parentValue && parent !== before && parentValue.time > (parentRecord?.time ?? 0);
      return isSaved ? [parentValue] : [];
    }
    [item, before] = [parent, parentRecord.goneWith];
  }
  return [];
}

/** Whether it outlives a deletion that did not know it. Icons and colours don't: they are chosen again at once. */
const isPrecious = (work: ValueKey): boolean =>
  isWords(work) || work.aspect === String(PropertyId.property_Change_Topic_image);

/** The work on an item that the writer of its deletion did not know, the latest first. The item has to come back for it. */
export function unknownWorkOn(values: SharedValues, id: Guid, deletion: SharedValue): SharedValue[] {
  if (deletion.text !== undefined) return [];
  const unknown = workOn(values, id)
    .filter((work) => deletion.isCareful || (work.id === id && isPrecious(work)))
    .map(({ value }) => value)
    .filter(({ time }) => !deletionKnew(deletion, time));
  return [...unknown, ...savedBy(values, id, deletion)];
}

/** When somebody else has deleted an item that was deleted here, too: one deletion that names all work that either knew. */
export function mergedDeletion(
  values: SharedValues,
  page: string,
  valueKey: ValueKey,
  rivals: () => readonly (SharedValue | undefined)[],
): ValueDraft | undefined {
  const now = valueKey.aspect === ASPECT.record ? values.get(valueKey) : undefined;
  if (!now || now.text !== undefined) return undefined;
  const deletions = [now, ...rivals()].filter((value) => value !== undefined && value.text === undefined);
  if (!deletions.some((value) => value?.page === page)) return undefined;
  // Taken from the deletions, as the work itself may not have arrived yet.
  const known = new Set(deletions.flatMap((value) => value?.knownWords?.split(',').map(Number) ?? []));
  // An empty text is read as 0.
  known.delete(0);
  if ([...known].every((time) => deletionKnew(now, time))) return undefined;
  // Only if both were undos: otherwise one of the two meant to delete the item.
  const isCareful = deletions.every((value) => value?.isCareful) || undefined;
  return { ...valueKey, content: { itemType: now.itemType, isCareful, knownWords: [...known].join(',') } };
}

/** Whether this is a deletion that `mergedDeletion` has written. */
export const isMergedDeletion = ({ aspect }: ValueKey, { text, kind }: SharedValue): boolean =>
  aspect === ASPECT.record && text === undefined && kind === NOT_BY_USER;

/**
 * When two people have deleted an item, and one of them has brought it back without knowing of the other, as by pasting what was
 * cut: the value by which the item stays.
 */
export function broughtBack(
  values: SharedValues,
  { id, aspect }: ValueKey,
  rivals: () => readonly (SharedValue | undefined)[],
): ValueDraft | undefined {
  const now = values.get({ id, aspect });
  if (!now || !isMergedDeletion({ id, aspect }, now)) return undefined;
  const back = rivals().find((value) => value?.text !== undefined);
  return back && { id, aspect, content: { itemType: back.itemType, owner: back.owner, text: back.text } };
}
