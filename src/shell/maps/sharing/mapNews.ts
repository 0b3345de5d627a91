/** Tells the user what others have done to the map, and what has become of words. */
import type { News } from '../../../history/sharing/thisPage.ts';
import type { MapItem } from '../../../model/live/item.ts';
import type { PageHooks } from '../../../page/hooks.ts';
import { nameOf } from '../../spoken/itemWords.ts';

const BROUGHT_BACK = 'The server had lost some of the work on this map. It is back now.';
const GIVEN_WAY = 'Somebody else has changed the same text as you, and theirs stays. You had written:';
const REPLACED = 'Two people have changed the same text at once. This one has given way:';
const RETURNED = 'Somebody was still working on this when it was deleted, so it is back:';
const DELETED_UNREAD = 'Somebody else has deleted what you had just written:';
const YOU_DELETED_UNREAD = 'You have deleted what somebody else had just written:';
const TAKEN_AWAY = 'Somebody else has taken away what you had selected:';
const ALL_LEFT = 'Everybody else has left.';

/** Words of two lines stay apart. What reads notes of other programs would load with every map. */
function textOfNote(html: string): string {
  const spaced = html.replace(/<(br|\/(div|h\d|li|p|td))\b/g, ' $&');
  return new DOMParser().parseFromString(spaced, 'text/html').body.textContent?.trim() ?? '';
}

export class MapNews implements News {
  /** What was said last of who is there. */
  #spoken = ALL_LEFT;

  constructor(private readonly frontEnd: Pick<PageHooks, 'onBackendEvent'>) {}

  /** People who don't see the page hear who comes and goes. While the line is broken, nobody has left. */
  speakOf(names: readonly string[] | null): void {
    const words = names && names.length > 1 ? `Here now: ${names.join(', ')}` : ALL_LEFT;
    if (words !== this.#spoken) this.frontEnd.onBackendEvent('onSpoken', words);
    this.#spoken = words;
  }

  /** In the service's own words, or in these. */
  tell(text: string): void {
    this.frontEnd.onBackendEvent('onMapNews', text);
  }

  onBroughtBack(): void {
    this.tell(BROUGHT_BACK);
  }

  onGivenWay(texts: readonly string[]): void {
    this.#tellWords(GIVEN_WAY, texts);
  }

  onReplaced(text: string): void {
    this.#tellWords(REPLACED, [text]);
  }

  onReturned(texts: readonly string[]): void {
    this.#tellWords(RETURNED, texts);
  }

  onDeletedUnread(words: readonly string[], writtenHere: boolean): void {
    const texts = words.map((text) => (text.startsWith('<html>') ? textOfNote(text) : text));
    this.#tellWords(writtenHere ? DELETED_UNREAD : YOU_DELETED_UNREAD, texts);
  }

  /** It may be back in a moment, so nobody has to close the message. */
  onTakenAway(items: readonly MapItem[]): void {
    this.#tellWords(TAKEN_AWAY, items.map(nameOf), 'onStepNews');
  }

  #tellWords(news: string, texts: readonly string[], how: 'onMapNews' | 'onStepNews' = 'onMapNews'): void {
    const quoted = texts.map((text) => `“${text}”`).join(', ');
    this.frontEnd.onBackendEvent(how, `${news} ${quoted}`);
  }
}
