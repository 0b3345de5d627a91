import { later } from '../../foundation/timers.ts';
import type { MapItem, MapObject } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import { additionWords, changeWords } from './changeWords.ts';
import { type IconWords, selectionWords } from './itemWords.ts';

/** Milliseconds to wait, so that all changes of one command, to the map and to the selection, are told in one message. */
const DELAY = 100;
/** What other users add within so many milliseconds is told in one message. */
const DELAY_OF_OTHERS = 5000;
/** The place of a topic among its siblings, as in ", 1 of 3". */
const NUMBER = /, \d+ of \d+/;

/** The names of the built-in icons load only when a topic with icons is selected: there are many, and few maps need them. */
async function loadIconWords(): Promise<IconWords | undefined> {
  try {
    return (await import('../../model/records/pictureWords.ts')).iconsInWords;
  } catch (error) {
    console.error(error);
    return undefined;
  }
}

/** Tells people who don't see the map what a command did, and what is selected now. */
export class Speaker {
  #stop = () => {};
  #changes: string[] = [];
  #isWaiting = false;
  /** The selection that was told last. Two topics may have the same words, so the item is compared as well. */
  #spoken = { item: null as MapObject | null, words: '' };

  constructor(private readonly say: (text: string) => void) {}

  /** Tells the changes of this map from now on, and no longer those of the last one. */
  follow(map: MindMap): void {
    this.#stop();
    const tellSelection = () => this.#speakSoon(map);
    const added = new Set<MapItem>();
    const tellAdded = () => {
      const words = additionWords(added, map.ports.user().name);
      added.clear();
      if (words) this.say(words);
    };
    map.selectionListeners.add(tellSelection);
    const stopListening = map.journal.onChange((changes) => {
      if (changes.cause === 'sync' && changes.created.size > 0) {
        if (added.size === 0) later(DELAY_OF_OTHERS, tellAdded);
        for (const item of changes.created) added.add(item);
      }
      const words = changeWords(changes);
      if (words && !this.#changes.includes(words)) this.#changes.push(words);
      this.#speakSoon(map);
    });
    this.#stop = () => {
      map.selectionListeners.delete(tellSelection);
      stopListening();
      added.clear();
    };
    this.#spoken = { item: null, words: '' };
    this.#speakSoon(map);
  }

  #speakSoon(map: MindMap): void {
    if (this.#isWaiting) return;
    this.#isWaiting = true;
    later(DELAY, async () => {
      const hasIcons = map.lastSelectedTopic?.icons.length;
      this.#speakSelection(map, hasIcons ? await loadIconWords() : undefined);
    });
  }

  #speakSelection(map: MindMap, inWords?: IconWords): void {
    this.#isWaiting = false;
    const [item, words] = [map.lastSelected, selectionWords(map, inWords)];
    // The number also changes when other users add topics, which would interrupt the user each time.
    const essence = (text: string) => (this.#changes.length > 0 ? text : text.replace(NUMBER, ''));
    const isNew = item !== this.#spoken.item || essence(words) !== essence(this.#spoken.words);
    const news = isNew ? [...this.#changes, words] : this.#changes;
    this.#changes = [];
    this.#spoken = { item, words };
    if (news.length > 0) this.say(news.join('. '));
  }
}
