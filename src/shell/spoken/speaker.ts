import { TimeStuff } from '../../foundation/timers.ts';
import type { IMapItem } from '../../model/live/item.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { changeWords } from './changeWords.ts';
import { selectionWords } from './itemWords.ts';

/** Commands change the map and then the selection, which clears it first: all of it is one message. In milliseconds. */
const PAUSE = 100;

/** Tells people who don't see the map what a command did, and what is selected now. */
export class Speaker {
  #stop = () => {};
  #changes: string[] = [];
  #isWaiting = false;
  /** What was told last: of two topics, the words may be the same. */
  #told = { item: null as IMapItem | null, words: '' };

  constructor(private readonly say: (text: string) => void) {}

  /** From now on this map is told of, and no other. */
  follow(map: PMapDocument): void {
    this.#stop();
    const tellSelection = () => this.#tellSoon(map);
    map.eventSelectionChanged.add(tellSelection);
    const stopListening = map.journal.onChange((changes) => {
      const words = changeWords(changes);
      if (words && !this.#changes.includes(words)) this.#changes.push(words);
      this.#tellSoon(map);
    });
    this.#stop = () => {
      map.eventSelectionChanged.delete(tellSelection);
      stopListening();
    };
    this.#told = { item: null, words: '' };
    this.#tellSoon(map);
  }

  #tellSoon(map: PMapDocument): void {
    if (this.#isWaiting) return;
    this.#isWaiting = true;
    TimeStuff.later(PAUSE, () => this.#tell(map));
  }

  #tell(map: PMapDocument): void {
    this.#isWaiting = false;
    const [item, words] = [map.lastSelected, selectionWords(map)];
    const isNew = item !== this.#told.item || words !== this.#told.words;
    const news = isNew ? [...this.#changes, words] : this.#changes;
    this.#changes = [];
    this.#told = { item, words };
    if (news.length > 0) this.say(news.join('. '));
  }
}
