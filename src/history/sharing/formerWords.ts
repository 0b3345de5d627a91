/**
 * The words that have stood on a map while it was open, and stand there no more. Who finds them on another copy of the map
 * knows that nobody has changed them there since.
 */
import { IMapItem } from '../../model/live/item.ts';
import type { Changes } from '../../model/live/journal.ts';
import type { Draft } from './readStep.ts';
import { readPresent } from './replaced.ts';
import { keyOf, type Thing } from './values.ts';
import { isWords, WORDS } from './words.ts';

/** A longer note would be kept in thousands of versions while somebody writes it. */
const LONG = 2000;

/** All that people have written on an item. */
export function wordsOn(item: IMapItem): Draft[] {
  const words = [...WORDS].map((aspect) => ({ aspect, text: readPresent(item, aspect) }));
  return words.flatMap(({ aspect, text }) => (text ? [{ id: item.guID, aspect, content: { text } }] : []));
}

export class FormerWords {
  readonly #words = new Set<string>();

  note({ chosen, deleted }: Changes): void {
    for (const [{ field, owner }, { value }] of chosen) {
      const item = owner.ancestor ?? owner;
      if (item instanceof IMapItem) this.#add({ id: item.guID, aspect: String(field.id) }, String(value));
    }
    for (const item of deleted) for (const draft of wordsOn(item)) this.#add(draft, draft.content.text);
  }

  #add(thing: Thing, words = ''): void {
    if (isWords(thing) && words.length < LONG) this.#words.add(`${keyOf(thing)} ${words}`);
  }

  has(thing: Thing, words: string): boolean {
    return this.#words.has(`${keyOf(thing)} ${words}`);
  }

  hasAllOn(item: IMapItem): boolean {
    return wordsOn(item).every((draft) => this.has(draft, draft.content.text ?? ''));
  }
}
