/** How far somebody knows the shared values: for each page that has written some, how much of it. */
import { fromBase64, toBase64 } from 'lib0/buffer';
import { decodeStateVector, encodeStateVector } from 'yjs';

export type State = ReadonlyMap<number, number>;

/** As pages and files carry it. */
export const textOfState = (state: State): string => toBase64(encodeStateVector(new Map(state)));

export const NOTHING: State = new Map();

/** Also from the Base64 text in which pages and files carry it. An unreadable one knows nothing. */
export function readState(state: Uint8Array | string): State {
  try {
    return decodeStateVector(typeof state === 'string' ? fromBase64(state) : state);
  } catch {
    return NOTHING;
  }
}

/** Whether the first state knows all that the second one does. */
export const knows = (state: State, other: State): boolean =>
  [...other].every(([page, count]) => (state.get(page) ?? 0) >= count);

/** A stored map holds this much of what people have done in one room. */
export interface SavedRoom {
  readonly room: string;
  /** As text. */
  readonly state: string;
  /** Words in it that have given way unseen: their writers may have left before they heard of it. */
  readonly unseen?: readonly string[] | undefined;
}

/** The latest that a stored map remembers. */
export const MOST_ROOMS = 100;

const isSavedRoom = (written: unknown): written is SavedRoom =>
  typeof written === 'object' &&
  written !== null &&
  typeof Reflect.get(written, 'room') === 'string' &&
  typeof Reflect.get(written, 'state') === 'string';

/** Earlier versions have kept the last one alone. */
export const readRooms = (written: unknown): readonly SavedRoom[] =>
  (Array.isArray(written) ? written : [written]).filter(isSavedRoom).slice(-MOST_ROOMS);
