/** How far somebody knows the shared values: for each page that has written some, how much of it. */
import { toBase64 } from 'lib0/buffer';
import { type Doc, decodeStateVector, encodeStateVector } from 'yjs';
import { VALUES_NAME } from '../../src/history/sharing/messages.ts';
import { readValue } from '../../src/history/sharing/values.ts';

export type State = ReadonlyMap<number, number>;

/** As pages and files carry it. */
export const textOfState = (state: State): string => toBase64(encodeStateVector(new Map(state)));

export const NOTHING: State = new Map();

/** Also from the Base64 text in which pages and files carry it. An unreadable one knows nothing. */
export function readState(state: Uint8Array | string): State {
  try {
    return decodeStateVector(typeof state === 'string' ? Buffer.from(state, 'base64') : state);
  } catch {
    return NOTHING;
  }
}

/** Whether the first state knows all that the second one does. */
export const knows = (state: State, other: State): boolean =>
  [...other].every(([page, count]) => (state.get(page) ?? 0) >= count);

/** The pages whose values hold and are not known to the state. */
export function writersOf(doc: Doc, state: State): Set<string> {
  const writers = new Set<string>();
  for (const { id, content } of doc.getMap(VALUES_NAME)._map.values()) {
    if (id.clock < (state.get(id.client) ?? 0)) continue;
    const value = readValue(content.getContent()[0]);
    if (value) writers.add(value.page);
  }
  return writers;
}
