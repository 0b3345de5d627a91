/** The shared values as a document of the engine, which brings everybody to the same ones. */
import { writeVarUint } from 'lib0/encoding';
import {
  applyUpdate,
  compareIDs,
  Doc,
  encodeStateAsUpdate,
  encodeStateVector,
  getState,
  parseUpdateMeta,
  type Transaction,
  UpdateEncoderV1,
  type YMapEvent,
} from 'yjs';
import { atOnce, eachPiecemeal, LongWork, type Piecemeal } from '../../foundation/piecemeal.ts';
import { VALUES_NAME } from './messages.ts';
import type { State } from './states.ts';
import { readValue } from './values.ts';

/** What was written into a key without knowing the value that holds now, nor known to its writer, when either is news. */
export type Outdone = (key: string) => unknown[];

function outdoneIn(event: YMapEvent<unknown>, key: string): unknown[] {
  const outdone: unknown[] = [];
  // All values of a key stand in a row, each behind the one that it was to replace. The last one holds.
  for (let item = event.target._map.get(key); item?.left; item = item.left) {
    const { left, origin } = item;
    const wasKnown = origin && compareIDs(origin, left.lastId);
    if (wasKnown && !readValue(item.content.getContent()[0])?.isBlind) continue;
    if (event.adds(item) || event.adds(left)) outdone.push(...left.content.getContent());
  }
  return outdone;
}

/** So many values are written in a moment. */
const AT_A_TIME = 50;
/** The engine takes a while for more values than this, and a page has to show first what has changed. */
const MANY = 500;
/** Milliseconds until the page has shown it. */
const SHOWN = 50;

export class SharedDocument {
  readonly #doc = new Doc();
  readonly #values = this.#doc.getMap<unknown>(VALUES_NAME);
  /** Written, but the engine does not have it yet. */
  readonly #late = new Map<string, string>();
  readonly #writing = new LongWork(() => {});
  readonly #listeners = new Set<(update: Uint8Array) => void>();

  /** `finishWork` writes what is still being changed here: it must not come between others and their listener. */
  constructor(private readonly finishWork = () => {}) {}

  /** With all that has been written, so that nobody is told or asked anything without it. */
  get doc(): Doc {
    this.finish();
    return this.#doc;
  }

  /** More is about to be written. Whoever asks for the document now holds up the page. */
  get isWriting(): boolean {
    return this.#late.size > 0 || this.#writing.isUnderWay;
  }

  /** Everything that has been written so far. */
  get values(): Iterable<[string, unknown]> {
    return this.doc.getMap(VALUES_NAME).entries();
  }

  /** In one piece. A large one goes out a moment later, but before anything else is heard or said. */
  write(values: ReadonlyMap<string, string>): void {
    for (const [key, text] of values) this.#late.set(key, text);
    if (values.size > MANY) setTimeout(() => this.#writing.start(this.#writeLate()), SHOWN);
    else this.finish();
  }

  /** Writes, and tells, what waits. */
  finish(): void {
    this.#writing.finish();
    atOnce(this.#writeLate());
  }

  *#writeLate(): Piecemeal {
    if (this.#late.size === 0) return;
    const late = [...this.#late];
    this.#late.clear();
    const first = getState(this.#doc.store, this.#doc.clientID);
    for (let done = 0; done < late.length; done += AT_A_TIME) {
      this.#doc.transact(() => {
        for (const [key, text] of late.slice(done, done + AT_A_TIME)) this.#values.set(key, text);
      }, this);
      yield;
    }
    const update = yield* updateFrom(this.#doc, first);
    yield;
    for (const listener of this.#listeners) listener(update);
  }

  /** Calls back with what others have written. `outdone` can only be asked at once. */
  onArrival(listener: (values: [string, unknown][], outdone: Outdone) => void): void {
    this.#values.observe((event, { origin }: Transaction) => {
      if (origin === this) return;
      const keys = [...event.keysChanged].filter((key) => key !== null);
      listener(
        keys.map((key) => [key, this.#values.get(key)]),
        (key) => outdoneIn(event, key),
      );
    });
  }

  /** Calls back with all that has been written at a time. */
  onWritten(listener: (update: Uint8Array) => void): void {
    this.#listeners.add(listener);
  }

  take(update: Uint8Array): void {
    // Answers that bring nothing come all the time.
    if (parseUpdateMeta(update).to.size > 0) this.finishWork();
    applyUpdate(this.doc, update);
  }

  get state(): Uint8Array {
    return encodeStateVector(this.doc);
  }

  /** What somebody lacks who knows only this much. */
  since(state?: Uint8Array): Uint8Array {
    return encodeStateAsUpdate(this.doc, state);
  }
}

/**
 * What this page has written from its nth value on, as one update. The engine's own way would hold up the page. Left out is
 * what these values replace: whoever takes them finds that out.
 */
function* updateFrom({ clientID, store }: Doc, first: number): Piecemeal<Uint8Array> {
  const all = store.clients.get(clientID) ?? [];
  const written = all.slice(all.findLastIndex(({ id }) => id.clock < first) + 1);
  const encoder = new UpdateEncoderV1();
  // Of one page there are so many.
  for (const number of [1, written.length, clientID, first]) writeVarUint(encoder.restEncoder, number);
  yield* eachPiecemeal(written, (value) => value.write(encoder, 0), AT_A_TIME);
  writeVarUint(encoder.restEncoder, 0);
  return encoder.toUint8Array();
}

/** The values that hold and are not known to the state, as texts by key. */
export function valuesSince(doc: Doc, state: State): Map<string, string> {
  const since = new Map<string, string>();
  for (const [key, { id, content }] of doc.getMap(VALUES_NAME)._map)
    if (id.clock >= (state.get(id.client) ?? 0)) since.set(key, String(content.getContent()[0]));
  return since;
}

/** The pages that have written these. */
export const writersOf = (doc: Doc, state: State): Set<string> =>
  new Set([...valuesSince(doc, state).values()].flatMap((text) => readValue(text)?.page ?? []));
