/**
 * Finds what others have done on an item since the step that an undo or redo takes back. Later steps of this page have been
 * undone by then, so whatever differs from what the step had left there is the work of others. It stays, with its item and all
 * that this hangs on, and the user is told. A topic's parent and place are restored all the same, but what others have taken out
 * of a branch does not return with it.
 */

import { Guid } from '../../foundation/guid.ts';
import { linesOf } from '../../foundation/texts/noteLines.ts';
import {
  type EditAction,
  isMethod,
  isProperty,
  type MethodAction,
  type ValueChange,
} from '../../history/changeRecords.ts';
import type { Deletions } from '../../history/channel.ts';
import { DELETING_METHODS } from '../../history/itemMethods.ts';
import { recordOf } from '../../model/live/commands/itemRecords.ts';
import { idOfParent } from '../../model/live/commands/reparent.ts';
import { isMapItem, isTopic, type MapItem, type MapObject } from '../../model/live/item.ts';
import type { Boundary } from '../../model/live/items/boundary.ts';
import { CustomProperty } from '../../model/live/items/customProperties.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { cellByNumber } from '../../model/live/propertyCells.ts';
import { dependenciesOf, withDependencies } from '../../model/live/walks.ts';
import { ItemType, MethodType } from '../../model/properties/editEnums.ts';
import { MethodId, PropertyId } from '../../model/properties/edits.ts';
import { type FieldTable, NO_PROPERTY_ID } from '../../model/properties/fieldKinds.ts';
import {
  BOUNDARY_FIELDS,
  CUSTOM_PROPERTY_FIELDS,
  FONT_FIELDS,
  NOTE_FIELDS,
  RELATIONSHIP_FIELDS,
  TEXT_NODE_FIELDS,
  TOPIC_FIELDS,
} from '../../model/properties/fields.ts';
import { boundarySchema, relationshipSchema } from '../../model/records/lineRecords.ts';
import { imageSchema } from '../../model/records/pictureRecords.ts';
import { readStored } from '../../model/records/schema.ts';
import { customPropertySchema } from '../../model/records/smallRecords.ts';
import { type TopicRecord, topicSchema } from '../../model/records/topicRecord.ts';
import { isList } from '../conflicts/lists.ts';
import { NOTE } from '../conflicts/notes.ts';
import { isChoice } from '../conflicts/workOnItems.ts';
import {
  ASPECT,
  dependenciesIn,
  isHandle,
  MAP_ID,
  NOT_BY_USER,
  type SharedValue,
  type SharedValues,
} from '../values.ts';

const KINDS = {
  topic: { schema: topicSchema, fields: TOPIC_FIELDS },
  relationship: { schema: relationshipSchema, fields: RELATIONSHIP_FIELDS },
  boundary: { schema: boundarySchema, fields: BOUNDARY_FIELDS },
} as const;

const NESTED_FIELDS: Readonly<Record<string, FieldTable>> = {
  font: FONT_FIELDS,
  note: NOTE_FIELDS,
  textNode: TEXT_NODE_FIELDS,
};

/** What can be written or chosen on an item, by the numbers of its properties. */
function chosenIn(record: object, fields: FieldTable): Map<number, string> {
  const chosen = new Map<number, string>();
  for (const [name, value = ''] of Object.entries(record)) {
    const part = NESTED_FIELDS[name];
    const id = fields[name]?.id ?? NO_PROPERTY_ID;
    if (part) for (const [number, text] of chosenIn(Object(value), part)) chosen.set(number, text);
    else if (id !== NO_PROPERTY_ID && value !== Guid.empty) chosen.set(id, String(value));
  }
  return chosen;
}

/** Custom properties are compared by content, as undo may have brought them back with other identifiers. */
const entriesOf = ({
  iconIds = [],
  boundaryIds = [],
  customProperties = [],
}: Partial<TopicRecord>): string[] => [
  ...iconIds,
  ...boundaryIds,
  ...customProperties.map(({ name, data }) => `${name} ${data}`),
];

const comparable = (id: number, text = ''): string => (String(id) === NOTE ? linesOf(text).join('\n') : text);

/** The boundaries around this topic alone that were made since the map was opened. */
function newBoundariesAround(item: MapItem, values: SharedValues): Boundary[] {
  const isNew = ({ id, enclosed }: Boundary) =>
    enclosed.length === 1 && values.get({ id, aspect: ASPECT.record });
  return isTopic(item) ? item.boundaries.filter(isNew) : [];
}

/** A quick check whether anybody has changed the item at all: most are as they were made, and there may be thousands. */
const isTouched = (item: MapItem, values: SharedValues): boolean =>
  newBoundariesAround(item, values).length > 0 ||
  values.aspectsOf(item.id).some(({ aspect }) => Number(aspect) > 0 || aspect === ASPECT.icons) ||
  [...values.propertiesOf(item.id)].length > 0;

/** Whether somebody has written or chosen something there that the step had not left. */
function isChanged(id: Guid, now: object, then: object, fields: FieldTable, values: SharedValues): boolean {
  const before = chosenIn(then, fields);
  return [...chosenIn(now, fields)].some(([number, text]) => {
    const shared = values.get({ id, aspect: String(number) });
    if (!shared || text === '' || !isChoice(number, shared)) return false;
    return comparable(number, text) !== comparable(number, before.get(number));
  });
}

/** Whether more is on an item than in its record from the step. That is the first of the `recorded` texts that can be read. */
function hasMore(item: MapItem, recorded: readonly (string | undefined)[], values: SharedValues): boolean {
  const now = recordOf(item);
  const { schema, fields } = KINDS[now.kind];
  const [then = {}] = recorded.map((text) => readStored<object>(schema, text)).filter(Boolean);
  if (isChanged(item.id, now.record, then, fields, values)) return true;
  if (now.kind !== 'topic') return false;
  const entries = new Set(entriesOf(then));
  // Boundaries around several topics stay without this one.
  const boundaryIds = newBoundariesAround(item, values).map(({ id }) => id);
  return entriesOf({ ...now.record, boundaryIds }).some((entry) => !entries.has(entry));
}

/** Whether others have hung anything on the item: what the step itself has hung there is deleted before it. */
const carriesAny = (item: MapItem): boolean =>
  item.callouts.length > 0 || item.relationships.length > 0 || (isTopic(item) && item.children.length > 0);

/** Whether a property has got a value of somebody else since the step. The undo of a later step here may have restored it. */
function isReplaced(
  item: MapObject,
  change: ValueChange,
  shared: SharedValue | undefined,
  page: string,
): boolean {
  const { kind = 0, oldIsAuto, oldValue } = change;
  const cell = cellByNumber(item, kind);
  // The last value is by this page, and was not restored by an undo.
  if (!cell || !shared || (shared.page === page && !shared.isBack)) return false;
  if (oldIsAuto || cell.isAutomatic()) return oldIsAuto !== cell.isAutomatic();
  const isImage = kind === PropertyId.property_Change_Topic_image;
  return String(cell.getValue()) !== (isImage ? readStored(imageSchema, oldValue)?.guid : oldValue);
}

interface UndoContext {
  readonly values: SharedValues;
  readonly page: string;
  readonly deletions: Deletions;
}

const parentsBefore = new WeakMap<MethodAction, Guid | undefined>();

/** What a deleted topic hung on. Cached, as each topic of its branch asks for it, and the record may hold a long note. */
function parentBefore(deletion: MethodAction): Guid | undefined {
  if (!parentsBefore.has(deletion))
    parentsBefore.set(deletion, readStored(topicSchema, deletion.values[0])?.refId);
  return parentsBefore.get(deletion);
}

/** Whether somebody else has taken the item out of the branch that the step deletes, alone or with topics above it. */
function isTakenOut(item: MapItem, { values, page, deletions }: UndoContext): boolean {
  if (!isTopic(item)) return false;
  let top = item;
  while (top.parentTopic && deletions.has(top.parentTopic.id)) top = top.parentTopic;
  const parentKey = { id: top.id, aspect: ASPECT.parent };
  const shared = values.get(parentKey);
  if (!shared || shared.page === page) return false;
  const deletion = deletions.get(top.id);
  const isOfBranch = deletion !== undefined && deletions.has(parentBefore(deletion));
  return isOfBranch && !dependenciesIn(parentKey, shared).some((parent) => deletions.has(parent));
}

/**
 * Whether somebody else has cut and pasted the branch that the step deletes, with this item. What has only moved along in a larger
 * branch is deleted all the same, and so is a line from there to other topics that the step deletes.
 */
function isPastedByOthers(item: MapItem, { values, page, deletions }: UndoContext): boolean {
  // Only a cut and paste makes an item again, apart from an undo, and from work that brings it back.
  const isMadeAgain = ({ id }: MapItem) => {
    const record = values.get({ id, aspect: ASPECT.record });
    return (
      record?.text !== undefined && record.page !== page && !record.isBack && record.kind !== NOT_BY_USER
    );
  };
  const isParentLeft = (parent: MapItem) => deletions.has(parent.id) && !isMadeAgain(parent);
  if (!isMadeAgain(item) || dependenciesOf(item).some(isParentLeft)) return false;
  return [...withDependencies([item])].some(
    (parent) => isTopic(parent) && isHungElsewhere(parent, deletions.get(parent.id)),
  );
}

/** The undo of a creation has no record, and deletes the topic wherever it hangs. */
const isHungElsewhere = (topic: Topic, deletion: MethodAction | undefined): boolean =>
  deletion?.kind === MethodId.method_Delete_Topic &&
  (parentBefore(deletion) ?? Guid.empty) !== idOfParent(topic);

/** Whether an undo or redo leaves out this part of its step. */
export function isOthersWork(item: MapObject, action: EditAction, parts: UndoContext): boolean {
  const { values, page } = parts;
  if (isProperty(action)) {
    const id = item.itemType === ItemType.map ? MAP_ID : item.id;
    const valueKey = { id, aspect: String(action.value?.kind) };
    // Of links and notes an undo removes only those of its step. Handles always differ, as others get a rounded place.
    if (!action.value || isList(valueKey) || isHandle(Number(valueKey.aspect))) return false;
    return isReplaced(item, action.value, values.get(valueKey), page);
  }
  if (!isMethod(action)) return false;
  if (item instanceof CustomProperty && action.methodType === MethodType.delete) {
    const then = readStored(customPropertySchema, action.values[1]) ?? {};
    return isChanged(item.id, item.toRecord(), then, CUSTOM_PROPERTY_FIELDS, values);
  }
  if (!DELETING_METHODS.has(action.kind ?? 0) || !isMapItem(item)) return false;
  // The step has a record of how it made or deleted the item. For a new item, only the value that was sent has one.
  const shared = values.get({ id: item.id, aspect: ASPECT.record });
  // A value that was sent to bring the item back is of no use: its record includes the work of others.
  const made = shared?.page === page && shared.kind !== NOT_BY_USER ? shared.text : undefined;
  if (carriesAny(item) || isTakenOut(item, parts) || isPastedByOthers(item, parts)) return true;
  return isTouched(item, values) && hasMore(item, [action.values[0], made], values);
}
