/**
 * The shared values as a document of Yjs, the engine that brings all pages to the same values.
 *
 * Yjs tells nobody which values were written without knowing of each other. So this reads `_map`, which is internal to Yjs, as are
 * `doc.store` in `messages` and `_checkInterval` in `server/sharing/room`. `package.json` names exact versions of `yjs` and
 * `y-protocols`, since any other may have changed these.
 */
import {
  applyUpdate,
  compareIDs,
  Doc,
  encodeStateAsUpdate,
  encodeStateVector,
  type Item,
  type Transaction,
  type Map as YMap,
  type YMapEvent,
} from 'yjs';
import { isWordsOrList, LABEL } from '../conflicts/words.ts';
import { ASPECT, deletionKnew, readKey, readValue, textOfKey, type ValueKey } from '../values.ts';
import type { State } from './knowledge.ts';
import { VALUES_NAME } from './messages.ts';

/**
 * Two values of a key are rivals if neither writer had seen the other's. Of each two, this returns the one that was replaced, if
 * either has just arrived.
 */
export type RivalsOf = (key: string) => unknown[];

/** Identifies one written value: its writer, and its number among all that this client has written. */
interface ValueId {
  readonly client: number;
  readonly clock: number;
}

/** Whether the writer of an item knew the one before it. */
const wasKnownTo = ({ origin, content }: Item, before: Item): boolean =>
  compareIDs(origin, before.lastId) && !readValue(content.getContent()[0])?.isBlind;

function rivalsIn(event: YMapEvent<unknown>, key: string): unknown[] {
  const rivals: unknown[] = [];
  // All values of a key stand in a row, each behind the one that it was to replace. The last one holds.
  for (let item = event.target._map.get(key); item?.left; item = item.left) {
    const { left } = item;
    if (wasKnownTo(item, left)) continue;
    if (!event.adds(item) && !event.adds(left)) continue;
    // Values that were replaced before they arrived have no content.
    const [written] = left.content.getContent();
    rivals.push(written);
  }
  return rivals;
}

export const textOfValueId = ({ client, clock }: ValueId): string => `${client} ${clock}`;

/**
 * Whether this is the label of a line that somebody has deleted without knowing the label. Only pages that have had the line can
 * bring it back, and the map may be saved before they do.
 */
function isLostLabel(values: YMap<unknown>, { id, aspect }: ValueKey): boolean {
  const line = textOfKey({ id, aspect: ASPECT.record });
  const last = aspect === LABEL ? values._map.get(line) : undefined;
  // If several people have deleted the line at the same time, one of them may have known the label.
  if (!last || (last.left && !wasKnownTo(last, last.left))) return false;
  const deletion = readValue(values.get(line));
  const label = readValue(values.get(textOfKey({ id, aspect })));
  return Boolean(label?.text && deletion && !deletion.text && !deletionKnew(deletion, label.time));
}

/** The words and lists that others have replaced or deleted without knowing them, each as `textOfValueId` writes it. */
export function unseenIn(doc: Doc): string[] {
  const unseen: string[] = [];
  const values = doc.getMap(VALUES_NAME);
  for (const [key, last] of values._map) {
    const valueKey = readKey(key);
    if (!valueKey || !isWordsOrList(valueKey)) continue;
    if (isLostLabel(values, valueKey)) unseen.push(textOfValueId(last.lastId));
    for (let item = last; item.left; item = item.left)
      if (!wasKnownTo(item, item.left)) unseen.push(textOfValueId(item.left.lastId));
  }
  return unseen;
}

export class SharedDocument {
  readonly doc = new Doc();
  readonly #values = this.doc.getMap<unknown>(VALUES_NAME);

  /** Everything that has been written so far. */
  get values(): Iterable<[string, unknown]> {
    return this.#values.entries();
  }

  /** Others get all of these at once. */
  write(values: ReadonlyMap<string, string>): void {
    this.doc.transact(() => {
      for (const [key, text] of values) this.#values.set(key, text);
    }, this);
  }

  /** Identifies the current value of a key, so that it can be found later. */
  idOfValue(key: string): ValueId | undefined {
    return this.#values._map.get(key)?.id;
  }

  /** Whether a value that was written here earlier holds, or has been replaced only by people who knew it. */
  isKnown(key: string, { client, clock }: ValueId): boolean {
    for (let item = this.#values._map.get(key); item; item = item.left ?? undefined) {
      const { id, length } = item;
      if (id.client === client && id.clock <= clock && clock < id.clock + length) return true;
      if (!item.left || !wasKnownTo(item, item.left)) return false;
    }
    return false;
  }

  /** Calls back with what others have written. `rivalsOf` works only during the callback. */
  onArrival(listener: (values: [string, unknown][], rivalsOf: RivalsOf) => void): void {
    this.#values.observe((event, { origin }: Transaction) => {
      if (origin === this) return;
      const keys = [...event.keysChanged].filter((key) => key !== null);
      listener(
        keys.map((key) => [key, this.#values.get(key)]),
        (key) => rivalsIn(event, key),
      );
    });
  }

  /** Calls back with the update of each `write`. */
  onWritten(listener: (update: Uint8Array) => void): void {
    this.doc.on('update', (update: Uint8Array, origin: unknown) => {
      if (origin === this) listener(update);
    });
  }

  /** Calls back with how many bytes have been written so far, here and by others. */
  onGrowth(listener: (bytes: number) => void): void {
    let bytes = 0;
    this.doc.on('update', ({ length }: Uint8Array) => {
      bytes += length;
      listener(bytes);
    });
  }

  apply(update: Uint8Array): void {
    applyUpdate(this.doc, update);
  }

  get state(): Uint8Array {
    return encodeStateVector(this.doc);
  }

  /** The update that brings somebody with this state up to date; everything when there is no state. */
  since(state?: Uint8Array): Uint8Array {
    return encodeStateAsUpdate(this.doc, state);
  }
}

/** The values that hold and are not known to the state, as texts by key. */
export function valuesSince(doc: Doc, state: State): Map<string, string> {
  const since = new Map<string, string>();
  for (const [key, { id, content }] of doc.getMap(VALUES_NAME)._map)
    if (id.clock >= (state.get(id.client) ?? 0)) since.set(key, String(content.getContent()[0]));
  return since;
}

/** The pages that have written the values of `valuesSince`. */
export const writersOf = (doc: Doc, state: State): Set<string> =>
  new Set([...valuesSince(doc, state).values()].flatMap((text) => readValue(text)?.page ?? []));
