/**
 * Remembers the words that have stood on a map while it was open, and were replaced or deleted since. If another copy of the map
 * still has them, nobody has changed them there.
 */
import { MapObject } from '../../model/live/item.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { readPresent } from '../conflicts/replaced.ts';
import { isWords, WORDS } from '../conflicts/words.ts';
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

  note({ chosen, deleted }: MapChange): void {
    for (const [{ field, owner }, { value }] of chosen) {
      const item = owner.recordOwner ?? owner;
      const words = String(value);
      if (item instanceof MapObject && words.length < LONG)
        this.#add({ id: item.id, aspect: String(field.id) }, words);
    }
    for (const item of deleted)
      for (const draft of presentWordsOn(item)) this.#add(draft, draft.content.text);
  }

  #add(valueKey: ValueKey, words = ''): void {
    if (!isWords(valueKey)) return;
    const entry = `${textOfKey(valueKey)} ${words}`;
    // Deleted first, so that the latest words come last in the set.
    this.#words.delete(entry);
    this.#words.add(entry);
  }

  has(valueKey: ValueKey, words: string): boolean {
    return this.#words.has(`${textOfKey(valueKey)} ${words}`);
  }

  /** What stood there last on an item that is gone. */
  lastOf(valueKey: ValueKey): string | undefined {
    const start = `${textOfKey(valueKey)} `;
    return [...this.#words].findLast((words) => words.startsWith(start))?.slice(start.length);
  }

  hasAllOn(item: MapObject): boolean {
    return presentWordsOn(item).every((draft) => this.has(draft, draft.content.text ?? ''));
  }
}
