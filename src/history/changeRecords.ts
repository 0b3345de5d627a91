/**
 * Change records: one `TRMain` for each edit, with what it did to single items. They are the entries of the undo
 * history. Their JSON text is a format for programs outside: names, numbers and the order of members are fixed, and a
 * member that a text lacks stays absent when the record is written again. The editor's own pages share values instead
 * (`sharing`).
 */
import { GuidD } from '../foundation/guid.ts';
import type { MapPoint, Point } from '../foundation/point.ts';
import { type IMapItem, isTopic } from '../model/live/item.ts';
import type { MapUser } from '../model/live/ports.ts';
import { TRTypeEnum } from '../model/properties/editEnums.ts';
import { getTRMethodType, toTRMethodAliasEnum } from '../model/properties/edits.ts';
import type { PropertyChange } from '../model/properties/property.ts';
import { date, flag, guid, jsonList, text, textList, wholeNumber } from '../model/records/members.ts';
import {
  fromJson,
  type Member,
  RecordError,
  type Schema,
  schemaOf,
  toJson,
} from '../model/records/schema.ts';
import { exactText } from './exactPlaces.ts';

export interface TRBase {
  guid?: GuidD | undefined;
  /** The class of the record; numbers that nobody knows are kept. */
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

/** Names an item and says no more; can be received, and does nothing. */
interface BareAction extends ItemAction {
  trType: TRTypeEnum.trAction;
}

/** Creates, deletes, moves or re-hangs an item, or changes its icons. */
export interface TRMethod extends ItemAction {
  trType: TRTypeEnum.trMethod;
  methodType?: number | undefined;
  /** The method's own kind of edit. */
  alias?: number | undefined;
  values: string[];
  /** The same with places to the fraction of a unit. Only the page that made the step knows it: it is never written. */
  exactValues?: readonly string[] | undefined;
  /** Where a topic stood, also to the fraction: its record tells whole numbers. */
  exactPlace?: MapPoint | undefined;
}

export interface TRProperty extends ItemAction {
  trType: TRTypeEnum.trProperty;
  value?: TRPropertyValue | undefined;
}

export type TRAction = TRMethod | TRProperty | BareAction;

interface Stamp extends TRBase {
  userGuid?: GuidD | undefined;
  userName?: string | undefined;
  userColor?: string | undefined;
  /** Milliseconds since 1970, UTC. */
  dateCreated: number;
}

/** One edit as the user made it. */
export interface TRMain extends Stamp {
  trType: TRTypeEnum.trMain;
  /** Undone together with the record before it. */
  gluedBackward?: boolean | undefined;
  /** Undone together with the record after it. */
  gluedForward?: boolean | undefined;
  /** The kind of edit. */
  mainName?: number | undefined;
  actions: TRAction[];
}

/** Can be received; the editor sends none. */
export interface TRChat extends Stamp {
  trType: TRTypeEnum.trChat;
  mapKey?: string | undefined;
  content?: string | undefined;
}

const requiredDate: Member<number> = {
  initial: Date.now,
  json: {
    write: (value) => date.json?.write(value),
    read: (json) => {
      const value = date.json?.read(json);
      if (value === undefined) throw new RecordError('is no date');
      return value;
    },
  },
};

const actions = jsonList<TRBase>(recordToJson, recordFromJson);
const actionList: Member<TRAction[]> = {
  initial: () => [],
  json: { write: actions.write, read: (json) => actions.read(json).filter(isAction) },
};

const propertyValue: Member<TRPropertyValue | undefined> = {
  initial: () => undefined,
  json: {
    write: (value) => value && recordToJson(value),
    read: (json) => {
      const value = recordFromJson(json);
      return isPropertyValue(value) ? value : undefined;
    },
  },
};

/** `type` is known before the record is read, since it says which members there are. */
const identity = <T extends TRTypeEnum>(type: T) => {
  const trType: Member<T> = { initial: () => type, json: { write: () => type, read: () => type } };
  return { guid, trType };
};
const item = { itemGuid: guid, itemType: wholeNumber };
const stamp = { userGuid: guid, userName: text, userColor: text, dateCreated: requiredDate };

const baseSchema = schemaOf<TRBase>('', { guid, trType: wholeNumber });

/** The members of each class in the order in which they are written. */
const SCHEMAS: Readonly<Record<number, Schema<TRBase>>> = {
  [TRTypeEnum.trChat]: schemaOf<TRChat>('', {
    ...identity(TRTypeEnum.trChat),
    mapKey: text,
    ...stamp,
    content: text,
  }),
  [TRTypeEnum.trMain]: schemaOf<TRMain>('', {
    ...identity(TRTypeEnum.trMain),
    ...stamp,
    gluedBackward: flag,
    gluedForward: flag,
    mainName: wholeNumber,
    actions: actionList,
  }),
  [TRTypeEnum.trAction]: schemaOf<BareAction>('', { ...identity(TRTypeEnum.trAction), ...item }),
  [TRTypeEnum.trProperty]: schemaOf<TRProperty>('', {
    ...identity(TRTypeEnum.trProperty),
    ...item,
    value: propertyValue,
  }),
  [TRTypeEnum.trMethod]: schemaOf<Omit<TRMethod, 'exactValues' | 'exactPlace'>>('', {
    ...identity(TRTypeEnum.trMethod),
    ...item,
    methodType: wholeNumber,
    alias: wholeNumber,
    values: textList,
  }),
  [TRTypeEnum.trPropertyValue]: schemaOf<TRPropertyValue>('', {
    ...identity(TRTypeEnum.trPropertyValue),
    propertyName: wholeNumber,
    propertyType: wholeNumber,
    oldIsAuto: flag,
    isAuto: flag,
    oldValue: text,
    value: text,
  }),
};

const schemaFor = (type: number | undefined) => SCHEMAS[type ?? TRTypeEnum.trBase] ?? baseSchema;

function recordToJson(record: TRBase): object {
  return toJson(schemaFor(record.trType), record);
}

/** Reads parsed JSON. What is no object is a record without members; a member of a wrong type fails the whole read. */
export function recordFromJson(json: unknown): TRBase {
  const source = json ?? {};
  return fromJson(schemaFor(fromJson(baseSchema, source).trType), source);
}

export const recordText = (record: TRBase): string => JSON.stringify(recordToJson(record));

export const recordFromText = (json: string): TRBase => recordFromJson(JSON.parse(json));

export const isMain = (record: TRBase): record is TRMain => record.trType === TRTypeEnum.trMain;
export const isMethod = (record: TRBase): record is TRMethod => record.trType === TRTypeEnum.trMethod;
export const isProperty = (record: TRBase): record is TRProperty => record.trType === TRTypeEnum.trProperty;

const isPropertyValue = (record: TRBase): record is TRPropertyValue =>
  record.trType === TRTypeEnum.trPropertyValue;

const isAction = (record: TRBase): record is TRAction =>
  isMethod(record) || isProperty(record) || record.trType === TRTypeEnum.trAction;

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

/** There may be thousands, whose identifiers count on from that of the record. */
export function addAction({ guid: id = GuidD.create(), actions }: TRMain, action: TRAction): void {
  action.guid = GuidD.after(id, actions.length + 1);
  actions.push(action);
}

/** Fails for a kind that changes a property. */
export function newMethod(target: IMapItem, kind: number, values: readonly (string | Point)[]): TRMethod {
  return {
    trType: TRTypeEnum.trMethod,
    itemGuid: target.guID,
    itemType: target.itemType,
    methodType: getTRMethodType(kind),
    alias: toTRMethodAliasEnum(kind),
    values: values.map(String),
    exactValues: values.map(exactText),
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
