/** Each topic of the map as an element of the page, out of sight, for scripts and programs that read pages. */
import { TimeStuff } from '../foundation/timers.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';

/** Between a change of the map and that of the page, in milliseconds: no frame waits for the elements. */
const PAUSE = 100;

interface Twin {
  readonly frame: HTMLElement;
  readonly text: HTMLElement;
}

type Kind = Pick<PTopic, 'isCentral' | 'isFloat'>;
const tagOf = ({ isCentral, isFloat }: Kind) => (isCentral ? 'h1' : isFloat ? 'h2' : 'span');
const classOf = ({ isCentral, isFloat }: Kind) =>
  isCentral ? 'centraltopic' : isFloat ? 'floatingtopic' : 'topic';

export class PageTwins {
  #twins = new Map<PTopic, Twin>();
  #changed: PMapDocument | undefined;

  constructor(private readonly container: HTMLElement) {}

  /** The map has changed, or is another one. */
  follow(map: PMapDocument): void {
    const isWaiting = this.#changed !== undefined;
    this.#changed = map;
    if (!isWaiting) TimeStuff.later(PAUSE, () => this.#update());
  }

  #update(): void {
    const topics = this.#changed?.topics ?? [];
    this.#changed = undefined;
    const gone = this.#twins;
    this.#twins = new Map();
    for (const topic of topics) {
      const twin = gone.get(topic) ?? this.#add(topic);
      gone.delete(topic);
      this.#twins.set(topic, twin);
      const text = topic.text.getValue();
      if (twin.text.textContent !== text) twin.text.textContent = text;
      if (twin.frame.className !== classOf(topic)) twin.frame.className = classOf(topic);
    }
    for (const { frame } of gone.values()) frame.remove();
  }

  /** The kind of the inner element stays, whatever the topic becomes. */
  #add(topic: PTopic): Twin {
    const number = String(topic.int_UID);
    const frame = document.createElement('div');
    frame.id = `topic${number}`;
    frame.setAttribute('ovuid', number);
    frame.setAttribute('ovguid', topic.guID);
    const text = document.createElement(tagOf(topic));
    text.id = `topictext${number}`;
    text.setAttribute('ovuid', number);
    frame.append(text);
    this.container.append(frame);
    return { frame, text };
  }
}
