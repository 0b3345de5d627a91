/**
 * Change records: one `EditRecord` for each edit, with what it did to single items. They are the entries of the undo
 * history. Other programs get them as text (`recordText`); people who share a map exchange values instead
 * (`src/sharing`).
 */
import type { MapPoint, Point } from '../foundation/geometry/point.ts';
import { Guid } from '../foundation/guid.ts';
import { isTopic, type MapObject } from '../model/live/item.ts';
import type { MapUser } from '../model/live/ports.ts';
import type { PropertyChange } from '../model/properties/cell.ts';
import { RecordType } from '../model/properties/editEnums.ts';
import { methodTypeOf, toMethodId } from '../model/properties/edits.ts';

export interface HistoryRecord {
  guid?: Guid | undefined;
  /** The class of the record. Unknown numbers are kept. */
  trType?: number | undefined;
}

/** A changed property: its values as texts, and whether each followed the map's style. */
export interface ValueChange extends HistoryRecord {
  trType: RecordType.trPropertyValue;
  kind?: number | undefined;
  propertyType?: number | undefined;
  oldIsAuto?: boolean | undefined;
  isAuto?: boolean | undefined;
  oldValue?: string | undefined;
  value?: string | undefined;
}

interface ItemAction extends HistoryRecord {
  itemGuid?: Guid | undefined;
  /** An `ItemType`. */
  itemType?: number | undefined;
}

/** Creates, deletes, moves or re-hangs an item, or changes its icons. */
export interface MethodAction extends ItemAction {
  trType: RecordType.trMethod;
  methodType?: number | undefined;
  /** What the method does: one of `MethodId`. */
  kind?: number | undefined;
  /**
   * What the method needs. Those that exchange something hold the former state first, and mirrored after it the new one:
   * - another parent: parent, topic type, centre; centre, topic type, parent
   * - taken off the parent or hung back: parent, topic type; topic type, parent
   * - another position: centre, `MoveType`, centre
   * - others in a boundary: identifiers of its topics before; after
   *
   * A created topic has its parent, type, `NewTopicKind` and position; what is deleted or restored has its record as JSON.
   */
  values: string[];
  /** The `values` before they were made texts, with places that are not rounded. */
  exactValues?: readonly (string | Point)[] | undefined;
  /** Where a topic stood, not rounded as in its record. */
  exactPlace?: MapPoint | undefined;
}

export interface PropertyAction extends ItemAction {
  trType: RecordType.trProperty;
  value?: ValueChange | undefined;
}

/** Names an item and says no more: other programs may send it, and it does nothing. */
export interface BareAction extends ItemAction {
  trType: RecordType.trAction;
}

export type EditAction = MethodAction | PropertyAction | BareAction;

/** Who has made a record, and when. */
interface Stamped extends HistoryRecord {
  userGuid?: Guid | undefined;
  userName?: string | undefined;
  userColor?: string | undefined;
  /** Milliseconds since 1970, UTC. */
  dateCreated: number;
}

/** One edit as the user made it. */
export interface EditRecord extends Stamped {
  trType: RecordType.trMain;
  /** Undone together with the record before it. */
  gluedBackward?: boolean | undefined;
  /** Undone together with the record after it. */
  gluedForward?: boolean | undefined;
  kind?: number | undefined;
  actions: EditAction[];
}

/** A message between people who share a map. Other programs may send it; nothing here does. */
export interface ChatRecord extends Stamped {
  trType: RecordType.trChat;
  mapKey?: string | undefined;
  content?: string | undefined;
}

export const isMain = (record: HistoryRecord): record is EditRecord => record.trType === RecordType.trMain;
export const isMethod = (record: HistoryRecord): record is MethodAction =>
  record.trType === RecordType.trMethod;
export const isProperty = (record: HistoryRecord): record is PropertyAction =>
  record.trType === RecordType.trProperty;
export const isPropertyValue = (record: HistoryRecord): record is ValueChange =>
  record.trType === RecordType.trPropertyValue;
export const isAction = (record: HistoryRecord): record is EditAction =>
  isMethod(record) || isProperty(record) || record.trType === RecordType.trAction;

/** Copies a record with all that it holds. Values of properties get new identifiers. */
export function getCopy<T extends HistoryRecord>(record: T): T {
  const copy = { ...record };
  if (isMain(copy)) copy.actions = copy.actions.map(getCopy);
  else if (isMethod(copy)) copy.values = [...copy.values];
  else if (isProperty(copy)) copy.value = copy.value && getCopy(copy.value);
  else if (isPropertyValue(copy)) copy.guid = Guid.create();
  return copy;
}

/** Exchanges the old and the new value, in place. */
export function swap(change: ValueChange): void {
  const { value, isAuto, oldValue, oldIsAuto } = change;
  Object.assign(change, { value: oldValue, isAuto: oldIsAuto, oldValue: value, oldIsAuto: isAuto });
}

export function newMain(kind: number, user: MapUser): EditRecord {
  return {
    guid: Guid.create(),
    trType: RecordType.trMain,
    userGuid: user.id,
    userName: user.name,
    userColor: user.color,
    dateCreated: Date.now(),
    gluedBackward: false,
    gluedForward: false,
    kind,
    actions: [],
  };
}

/** Identifiers of actions count on from that of the record: with thousands of actions, random ones would take long. */
export function addAction({ guid: id = Guid.create(), actions }: EditRecord, action: EditAction): void {
  action.guid = Guid.after(id, actions.length + 1);
  actions.push(action);
}

/** The record of a method. Throws for kinds of edits that change a property instead. */
export function newMethod(
  target: MapObject,
  kind: number,
  values: readonly (string | Point)[],
): MethodAction {
  return {
    trType: RecordType.trMethod,
    itemGuid: target.id,
    itemType: target.itemType,
    methodType: methodTypeOf(kind),
    kind: toMethodId(kind),
    values: values.map(String),
    exactValues: values,
    exactPlace: isTopic(target) ? target.box.position : undefined,
  };
}

export function newProperty(
  target: Pick<MapObject, 'id' | 'itemType'>,
  change: PropertyChange,
): PropertyAction {
  return {
    trType: RecordType.trProperty,
    itemGuid: target.id,
    itemType: target.itemType,
    value: { guid: Guid.create(), trType: RecordType.trPropertyValue, ...change },
  };
}
