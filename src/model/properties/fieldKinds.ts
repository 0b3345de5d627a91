/**
 * The rows of the field tables: what a persistent field holds, where it lives, and under which number its changes are recorded.
 */
import { Guid } from '../../foundation/guid.ts';
import type { EditKind } from './edits.ts';

/** What a value is; cells hold the kinds 0 to 5, change records know them all. */
export enum ValueType {
  string = 0,
  boolean = 1,
  int32 = 2,
  enum = 3,
  guid = 4,
  dateTime = 5,
  complex = 6,
  JSON = 7,
  some = 9999,
}

/** The property id of fields that only the program itself writes. */
export const NO_PROPERTY_ID = 9999;

/**
 * Where a field lives: in the live item's cell and in the stored record (most do),
 * in the cell alone, or in the record alone.
 */
type FieldPlace = 'both' | 'live' | 'stored';

export interface Field<T, P extends FieldPlace = FieldPlace> {
  readonly code: ValueType;
  /** The number under which changes are recorded. Without one, `NO_PROPERTY_ID`, nobody may edit the field. */
  readonly id: EditKind;
  readonly place: P;
  /** What a new cell holds, and what it falls back to when the map's style tells nothing. */
  readonly initial: T;
}

export type FieldTable = Readonly<Record<string, Field<unknown>>>;

export type ValueOf<F> = F extends Field<infer T> ? T : never;

type KeysIn<F extends FieldTable, P extends FieldPlace> = {
  [K in keyof F]: F[K]['place'] extends P ? K : never;
}[keyof F];

export type CellNames<F extends FieldTable> = KeysIn<F, 'both' | 'live'>;
export type StoredNames<F extends FieldTable> = KeysIn<F, 'both' | 'stored'>;

/** The members of the stored record; a missing one is automatic. */
export type ValuesOf<F extends FieldTable> = { [K in StoredNames<F>]?: ValueOf<F[K]> | undefined };

const field = <T>(code: ValueType, initial: T, id: EditKind): Field<T, 'both'> => ({
  code,
  id,
  place: 'both',
  initial,
});

export const textField = (id: EditKind = NO_PROPERTY_ID) => field<string>(ValueType.string, '', id);
export const flagField = (id: EditKind = NO_PROPERTY_ID) => field<boolean>(ValueType.boolean, false, id);
export const intField = (id: EditKind = NO_PROPERTY_ID) => field<number>(ValueType.int32, 0, id);
// Every enumeration of the model has a member 0.
export const enumField = <E extends number>(id: EditKind = NO_PROPERTY_ID) =>
  field<E>(ValueType.enum, 0 as E, id);
export const guidField = (id: EditKind = NO_PROPERTY_ID) => field<Guid>(ValueType.guid, Guid.empty, id);
/** Milliseconds since 1970, UTC. */
export const dateField = () => field<number>(ValueType.dateTime, 0, NO_PROPERTY_ID);

export const liveOnly = <T>(row: Field<T, 'both'>): Field<T, 'live'> => ({ ...row, place: 'live' });
export const storedOnly = <T>(row: Field<T, 'both'>): Field<T, 'stored'> => ({ ...row, place: 'stored' });
