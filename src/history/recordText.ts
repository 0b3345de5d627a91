/**
 * Change records as JSON text. Names, numbers and the order of members are fixed, and a member that a text lacks stays absent when
 * the record is written again.
 */
import { RecordType } from '../model/properties/editEnums.ts';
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
  type ChatRecord,
  type EditAction,
  type EditRecord,
  type HistoryRecord,
  isAction,
  isPropertyValue,
  type MethodAction,
  type PropertyAction,
  type ValueChange,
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

const actions = jsonList<HistoryRecord>(jsonOf, readRecord);
const actionList: Member<EditAction[]> = {
  initial: () => [],
  json: { write: actions.write, read: (json) => actions.read(json).filter(isAction) },
};

const propertyValue: Member<ValueChange | undefined> = {
  initial: () => undefined,
  json: {
    write: (value) => value && jsonOf(value),
    read: (json) => fromJsonObject(json, isPropertyValue),
  },
};

/** `type` is known before the record is read, since it says which members there are. */
const identity = <T extends RecordType>(type: T) => {
  const trType: Member<T> = { initial: () => type, json: { write: () => type, read: () => type } };
  return { guid, trType };
};

/** What the kind of an edit is called in texts, by the class of the record. */
const KIND_NAMES: Readonly<Record<number, string>> = {
  [RecordType.trMain]: 'mainName',
  [RecordType.trMethod]: 'alias',
  [RecordType.trPropertyValue]: 'propertyName',
};
type InText<T, Name extends string> = Omit<T, 'kind'> & { [N in Name]?: number | undefined };

const item = { itemGuid: guid, itemType: wholeNumber };
const stamp = { userGuid: guid, userName: text, userColor: text, dateCreated: requiredDate };

const baseSchema = schemaOf<HistoryRecord>('', { guid, trType: wholeNumber });

/** The members of each class in the order in which they are written. */
const SCHEMAS: Readonly<Record<number, Schema<HistoryRecord>>> = {
  [RecordType.trChat]: schemaOf<ChatRecord>('', {
    ...identity(RecordType.trChat),
    mapKey: text,
    ...stamp,
    content: text,
  }),
  [RecordType.trMain]: schemaOf<InText<EditRecord, 'mainName'>>('', {
    ...identity(RecordType.trMain),
    ...stamp,
    gluedBackward: flag,
    gluedForward: flag,
    mainName: wholeNumber,
    actions: actionList,
  }),
  [RecordType.trAction]: schemaOf<BareAction>('', { ...identity(RecordType.trAction), ...item }),
  [RecordType.trProperty]: schemaOf<PropertyAction>('', {
    ...identity(RecordType.trProperty),
    ...item,
    value: propertyValue,
  }),
  [RecordType.trMethod]: schemaOf<InText<Omit<MethodAction, 'exactValues' | 'exactPlace'>, 'alias'>>('', {
    ...identity(RecordType.trMethod),
    ...item,
    methodType: wholeNumber,
    alias: wholeNumber,
    values: textList,
  }),
  [RecordType.trPropertyValue]: schemaOf<InText<ValueChange, 'propertyName'>>('', {
    ...identity(RecordType.trPropertyValue),
    propertyName: wholeNumber,
    propertyType: wholeNumber,
    oldIsAuto: flag,
    isAuto: flag,
    oldValue: text,
    value: text,
  }),
};

const schemaFor = (type: number) => SCHEMAS[type] ?? baseSchema;

function jsonOf(record: HistoryRecord & { readonly kind?: number | undefined }): object {
  const { trType = RecordType.trBase, kind } = record;
  const name = KIND_NAMES[trType];
  return toJson(schemaFor(trType), name ? { ...record, [name]: kind } : record);
}

function readRecord(json: unknown): HistoryRecord {
  const source = json ?? {};
  const { trType = RecordType.trBase } = fromJson(baseSchema, source);
  const record = fromJson(schemaFor(trType), source);
  const name = KIND_NAMES[trType];
  if (name) {
    Object.assign(record, { kind: Reflect.get(record, name) });
    Reflect.deleteProperty(record, name);
  }
  return record;
}

export const writeJson = (record: HistoryRecord): string => JSON.stringify(jsonOf(record));

type Test<T extends HistoryRecord> = (record: HistoryRecord) => record is T;

function fromJsonObject(json: unknown): HistoryRecord;
function fromJsonObject<T extends HistoryRecord>(json: unknown, test: Test<T>): T | undefined;
function fromJsonObject(json: unknown, test?: Test<HistoryRecord>): HistoryRecord | undefined {
  const record = readRecord(json);
  return !test || test(record) ? record : undefined;
}

function fromJsonArray(json: readonly unknown[] | undefined): HistoryRecord[];
function fromJsonArray<T extends HistoryRecord>(json: readonly unknown[] | undefined, test: Test<T>): T[];
function fromJsonArray(json: readonly unknown[] = [], test?: Test<HistoryRecord>): HistoryRecord[] {
  const records = json.map(readRecord);
  return test ? records.filter(test) : records;
}

/**
 * Anything but an object is read as a record without members, but a member of a wrong type makes the whole read fail. With a test
 * such as `isMain`, only records that pass it are returned.
 */
export const recordParser = {
  fromJson: (json: string): HistoryRecord => readRecord(JSON.parse(json)),
  fromJsonObject: fromJsonObject,
  fromJsonArray,
};
