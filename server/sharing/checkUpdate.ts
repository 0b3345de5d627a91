// Looks at what a page sends before anything is done with it.
import {
  applyUpdate,
  ContentAny,
  ContentDeleted,
  Doc,
  decodeUpdate,
  encodeStateAsUpdate,
  encodeStateVector,
  Item,
} from 'yjs';
import { VALUES_NAME } from '../../src/history/sharing/messages.ts';
import { readValue } from '../../src/history/sharing/values.ts';
import { readState } from './states.ts';

type Update = ReturnType<typeof decodeUpdate>;

/** Milliseconds by which the clock of a page may be ahead: nobody could outdo later times before they have come. */
const MOST_AHEAD = 86_400_000;

function isValue(content: unknown): boolean {
  if (content instanceof ContentDeleted) return true;
  if (!(content instanceof ContentAny) || content.arr.length !== 1) return false;
  const value = readValue(content.arr[0]);
  return value !== undefined && value.time < Date.now() + MOST_AHEAD;
}

/** Whether an update writes nothing but shared values. */
export function isUpdateOfValues(update: Uint8Array): boolean {
  try {
    return decodeUpdate(update).structs.every((struct) => {
      if (!(struct instanceof Item)) return true;
      const { parent, content } = struct;
      // A value that replaces another one names neither the map nor the key.
      return (parent === null || String(parent) === VALUES_NAME) && isValue(content);
    });
  } catch {
    return false;
  }
}

/**
 * Values are replaced, and the engine then deletes the old ones; no page ever takes one away. `tooEarly` is what builds
 * on something that the room does not have yet: the page tells all of it when it answers the room's question.
 */
export function effectOf(update: Uint8Array, doc: Doc): 'replaces' | 'removes' | 'tooEarly' {
  const content = decodeUpdate(update);
  if (isOrdinary(content, doc)) return 'replaces';
  // Whoever was away tells of a long time at once, so it is tried on a copy.
  const copy = new Doc();
  applyUpdate(copy, encodeStateAsUpdate(doc));
  applyUpdate(copy, update);
  if (!knowsAllOf(copy, content)) return 'tooEarly';
  const [before, after] = [doc.getMap(VALUES_NAME), copy.getMap(VALUES_NAME)];
  return [...before.keys()].every((key) => after.has(key)) ? 'replaces' : 'removes';
}

/** As every edit does it: each value is new or follows one in the room, and only those are deleted. */
function isOrdinary({ structs, ds }: Update, doc: Doc): boolean {
  const state = readState(encodeStateVector(doc));
  const next = new Map(state);
  const replaced = new Set<string>();
  for (const struct of structs) {
    const { client, clock } = struct.id;
    if (!(struct instanceof Item) || struct.content instanceof ContentDeleted || struct.rightOrigin)
      return false;
    if (clock !== (next.get(client) ?? 0)) return false;
    next.set(client, clock + struct.length);
    const { origin } = struct;
    if (origin && origin.clock >= (state.get(origin.client) ?? 0)) return false;
    if (origin) replaced.add(`${origin.client} ${origin.clock}`);
  }
  for (const [client, ranges] of ds.clients) {
    for (const { clock, len } of ranges) {
      if (len > replaced.size) return false;
      for (let at = clock; at < clock + len; at++) if (!replaced.has(`${client} ${at}`)) return false;
    }
  }
  return true;
}

function knowsAllOf(doc: Doc, { structs, ds }: Update): boolean {
  const state = readState(encodeStateVector(doc));
  const isKnown = (client: number, end: number) => end <= (state.get(client) ?? 0);
  const deleted = [...ds.clients].flatMap(([client, ranges]) =>
    ranges.map(({ clock, len }) => ({ id: { client, clock }, length: len })),
  );
  return [...structs, ...deleted].every(({ id, length }) => isKnown(id.client, id.clock + length));
}
