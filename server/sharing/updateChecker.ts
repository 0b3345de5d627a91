/** Looks at what a page sends to a room before anything is done with it: one broken page must not spoil the map for all. */
import {
  applyUpdate,
  ContentAny,
  ContentDeleted,
  Doc,
  decodeUpdateV2,
  encodeStateAsUpdate,
  encodeStateVector,
  Item,
  snapshot,
  snapshotContainsUpdate,
  UpdateDecoderV1,
} from 'yjs';
import { readState, type State } from '../../src/sharing/transport/knowledge.ts';
import { VALUES_NAME } from '../../src/sharing/transport/messages.ts';
import { readValue } from '../../src/sharing/values.ts';

type Update = ReturnType<typeof decodeUpdateV2>;

/** No page writes so many at once. A message full of parts of two bytes would take gigabytes of memory, and a minute. */
const MAX_PARTS = 1_000_000;

/** Reads an update, unless it has too many parts. */
class CountingDecoder extends UpdateDecoderV1 {
  #parts = 0;

  #count(): void {
    this.#parts += 1;
    if (this.#parts > MAX_PARTS) throw new Error('This update has too many parts');
  }

  /** Called once for each value. */
  override readInfo(): number {
    this.#count();
    return super.readInfo();
  }

  /** Called once for each range of deleted values. */
  override readDsClock(): number {
    this.#count();
    return super.readDsClock();
  }
}

/**
 * The latest time that a value may have. Pages sign each value later than all that they have seen, so a time at the very end
 * would leave none for the values after it. It is not compared with the service's own clock, which may be wrong itself.
 */
const LATEST = Date.UTC(9999, 0);

type Verdict =
  | 'good'
  /** The room has all of it already. */
  | 'known'
  /** It builds on something that has not come yet. The page tells all of it when it answers the room's question. */
  | 'early'
  | 'refused';

export class UpdateChecker {
  /** The latest time of any value in the room; undefined until it is needed. */
  #latest: number | undefined;

  constructor(private readonly doc: Doc) {}

  /** The caller has to apply an update that is good. Throws if the update can't be read. */
  judge(update: Uint8Array): Verdict {
    // Only this function takes a decoder. With `CountingDecoder`, it reads the first format, in which pages send their updates.
    const content = decodeUpdateV2(update, CountingDecoder);
    if (snapshotContainsUpdate(snapshot(this.doc), update)) return 'known';
    const times = timesIn(content);
    if (!times) return 'refused';
    this.#latest ??= latestIn(this.doc);
    const latest = times.reduce((last, time) => Math.max(last, time), this.#latest);
    // Each value is signed later than all that its page has seen, if only by a millisecond.
    if (latest > Math.max(LATEST, this.#latest) + times.length) return 'refused';
    const verdict = isOrdinary(content, this.doc) ? 'good' : tryOut(this.doc, update, content);
    if (verdict === 'good') this.#latest = latest;
    return verdict;
  }
}

/** The times of all values in an update; undefined when it holds anything but values. */
function timesIn({ structs }: Update): number[] | undefined {
  const times: number[] = [];
  for (const struct of structs) {
    if (!(struct instanceof Item)) continue;
    const { parent, content } = struct;
    // A value that replaces another one names neither the map nor the key.
    if (parent !== null && String(parent) !== VALUES_NAME) return undefined;
    if (content instanceof ContentDeleted) continue;
    const value =
      content instanceof ContentAny && content.arr.length === 1 ? readValue(content.arr[0]) : undefined;
    if (!value) return undefined;
    times.push(value.time);
  }
  return times;
}

function latestIn(doc: Doc): number {
  let latest = 0;
  for (const written of doc.getMap(VALUES_NAME).values()) {
    latest = Math.max(latest, readValue(written)?.time ?? 0);
  }
  return latest;
}

/**
 * Tries an update that is no ordinary edit on a copy, such as all the work of a page that was offline. Pages only ever replace
 * values, so an update that makes one disappear is refused.
 */
function tryOut(doc: Doc, update: Uint8Array, content: Update): Verdict {
  const copy = new Doc();
  applyUpdate(copy, encodeStateAsUpdate(doc));
  applyUpdate(copy, update);
  if (!knowsAllOf(copy, content)) return 'early';
  const [before, after] = [doc.getMap(VALUES_NAME), copy.getMap(VALUES_NAME)];
  return [...before.keys()].every((key) => after.has(key)) ? 'good' : 'refused';
}

/** Whether the update is like that of any edit: each value is new or replaces one in the room, and only those are deleted. */
function isOrdinary({ structs, ds }: Update, doc: Doc): boolean {
  const replaced = replacedBy(structs, readState(encodeStateVector(doc)));
  if (!replaced) return false;
  for (const [client, ranges] of ds.clients) {
    for (const { clock, len } of ranges) {
      if (len > replaced.size) return false;
      for (let at = clock; at < clock + len; at++) if (!replaced.has(`${client} ${at}`)) return false;
    }
  }
  return true;
}

/** The values of the room that these replace; undefined when one of them is no ordinary value. */
function replacedBy(structs: Update['structs'], state: State): ReadonlySet<string> | undefined {
  const next = new Map(state);
  const replaced = new Set<string>();
  for (const struct of structs) {
    const { client, clock } = struct.id;
    if (!(struct instanceof Item) || struct.content instanceof ContentDeleted || struct.rightOrigin)
      return undefined;
    if (clock !== (next.get(client) ?? 0)) return undefined;
    next.set(client, clock + struct.length);
    const { origin } = struct;
    if (origin && origin.clock >= (state.get(origin.client) ?? 0)) return undefined;
    if (origin) replaced.add(`${origin.client} ${origin.clock}`);
  }
  return replaced;
}

function knowsAllOf(doc: Doc, { structs, ds }: Update): boolean {
  const state = readState(encodeStateVector(doc));
  const isKnown = (client: number, end: number) => end <= (state.get(client) ?? 0);
  const deleted = [...ds.clients].flatMap(([client, ranges]) =>
    ranges.map(({ clock, len }) => ({ id: { client, clock }, length: len })),
  );
  return [...structs, ...deleted].every(({ id, length }) => isKnown(id.client, id.clock + length));
}
