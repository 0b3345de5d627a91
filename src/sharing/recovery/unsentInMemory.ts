/**
 * What a page has written, and its room may not have received. `shell/maps/sharing/unsentChanges` also keeps it in the browser: if
 * the page closes, a later one sends it.
 */

import { WORDS } from '../conflicts/words.ts';
import type { Replaced } from '../outgoing/replaced.ts';
import { readState, type SavedRoom } from '../transport/knowledge.ts';
import { type SharedDocument, textOfValueId } from '../transport/sharedDocument.ts';
import { ASPECT, deletionKnew, readKey, readValue, textOfKey, timeOf } from '../values.ts';

/** A shared value that may not have reached the others yet. */
export interface UnsentValue {
  readonly text: string;
  /** What stood there before; undefined if that is unknown. */
  readonly replaced?: Replaced | undefined;
  /** The name of the room that it was sent to, and its `ValueId` there. */
  readonly sent?: string | undefined;
}

/** By key. */
export type UnsentValues = ReadonlyMap<string, UnsentValue>;

/** What this page has of a room's values. */
export interface KnownRoom {
  readonly name: string;
  readonly document: SharedDocument;
}

export class UnsentInMemory {
  readonly #written = new Map<string, UnsentValue>();
  /** Values of earlier pages that the room has already. Whatever is written now replaces them, and not what stood there before. */
  readonly #arrived = new WeakSet<UnsentValue>();

  get all(): UnsentValues {
    return this.#written;
  }

  /** Adds written values, and what they have `replaced`. Without a room, nobody else can have received them. */
  note(values: ReadonlyMap<string, string>, replaced: ReadonlyMap<string, Replaced>, room?: KnownRoom): void {
    for (const [key, text] of values) {
      const earlier = this.#written.get(key);
      // To make an item has replaced nothing, but to delete it replaces the words that it has by then.
      const isFirst =
        !earlier ||
        this.#arrived.has(earlier) ||
        (earlier.replaced === undefined && readKey(key)?.aspect === ASPECT.record);
      const before = isFirst ? replaced.get(key) : earlier.replaced;
      const valueId = room?.document.idOfValue(key);
      const sent = valueId && `${room?.name} ${textOfValueId(valueId)}`;
      this.#written.set(key, { text, replaced: before, sent });
    }
  }

  /** Adds what an earlier page has left behind, and the room has already. */
  keep(left: UnsentValues): void {
    for (const [key, value] of left) {
      if (this.#written.has(key)) continue;
      this.#written.set(key, value);
      this.#arrived.add(value);
    }
  }

  /** Called when the room has received these values. */
  confirm(written: UnsentValues): void {
    for (const [key, value] of written) if (this.#written.get(key) === value) this.#written.delete(key);
  }

  /** Called when others have written these values: own ones that they have replaced must not be sent again. */
  dropOverwritten(values: Iterable<readonly [string, unknown]>): void {
    for (const [key, text] of values) {
      if (this.#written.get(key)?.text === text) continue;
      this.#written.delete(key);
      const valueKey = readKey(key);
      const value = valueKey?.aspect === ASPECT.record ? readValue(text) : undefined;
      if (!valueKey || !value || value.text !== undefined) continue;
      // Words that the writer of a deletion knew are not sent again either.
      for (const aspect of WORDS) {
        const words = textOfKey({ id: valueKey.id, aspect });
        if (deletionKnew(value, timeOf(this.#written.get(words)?.text))) this.#written.delete(words);
      }
    }
  }

  clear(): void {
    this.#written.clear();
  }
}

/**
 * Returns a function that tells whether others had received a value before they changed or deleted anything there: a page may
 * have closed before it heard that its work had arrived. For earlier rooms, the stored map tells how much it includes.
 */
export function heardBefore(
  { name, document }: KnownRoom,
  earlier: readonly SavedRoom[],
): (key: string, written: UnsentValue) => boolean {
  const saved = new Map(
    earlier.map(({ room, state, unseen }) => [room, { state: readState(state), unseen: new Set(unseen) }]),
  );
  return (key, { sent = '' }) => {
    const [room = '', client, clock] = sent.split(' ');
    const valueId = { client: Number(client), clock: Number(clock) };
    if (room === name) return document.isKnown(key, valueId);
    const { state, unseen } = saved.get(room) ?? {};
    return (state?.get(valueId.client) ?? 0) > valueId.clock && !unseen?.has(textOfValueId(valueId));
  };
}
