/**
 * A record is a plain object; its schema says, member after member, how it is written and read. Everything here
 * works for any schema: new records, JSON, XML and copies.
 */
import type { Guid } from '../../foundation/guid.ts';
import {
  attributeText,
  documentText,
  elementText,
  parseXml,
  type XmlElement,
  type XmlParser,
} from './xml.ts';

/** How one member is stored. In XML it is an attribute or a child element; without a form it is not stored there. */
export interface Member<T> {
  /** The value in a new record. */
  initial(): T;
  json?: {
    /** Not called for an absent value. The member is also left out if this returns `undefined`. */
    write(value: T): unknown;
    /** Gets `undefined` for a missing member; throws a `RecordError` for a value that it cannot take. */
    read(json: unknown): T;
  };
  attribute?: { write(value: T): string | undefined; read(text: string | undefined): T };
  element?: { write(value: T, name: string): string; read(parent: XmlElement, name: string): T };
}

export interface Schema<T> {
  /** Name of the record's XML element. */
  readonly element: string;
  /** In the order in which they are written. */
  readonly members: readonly (readonly [name: string, member: Member<unknown>])[];
  /** Ties the schema to the type of its records; never present. */
  readonly recordType?: T;
}

/** Which item a record was copied from. It is not stored, and copies of the record lack it. */
export interface CopiedRecord {
  oGuid?: Guid | undefined;
}

export const COPIED_FROM: { readonly oGuid: Member<Guid | undefined> } = {
  oGuid: { initial: () => undefined },
};

type MembersOf<T> = { [K in keyof T]-?: Member<T[K]> };

export function schemaOf<T>(element: string, members: MembersOf<T>): Schema<T> {
  return { element, members: Object.entries<Member<unknown>>(members) };
}

/** Why a stored text cannot be read, and where: "topics.17.alert is no whole number". */
export class RecordError extends Error {
  override readonly name = 'RecordError';

  constructor(
    private readonly reason: string,
    private readonly path: readonly string[] = [],
  ) {
    super([path.join('.'), reason].filter(Boolean).join(' '));
  }

  /** Returns the error to throw when reading the member or list item `step` has failed, with `step` added to its path. */
  static at(step: string | number, error: unknown): unknown {
    return error instanceof RecordError
      ? new RecordError(error.reason, [String(step), ...error.path])
      : error;
  }
}

type Take = (member: Member<unknown>, name: string) => unknown;

/** Absent members are left out of the object, which keeps records of many members small. */
function collect(members: Schema<unknown>['members'], take: Take): Record<string, unknown> {
  const values: Record<string, unknown> = {};
  for (const [name, member] of members) {
    const value = take(member, name);
    if (value !== undefined) values[name] = value;
  }
  return values;
}

function build<T>(schema: Schema<T>, take: Take): T {
  // `schemaOf` made sure that the members are exactly those of T.
  return collect(schema.members, take) as T;
}

function valuesOf<T>(record: T): Readonly<Record<string, unknown>> {
  return record as Readonly<Record<string, unknown>>;
}

export function newRecord<T>(schema: Schema<T>, values: Partial<T> = {}): T {
  return { ...build(schema, (member) => member.initial()), ...values };
}

/** A plain object whose members stand in the schema's order. */
export function toJson<T>(schema: Schema<T>, record: T): object {
  // Most topics have a dozen of about seventy members. A Map finds out much faster than an object that a key is absent.
  const values = new Map(Object.entries(valuesOf(record)));
  return collect(schema.members, (member, name) => {
    const value = values.get(name);
    return value === undefined ? undefined : member.json?.write(value);
  });
}

/**
 * Reads a parsed JSON value. Unknown members are skipped, missing ones are absent, a value of a wrong type fails
 * the whole read with a `RecordError`. What is no object reads as one without members.
 */
export function fromJson<T>(schema: Schema<T>, json: unknown): T {
  if (json === null || json === undefined) throw new RecordError('is missing');
  const source = typeof json === 'object' && !Array.isArray(json) ? valuesOf(json) : {};
  let at = '';
  try {
    return build(schema, (member, name) => {
      at = name;
      return member.json ? member.json.read(source[name]) : member.initial();
    });
  } catch (error) {
    throw RecordError.at(at, error);
  }
}

export function toJsonText<T>(schema: Schema<T>, record: T): string {
  return JSON.stringify(toJson(schema, record));
}

export function fromJsonText<T>(schema: Schema<T>, text: string): T {
  return fromJson(schema, JSON.parse(text));
}

/** Reads a record from a text that may come from elsewhere. Returns undefined when it holds none. */
export function readStored<T>(schema: Schema<T>, text: string | undefined): T | undefined {
  if (!text) return undefined;
  try {
    return fromJsonText(schema, text);
  } catch (error) {
    if (error instanceof RecordError || error instanceof SyntaxError) return undefined;
    throw error;
  }
}

/** A deep copy of what JSON carries. */
export function copyOf<T>(schema: Schema<T>, record: T): T {
  return fromJson(schema, toJson(schema, record));
}

export function toXml<T>(schema: Schema<T>, record: T, firstAttributes = ''): string {
  const values = valuesOf(record);
  let attributes = firstAttributes;
  let children = '';
  for (const [name, member] of schema.members) {
    const text = member.attribute?.write(values[name]);
    if (text !== undefined) attributes += attributeText(name, text);
    if (member.element) children += member.element.write(values[name], name);
  }
  return elementText(schema.element, children, attributes);
}

/** Never fails: what is missing or unreadable is absent. */
export function fromXml<T>(schema: Schema<T>, element: XmlElement): T {
  return build(schema, (member, name) => {
    if (member.attribute) return member.attribute.read(element.getAttribute(name) ?? undefined);
    return member.element ? member.element.read(element, name) : member.initial();
  });
}

/** A whole XML document with the record as its root. */
export function toXmlText<T>(schema: Schema<T>, record: T, modelHost?: string): string {
  return documentText((rootAttributes) => toXml(schema, record, rootAttributes), modelHost);
}

/** Returns undefined for an empty text; fails with a `RecordError` when the text is not XML. The root's name does not matter. */
export function fromXmlText<T>(schema: Schema<T>, text: string, parser?: XmlParser): T | undefined {
  if (text === '') return undefined;
  const root = parseXml(text, parser);
  if (!root) throw new RecordError('The text is not well-formed XML');
  return fromXml(schema, root);
}
