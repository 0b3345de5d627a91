/** The kinds of members that records are made of: how each value is written and read. */
import { readWhole } from '../../foundation/geometry/coordinates.ts';
import { Guid } from '../../foundation/guid.ts';
import { type FieldTable, type StoredNames, type ValueOf, ValueType } from '../properties/fieldKinds.ts';
import { fromJson, fromXml, type Member, RecordError, type Schema, toJson, toXml } from './schema.ts';
import { childOf, childrenOf, elementText, type XmlElement } from './xml.ts';

interface ValueForms<T> {
  /** The JSON form is the value itself unless told otherwise. */
  toJson?: (value: T) => unknown;
  fromJson: (json: unknown) => T | undefined;
  toText: (value: T) => string | undefined;
  fromText: (text: string) => T | undefined;
}

/** A single value, absent when the user never set it. */
function value<T>({ toJson = (v) => v, fromJson, toText, fromText }: ValueForms<T>): Member<T | undefined> {
  return {
    initial: () => undefined,
    json: {
      write: (v) => (v === undefined ? undefined : toJson(v)),
      read: (json) => (json === undefined || json === null ? undefined : fromJson(json)),
    },
    attribute: {
      write: (v) => (v === undefined ? undefined : toText(v)),
      read: (text) => (text === undefined ? undefined : fromText(text)),
    },
  };
}

function readText(json: unknown): string {
  if (typeof json !== 'string') throw new RecordError('is no text');
  return json;
}

const readGuid = (json: unknown) => Guid.from(readText(json));

function readWholeNumber(json: unknown): number {
  if (!Number.isInteger(json)) throw new RecordError('is no whole number');
  return Number(json);
}

/** Reading refuses fractions, so one that slipped into a record must not be written: the map would never open again. */
const wholeOf = (n: number) => (Number.isFinite(n) ? Math.trunc(n) : undefined);
const textOfWhole = (n: number) => wholeOf(n)?.toString();

function wholeFromText(text: string): number | undefined {
  const n = readWhole(text);
  return Number.isNaN(n) ? undefined : n;
}

export const text = value<string>({ fromJson: readText, toText: (v) => v, fromText: (v) => v });

export const guid = value<Guid>({
  fromJson: readGuid,
  toText: (v) => v,
  fromText: Guid.from,
});

/** Whole numbers and enumerations; numbers that an enumeration does not know are kept. */
export const wholeNumber = value<number>({
  toJson: wholeOf,
  fromJson: readWholeNumber,
  toText: textOfWhole,
  fromText: wholeFromText,
});

export const flag = value<boolean>({
  fromJson: Boolean,
  toText: (v) => (v ? '1' : '0'),
  fromText: (v) => readWhole(v) === 1,
});

/** Milliseconds since 1970, UTC. JSON that is neither a text nor a whole number reads as the present time. */
export const date = value<number>({
  toJson: wholeOf,
  fromJson: (json) => {
    if (typeof json === 'string') return wholeFromText(json);
    return Number.isInteger(json) ? Number(json) : Date.now();
  },
  toText: textOfWhole,
  fromText: wholeFromText,
});

/** Gives the member a value in new records, where it would be absent otherwise. */
export function withInitial<T>(member: Member<T>, initial: T & {}): Member<T> {
  return { ...member, initial: () => initial };
}

/** Never absent: a missing value reads as `fallback`. */
export function withDefault<T>({ json, attribute }: Member<T | undefined>, fallback: T): Member<T> {
  return {
    initial: () => fallback,
    ...(json && { json: { write: json.write, read: (v) => json.read(v) ?? fallback } }),
    ...(attribute && { attribute: { write: attribute.write, read: (v) => attribute.read(v) ?? fallback } }),
  };
}

export function child<T>(schema: Schema<T>): Member<T | undefined> {
  return {
    initial: () => undefined,
    json: {
      write: (record) => (record === undefined ? undefined : toJson(schema, record)),
      read: (json) => (json === undefined || json === null ? undefined : fromJson(schema, json)),
    },
    element: {
      write: (record) => (record === undefined ? '' : toXml(schema, record)),
      read: (parent, name) => {
        const element = childOf(parent, name);
        return element && fromXml(schema, element);
      },
    },
  };
}

type Part<T, P extends 'json' | 'element'> = NonNullable<Member<T>[P]>;

/** An empty list is not written, and a missing one reads as empty. */
export function jsonList<T>(write: (item: T) => unknown, read: (json: unknown) => T): Part<T[], 'json'> {
  return {
    write: (items) => (items?.length ? items.map(write) : undefined),
    read: (json) => {
      if (json === undefined || json === null) return [];
      if (!Array.isArray(json)) throw new RecordError('is no list');
      return json.map((item, index) => {
        try {
          return read(item);
        } catch (error) {
          throw RecordError.at(index, error);
        }
      });
    },
  };
}

/** A container element with one element per item; children with other names are skipped. */
export function xmlList<T>(
  write: (item: T) => string,
  names: readonly string[],
  read: (element: XmlElement) => T,
): Part<T[], 'element'> {
  return {
    write: (items, name) => (items?.length ? elementText(name, items.map(write).join('')) : ''),
    read: (parent, name) => {
      const container = childOf(parent, name);
      return container ? Array.from(childrenOf(container, ...names), read) : [];
    },
  };
}

export function listOf<T>(schema: Schema<T>): Member<T[]> {
  return {
    initial: () => [],
    json: jsonList(
      (record) => toJson(schema, record),
      (json) => fromJson(schema, json),
    ),
    element: xmlList(
      (record) => toXml(schema, record),
      [schema.element],
      (element) => fromXml(schema, element),
    ),
  };
}

/** Stored in JSON only. Other programs also write numbers into these lists. */
export const textList: Member<string[]> = { initial: () => [], json: jsonList((v) => v, String) };

export const guidList: Member<Guid[]> = {
  initial: () => [],
  json: jsonList((id) => id, readGuid),
  element: xmlList(
    (id) => elementText('itemId', id),
    ['itemId'],
    (element) => Guid.from(element.textContent ?? ''),
  ),
};

type FieldMembers<F extends FieldTable> = { [K in StoredNames<F>]: Member<ValueOf<F[K]> | undefined> };

const KINDS: Partial<Record<ValueType, Member<unknown>>> = {
  [ValueType.string]: text,
  [ValueType.boolean]: flag,
  [ValueType.int32]: wholeNumber,
  [ValueType.enum]: wholeNumber,
  [ValueType.guid]: guid,
  [ValueType.dateTime]: date,
};

/** The members of a table of fields, in its order. A new record's own identifier is the empty one. */
export function membersOf<F extends FieldTable>(table: F): FieldMembers<F> {
  const members: Record<string, Member<unknown>> = {};
  for (const [name, { place, code }] of Object.entries(table)) {
    const kind = name === 'guid' ? withInitial(guid, Guid.empty) : KINDS[code];
    if (place !== 'live' && kind) members[name] = kind;
  }
  // Each row's value type belongs to its code.
  return members as FieldMembers<F>;
}
