/** Recovers what is left in a damaged file of a room. */
import { ContentAny, Doc, decodeUpdate, encodeStateAsUpdate, type ID, Item } from 'yjs';
import { readState, type SavedRoom } from '../../src/sharing/transport/knowledge.ts';
import { VALUES_NAME } from '../../src/sharing/transport/messages.ts';
import { readValue } from '../../src/sharing/values.ts';

function readUpdate(update: Uint8Array): ReturnType<typeof decodeUpdate>['structs'] {
  try {
    return decodeUpdate(update).structs;
  } catch {
    return [];
  }
}

/** The latest values in these updates that the stored map lacks, as one update that needs no earlier ones. */
export function salvage(updates: readonly Uint8Array[], saved: readonly SavedRoom[]): Uint8Array {
  const known = new Map(saved.flatMap(({ state }) => [...readState(state)]));
  /** Keys by the id of their values: a value that replaces another one doesn't name the key, only the id of the other. */
  const keys = new Map<string, string>();
  /** Of replaced values only the ids are left, and one item can stand for several in a row. */
  const runs: { readonly first: ID; readonly last: ID; readonly key: string }[] = [];
  const keyAt = ({ client, clock }: ID) =>
    keys.get(`${client} ${clock}`) ??
    runs.find(({ first, last }) => first.client === client && first.clock <= clock && clock < last.clock)
      ?.key;
  const latest = new Map<string, { time: number; written: unknown }>();
  for (const struct of updates.flatMap(readUpdate)) {
    if (!(struct instanceof Item)) continue;
    const { id, lastId, length, origin, parentSub, content } = struct;
    const key = parentSub ?? (origin && keyAt(origin));
    if (!key) continue;
    keys.set(`${id.client} ${lastId.clock}`, key);
    if (length > 1) runs.push({ first: id, last: lastId, key });
    const [written] = content instanceof ContentAny ? content.arr : [];
    const time = readValue(written)?.time;
    if (time === undefined) continue;
    const isKnown = id.clock < (known.get(id.client) ?? 0);
    if (!isKnown && time >= (latest.get(key)?.time ?? 0)) latest.set(key, { time, written });
  }
  const doc = new Doc();
  const values = doc.getMap(VALUES_NAME);
  doc.transact(() => {
    for (const [key, { written }] of latest) values.set(key, written);
  });
  return encodeStateAsUpdate(doc);
}
