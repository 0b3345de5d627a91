/** How far somebody knows the shared values: for each page that has written some, how much of it. */
import { fromBase64, toBase64 } from 'lib0/buffer';
import { decodeStateVector, encodeStateVector } from 'yjs';

export type State = ReadonlyMap<number, number>;

/** A state in the form in which pages send it and files store it. */
export const textOfState = (state: State): string => toBase64(encodeStateVector(new Map(state)));

export const EMPTY_STATE: State = new Map();

/** Reads bytes or the text of `textOfState`. An unreadable state counts as empty. */
export function readState(state: Uint8Array | string): State {
  try {
    return decodeStateVector(typeof state === 'string' ? fromBase64(state) : state);
  } catch {
    return EMPTY_STATE;
  }
}

/** Whether the first state knows all that the second one does. */
export const knows = (state: State, other: State): boolean =>
  [...other].every(([page, count]) => (state.get(page) ?? 0) >= count);

/** How much a stored map includes of what people have done in one room. */
export interface SavedRoom {
  readonly room: string;
  /** As `textOfState` writes it. */
  readonly state: string;
  /** Words that others replaced or deleted without knowing them, by `textOfValueId`: their writers may not have been told. */
  readonly unseen?: readonly string[] | undefined;
}

/** How many rooms a stored map remembers: the latest ones. */
export const MAX_ROOMS = 100;

const isSavedRoom = (written: unknown): written is SavedRoom =>
  typeof written === 'object' &&
  written !== null &&
  typeof Reflect.get(written, 'room') === 'string' &&
  typeof Reflect.get(written, 'state') === 'string';

/** Earlier versions have stored only the last room, without an array. */
export const readRooms = (written: unknown): readonly SavedRoom[] =>
  (Array.isArray(written) ? written : [written]).filter(isSavedRoom).slice(-MAX_ROOMS);
