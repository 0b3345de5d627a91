/** The shared values as a document of the engine, which brings everybody to the same ones. */
import {
  applyUpdate,
  compareIDs,
  Doc,
  encodeStateAsUpdate,
  encodeStateVector,
  parseUpdateMeta,
  type Transaction,
  type YMapEvent,
} from 'yjs';
import { VALUES_NAME } from './messages.ts';
import { readValue } from './values.ts';

/** What was written into a key without knowing the value that holds now, nor known to its writer, when either is news. */
export type Outdone = (key: string) => unknown[];

function outdoneIn(event: YMapEvent<unknown>, key: string): unknown[] {
  const outdone: unknown[] = [];
  // All values of a key stand in a row, each behind the one that it was to replace. The last one holds.
  for (let item = event.target._map.get(key); item?.left; item = item.left) {
    const { left, origin } = item;
    if (origin && compareIDs(origin, left.lastId)) continue;
    if (event.adds(item) || event.adds(left)) outdone.push(...left.content.getContent());
  }
  return outdone;
}

/** The engine takes a while for more values than this, and a page has to show first what has changed. */
const MANY = 500;
/** Milliseconds until the page has shown it. */
const SHOWN = 50;

export class SharedDocument {
  readonly #doc = new Doc();
  readonly #values = this.#doc.getMap<unknown>(VALUES_NAME);
  /** Written, but the engine does not have it yet. */
  readonly #late = new Map<string, string>();
  /** `finishWork` writes what is still being changed here: it must not come between others and their listener. */
  constructor(private readonly finishWork = () => {}) {}

  /** With all that has been written, so that nobody is told or asked anything without it. */
  get doc(): Doc {
    this.#writeLate();
    return this.#doc;
  }

  /** Everything that has been written so far. */
  get values(): Iterable<[string, unknown]> {
    return this.doc.getMap(VALUES_NAME).entries();
  }

  /** In one piece. A large one goes out a moment later, but before anything else is heard or said. */
  write(values: ReadonlyMap<string, string>): void {
    for (const [key, text] of values) this.#late.set(key, text);
    if (values.size > MANY) setTimeout(() => this.#writeLate(), SHOWN);
    else this.#writeLate();
  }

  #writeLate(): void {
    if (this.#late.size === 0) return;
    const late = [...this.#late];
    this.#late.clear();
    this.#doc.transact(() => {
      for (const [key, text] of late) this.#values.set(key, text);
    }, this);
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

  /** Calls back with each update that is made here. */
  onWritten(listener: (update: Uint8Array) => void): void {
    this.#doc.on('update', (update: Uint8Array, origin: unknown) => {
      if (origin === this) listener(update);
    });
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

/** The pages whose values hold and are not known to the state. */
export function writersOf(doc: Doc, state: ReadonlyMap<number, number>): Set<string> {
  const writers = new Set<string>();
  for (const { id, content } of doc.getMap(VALUES_NAME)._map.values()) {
    if (id.clock < (state.get(id.client) ?? 0)) continue;
    const value = readValue(content.getContent()[0]);
    if (value) writers.add(value.page);
  }
  return writers;
}
