/**
 * Change records as JSON text, for hosts and other programs that keep or exchange edits. Names, numbers and the order of members
 * are fixed, and a member that a text lacks stays absent when the record is written again.
 */
import { TRTypeEnum } from '../model/properties/editEnums.ts';
import { date, flag, guid, jsonList, text, textList, wholeNumber } from '../model/records/members.ts';
import {
  fromJson,
  type Member,
  RecordError,
  type Schema,
  schemaOf,
  toJson,
} from '../model/records/schema.ts';
import {
  type BareAction,
  isAction,
  isPropertyValue,
  type TRAction,
  type TRBase,
  type TRChat,
  type TRMain,
  type TRMethod,
  type TRProperty,
  type TRPropertyValue,
} from './changeRecords.ts';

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

const actions = jsonList<TRBase>(jsonOf, readRecord);
const actionList: Member<TRAction[]> = {
  initial: () => [],
  json: { write: actions.write, read: (json) => actions.read(json).filter(isAction) },
};

const propertyValue: Member<TRPropertyValue | undefined> = {
  initial: () => undefined,
  json: {
    write: (value) => value && jsonOf(value),
    read: (json) => fromJsonO(json, isPropertyValue),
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

function jsonOf(record: TRBase): object {
  return toJson(schemaFor(record.trType), record);
}

function readRecord(json: unknown): TRBase {
  const source = json ?? {};
  return fromJson(schemaFor(fromJson(baseSchema, source).trType), source);
}

export const writeJson = (record: TRBase): string => JSON.stringify(jsonOf(record));

type Test<T extends TRBase> = (record: TRBase) => record is T;

function fromJsonO(json: unknown): TRBase;
function fromJsonO<T extends TRBase>(json: unknown, test: Test<T>): T | undefined;
function fromJsonO(json: unknown, test?: Test<TRBase>): TRBase | undefined {
  const record = readRecord(json);
  return !test || test(record) ? record : undefined;
}

function fromJsonArray(json: readonly unknown[] | undefined): TRBase[];
function fromJsonArray<T extends TRBase>(json: readonly unknown[] | undefined, test: Test<T>): T[];
function fromJsonArray(json: readonly unknown[] = [], test?: Test<TRBase>): TRBase[] {
  const records = json.map(readRecord);
  return test ? records.filter(test) : records;
}

/**
 * Anything but an object is read as a record without members, but a member of a wrong type makes the whole read fail. With a test
 * such as `isMain`, only records that pass it are returned.
 */
export const TRParser = {
  fromJson: (json: string): TRBase => readRecord(JSON.parse(json)),
  fromJsonO,
  fromJsonArray,
};
