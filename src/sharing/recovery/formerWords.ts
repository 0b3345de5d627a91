/**
 * Remembers the words that have stood on a map while it was open, and were replaced or deleted since. If another copy of the map
 * still has them, nobody has changed them there. Deleted items are kept whole, as others may need them again.
 */
import type { Guid } from '../../foundation/guid.ts';
import { jsonOf, recordOf } from '../../model/live/commands/itemRecords.ts';
import { type MapItem, MapObject } from '../../model/live/item.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { isWords, WORDS } from '../conflicts/words.ts';
import { readPresent } from '../outgoing/replaced.ts';
import type { ValueDraft } from '../readStep.ts';
import { textOfKey, type ValueKey } from '../values.ts';

/** Longer notes are not remembered: there would be thousands of versions while somebody writes one. */
const LONG = 2000;

/** All that people have written on an item. */
export function presentWordsOn(item: MapObject): ValueDraft[] {
  const words = [...WORDS].map((aspect) => ({ aspect, text: readPresent(item, aspect) }));
  return words.flatMap(({ aspect, text }) => (text ? [{ id: item.id, aspect, content: { text } }] : []));
}

export class FormerWords {
  readonly #words = new Set<string>();
  readonly #deleted = new Map<Guid, MapItem>();

  note({ setCells, deleted }: MapChange): void {
    for (const [{ field, owner }, { value }] of setCells) {
      const item = owner.recordOwner ?? owner;
      const words = String(value);
      if (item instanceof MapObject && words.length < LONG)
        this.#add({ id: item.id, aspect: String(field.id) }, words);
    }
    for (const item of deleted) {
      this.#deleted.set(item.id, item);
      for (const draft of presentWordsOn(item)) this.#add(draft, draft.content.text);
    }
  }

  #add(valueKey: ValueKey, words = ''): void {
    if (isWords(valueKey)) this.#words.add(`${textOfKey(valueKey)} ${words}`);
  }

  has(valueKey: ValueKey, words: string): boolean {
    return this.#words.has(`${textOfKey(valueKey)} ${words}`);
  }

  /** What stood there last on an item that is gone. */
  lastOf({ id, aspect }: ValueKey): string | undefined {
    const item = this.#deleted.get(id);
    return (item && readPresent(item, aspect)) ?? undefined;
  }

  /** The record of an item as it was when it was deleted. */
  recordOf(id: Guid): string | undefined {
    const item = this.#deleted.get(id);
    return item && jsonOf(recordOf(item));
  }

  hasAllOn(item: MapObject): boolean {
    return presentWordsOn(item).every((draft) => this.has(draft, draft.content.text ?? ''));
  }
}
