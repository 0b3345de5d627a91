/**
 * Change records: one `TRMain` for each edit, with what it did to single items. They are the entries of the undo
 * history. Hosts and other programs get them as text (`recordText`); people who share a map exchange values instead
 * (`src/sharing`).
 */
import type { MapPoint, Point } from '../foundation/geometry/point.ts';
import { GuidD } from '../foundation/guid.ts';
import { type IMapItem, isTopic } from '../model/live/item.ts';
import type { MapUser } from '../model/live/ports.ts';
import { TRTypeEnum } from '../model/properties/editEnums.ts';
import { getTRMethodType, toTRMethodAliasEnum } from '../model/properties/edits.ts';
import type { PropertyChange } from '../model/properties/property.ts';

export interface TRBase {
  guid?: GuidD | undefined;
  /** The class of the record. Unknown numbers are kept. */
  trType?: number | undefined;
}

/** A changed property: its values as texts, and whether each followed the map's style. */
export interface TRPropertyValue extends TRBase {
  trType: TRTypeEnum.trPropertyValue;
  propertyName?: number | undefined;
  propertyType?: number | undefined;
  oldIsAuto?: boolean | undefined;
  isAuto?: boolean | undefined;
  oldValue?: string | undefined;
  value?: string | undefined;
}

interface ItemAction extends TRBase {
  itemGuid?: GuidD | undefined;
  /** A `TRItemTypeEnum`. */
  itemType?: number | undefined;
}

/** Creates, deletes, moves or re-hangs an item, or changes its icons. */
export interface TRMethod extends ItemAction {
  trType: TRTypeEnum.trMethod;
  methodType?: number | undefined;
  /** What the method does: a `TRMethodAliasEnum`. */
  alias?: number | undefined;
  values: string[];
  /** The same values before they were made texts, with places that are not rounded. */
  exactValues?: readonly (string | Point)[] | undefined;
  /** Where a topic stood, not rounded as in its record. */
  exactPlace?: MapPoint | undefined;
}

export interface TRProperty extends ItemAction {
  trType: TRTypeEnum.trProperty;
  value?: TRPropertyValue | undefined;
}

/** Names an item and says no more: other programs may send it, and it does nothing. */
export interface BareAction extends ItemAction {
  trType: TRTypeEnum.trAction;
}

export type TRAction = TRMethod | TRProperty | BareAction;

/** Who has made a record, and when. */
interface Stamped extends TRBase {
  userGuid?: GuidD | undefined;
  userName?: string | undefined;
  userColor?: string | undefined;
  /** Milliseconds since 1970, UTC. */
  dateCreated: number;
}

/** One edit as the user made it. */
export interface TRMain extends Stamped {
  trType: TRTypeEnum.trMain;
  /** Undone together with the record before it. */
  gluedBackward?: boolean | undefined;
  /** Undone together with the record after it. */
  gluedForward?: boolean | undefined;
  /** The kind of edit. */
  mainName?: number | undefined;
  actions: TRAction[];
}

/** A message between people who share a map. Other programs may send it; nothing here does. */
export interface TRChat extends Stamped {
  trType: TRTypeEnum.trChat;
  mapKey?: string | undefined;
  content?: string | undefined;
}

export const isMain = (record: TRBase): record is TRMain => record.trType === TRTypeEnum.trMain;
export const isMethod = (record: TRBase): record is TRMethod => record.trType === TRTypeEnum.trMethod;
export const isProperty = (record: TRBase): record is TRProperty => record.trType === TRTypeEnum.trProperty;
export const isPropertyValue = (record: TRBase): record is TRPropertyValue =>
  record.trType === TRTypeEnum.trPropertyValue;
export const isAction = (record: TRBase): record is TRAction =>
  isMethod(record) || isProperty(record) || record.trType === TRTypeEnum.trAction;

/** Copies a record with all that it holds. Values of properties get new identifiers. */
export function getCopy<T extends TRBase>(record: T): T {
  const copy = { ...record };
  if (isMain(copy)) copy.actions = copy.actions.map(getCopy);
  else if (isMethod(copy)) copy.values = [...copy.values];
  else if (isProperty(copy)) copy.value = copy.value && getCopy(copy.value);
  else if (isPropertyValue(copy)) copy.guid = GuidD.create();
  return copy;
}

/** Exchanges the old and the new value, in place. */
export function swap(change: TRPropertyValue): void {
  const { value, isAuto, oldValue, oldIsAuto } = change;
  Object.assign(change, { value: oldValue, isAuto: oldIsAuto, oldValue: value, oldIsAuto: isAuto });
}

export function newMain(mainName: number, user: MapUser): TRMain {
  return {
    guid: GuidD.create(),
    trType: TRTypeEnum.trMain,
    userGuid: user.id,
    userName: user.name,
    userColor: user.color,
    dateCreated: Date.now(),
    gluedBackward: false,
    gluedForward: false,
    mainName,
    actions: [],
  };
}

/** Identifiers of actions count on from that of the record: with thousands of actions, random ones would take long. */
export function addAction({ guid: id = GuidD.create(), actions }: TRMain, action: TRAction): void {
  action.guid = GuidD.after(id, actions.length + 1);
  actions.push(action);
}

/** The record of a method. Throws for kinds of edits that change a property instead. */
export function newMethod(target: IMapItem, kind: number, values: readonly (string | Point)[]): TRMethod {
  return {
    trType: TRTypeEnum.trMethod,
    itemGuid: target.guID,
    itemType: target.itemType,
    methodType: getTRMethodType(kind),
    alias: toTRMethodAliasEnum(kind),
    values: values.map(String),
    exactValues: values,
    exactPlace: isTopic(target) ? target.box.position : undefined,
  };
}

export function newProperty(target: Pick<IMapItem, 'guID' | 'itemType'>, change: PropertyChange): TRProperty {
  return {
    trType: TRTypeEnum.trProperty,
    itemGuid: target.guID,
    itemType: target.itemType,
    value: { guid: GuidD.create(), trType: TRTypeEnum.trPropertyValue, ...change },
  };
}
