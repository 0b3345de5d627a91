/** Finds what has to stay, or to come back, when somebody works on an item. */

import type { Guid } from '../../foundation/guid.ts';
import { isMapItem, isTopic, type MapItem, type MapObject } from '../../model/live/item.ts';
import { CustomProperty } from '../../model/live/items/customProperties.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import type { MindMap } from '../../model/live/map.ts';
import { dependenciesOf } from '../../model/live/walks.ts';
import { ItemType } from '../../model/properties/editEnums.ts';
import { boundarySchema } from '../../model/records/lineRecords.ts';
import { readStored } from '../../model/records/schema.ts';
import { topicSchema } from '../../model/records/topicRecord.ts';
import { lastWordsOn } from '../conflicts/words.ts';
import type { ValueDraft } from '../readStep.ts';
import type { Participants } from '../sharingPorts.ts';
import {
  ASPECT,
  deletionKnew,
  dependenciesIn,
  endsOf,
  isPlace,
  type SharedValue,
  type SharedValues,
  type ValueKey,
} from '../values.ts';

/** These tell whether an item is there, or where among its siblings. */
const NO_WORK: ReadonlySet<string> = new Set([ASPECT.record, ASPECT.siblingsAbove]);

/** Whether this is work for which the item has to exist: not its place, and not its own creation or deletion. */
export const needsItem = (valueKey: ValueKey | undefined): valueKey is ValueKey =>
  valueKey !== undefined && !isPlace(valueKey) && !NO_WORK.has(valueKey.aspect);

/** The items themselves, and the ends of lines. Topics can float without their parent, unless an undo or redo has deleted it. */
export function neededFor(items: Iterable<MapObject>, values: SharedValues): Set<MapObject> {
  const needed = new Set(items);
  // The loop also visits what is added to the set meanwhile.
  for (const item of needed) {
    const isLine = isMapItem(item) && !isTopic(item);
    for (const dependency of allDependenciesOf(item, values))
      if (isLine || isDeletedByUndo(values, dependency.id)) needed.add(dependency);
  }
  return needed;
}

function allDependenciesOf(item: MapObject, values: SharedValues): readonly MapItem[] {
  if (item instanceof CustomProperty) return [item.list.topic];
  if (!isMapItem(item)) return [];
  // Others may have hung a topic elsewhere, which the map does not show yet.
  const parentKey = { id: item.id, aspect: ASPECT.parent };
  const dependencies = dependenciesIn(parentKey, values.get(parentKey) ?? {}).map((id) =>
    item.map.getItem(id),
  );
  return [...dependenciesOf(item), ...dependencies.filter(isMapItem)];
}

/** Whether an undo or redo has deleted the item. */
export const isDeletedByUndo = (values: SharedValues, id: Guid): boolean =>
  values.get({ id, aspect: ASPECT.record })?.isCareful === true;

/** What a deleted item hung on or enclosed, by its record. */
export function formerDependenciesOf({ itemType, text, owner }: ValueDraft['content']): readonly Guid[] {
  if (owner) return [owner];
  if (itemType === ItemType.boundary) return readStored(boundarySchema, text)?.parents ?? [];
  const { refId } = readStored(topicSchema, text) ?? {};
  return itemType === ItemType.topic && refId ? [refId] : [];
}

/**
 * Lines with words of which others have deleted only an end: they may not have known the line. The page where the words were
 * written brings the end back, or any other page when their writer has left.
 */
export function linesCutOff(map: MindMap, values: SharedValues, participants: Participants): Relationship[] {
  return map.relationships
    .filter(({ id }) => isUpToThisPage(participants, lastWordsOn(values, id)) && !values.isDeleted(id))
    .filter((line) => [...neededFor([line], values)].some(({ id }) => values.isDeleted(id)));
}

/**
 * The deleted ends of lines with words that whoever has deleted the end did not know: such a line would have gone with it. This page
 * brings them back if the words were written here, or if their writer has left.
 */
export function endsCutOff(
  values: SharedValues,
  participants: Participants,
  changed: readonly ValueKey[],
): Guid[] {
  return changed
    .filter(
      ({ id, aspect }) => aspect === ASPECT.record && isUpToThisPage(participants, lastWordsOn(values, id)),
    )
    .flatMap(({ id }) => endsCutOffFrom(id, values));
}

/**
 * The deleted ends that have to come back for the last words on a line. A line that has come back after its end was deleted waits for
 * that end, with all words that were known then.
 */
export function endsCutOffFrom(line: Guid, values: SharedValues): Guid[] {
  const [record, words] = [values.get({ id: line, aspect: ASPECT.record }), lastWordsOn(values, line)];
  if (!record || !words) return [];
  return endsOf(record).filter((end) => {
    const deletion = values.get({ id: end, aspect: ASPECT.record });
    const isWaiting = deletionKnew(record, words.time) && record.time > (deletion?.time ?? 0);
    return values.isDeleted(end) && !isWaiting;
  });
}

const isUpToThisPage = (participants: Participants, words: SharedValue | undefined): boolean =>
  words !== undefined &&
  words.text !== '' &&
  (words.page === participants.page || !participants.whoIs(words.page));

/** Whether an item has a line with words that its deletion did not know. Known lines are deleted with the item. */
export const hasUnknownLine = (item: MapObject | null, isKnown: (line: Relationship) => boolean): boolean =>
  isMapItem(item) &&
  item.relationships.some((line) => line.textNode.text.getValue() !== '' && !isKnown(line));
