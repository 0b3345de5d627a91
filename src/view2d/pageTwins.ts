/** Each topic of the map as an element of the page, out of sight: for scripts, and for programs that read pages aloud. */
import { TimeStuff } from '../foundation/timers.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { type PlaceInTree, placesInTree } from '../model/live/placeInTree.ts';
import { selectOnly } from '../model/live/selection.ts';

/** Between a change of the map and that of the page, in milliseconds: no frame waits for the elements. */
const PAUSE = 100;

interface Twin {
  readonly frame: HTMLElement;
  readonly text: HTMLElement;
  /** What the page has been told already: asking its elements would take longer. */
  shown: Readonly<Record<string, string>>;
}

type Kind = Pick<PTopic, 'isCentral' | 'isFloat'>;
const tagOf = ({ isCentral, isFloat }: Kind) => (isCentral ? 'h1' : isFloat ? 'h2' : 'span');
const classOf = ({ isCentral, isFloat }: Kind) =>
  isCentral ? 'centraltopic' : isFloat ? 'floatingtopic' : 'topic';

/** An empty value takes the attribute away. */
const attributesOf = ({ topic, level, position, siblings }: PlaceInTree): Record<string, string> => ({
  class: classOf(topic),
  'aria-level': String(level),
  'aria-posinset': String(position),
  'aria-setsize': String(siblings),
  'aria-selected': String(topic.isSelected),
  'aria-expanded': topic.children.length > 0 ? String(!topic.collapsed.getValue()) : '',
  'aria-hidden': topic.isVisible ? '' : 'true',
});

/** The elements follow each other as the topics of a tree do when it is read line by line. */
export class PageTwins {
  readonly #twins = new Map<PTopic, Twin>();
  #changed: PMapDocument | undefined;

  constructor(private readonly container: HTMLElement) {
    // Programs that read pages can press what they read.
    container.addEventListener('click', ({ target }) => {
      for (const [topic, { frame }] of this.#twins)
        if (target instanceof Node && frame.contains(target)) selectOnly(topic.map, topic);
    });
  }

  /** The map has changed, or is another one. */
  follow(map: PMapDocument): void {
    const isWaiting = this.#changed !== undefined;
    this.#changed = map;
    if (!isWaiting) TimeStuff.later(PAUSE, () => this.#update());
  }

  #update(): void {
    const places = this.#changed ? placesInTree(this.#changed) : [];
    this.#changed = undefined;
    const topics = new Set(places.map(({ topic }) => topic));
    for (const [topic, { frame }] of this.#twins) {
      if (topics.has(topic)) continue;
      frame.remove();
      this.#twins.delete(topic);
    }
    let next = this.container.firstElementChild;
    for (const place of places) {
      const twin = this.#twins.get(place.topic) ?? this.#make(place.topic);
      if (twin.frame === next) next = next.nextElementSibling;
      else this.container.insertBefore(twin.frame, next);
      show(twin, place);
    }
  }

  /** The kind of the inner element stays, whatever the topic becomes. */
  #make(topic: PTopic): Twin {
    const number = String(topic.int_UID);
    const frame = document.createElement('div');
    frame.id = `topic${number}`;
    frame.role = 'treeitem';
    frame.setAttribute('ovuid', number);
    frame.setAttribute('ovguid', topic.guID);
    const text = document.createElement(tagOf(topic));
    text.id = `topictext${number}`;
    text.setAttribute('ovuid', number);
    frame.append(text);
    const twin = { frame, text, shown: {} };
    this.#twins.set(topic, twin);
    return twin;
  }
}

function show(twin: Twin, place: PlaceInTree): void {
  const { frame, text, shown } = twin;
  const words = place.topic.text.getValue();
  if (text.textContent !== words) text.textContent = words;
  twin.shown = attributesOf(place);
  for (const [name, value] of Object.entries(twin.shown)) {
    if (value === (shown[name] ?? '')) continue;
    if (value) frame.setAttribute(name, value);
    else frame.removeAttribute(name);
  }
}
