/** Each topic of the map as an element of the page, out of sight: for scripts, and for programs that read pages aloud. */
import { differenceOf } from '../foundation/difference.ts';
import { TimeStuff } from '../foundation/timers.ts';
import { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { type PlaceInTree, placesInTree } from '../model/live/placeInTree.ts';
import { selectOnly } from '../model/live/selection.ts';

/** Between a change of the map and that of the page, in milliseconds: no frame waits for the elements. */
const PAUSE = 100;

/** Letters of a topic that an element takes: the browser would need seconds to lay out a million words. */
const MOST_TEXT = 100_000;

/** What such a topic is called for people who don't see it. */
export const WITHOUT_TEXT = 'Topic without text';

interface Twin {
  readonly frame: HTMLElement;
  readonly text: HTMLElement;
  place?: PlaceInTree;
  /** What they show, in one text: to ask thousands of elements would take longer. */
  shown: string;
}

type Kind = Pick<PTopic, 'isCentral' | 'isFloat'>;
const tagOf = ({ isCentral, isFloat }: Kind) => (isCentral ? 'h1' : isFloat ? 'h2' : 'span');
const classOf = ({ isCentral, isFloat }: Kind) =>
  isCentral ? 'centraltopic' : isFloat ? 'floatingtopic' : 'topic';

/** The elements follow each other as the topics of a tree do when it is read line by line. */
export class PageTwins {
  readonly #twins = new Map<PTopic, Twin>();
  #map: PMapDocument | undefined;
  #stopListening = () => {};
  #isWaiting = false;
  /** Topics have come, gone or changed places. */
  #isStale = false;
  /** Topics that read otherwise now. */
  readonly #changed = new Set<PTopic>();
  #selected: readonly PTopic[] = [];
  /** In the order of the elements. */
  #order: readonly PTopic[] = [];

  constructor(private readonly container: HTMLElement) {
    // Programs that read pages can press what they read.
    container.addEventListener('click', ({ target }) => {
      for (const [topic, { frame }] of this.#twins)
        if (target instanceof Node && frame.contains(target)) selectOnly(topic.map, topic);
    });
  }

  /** The map looks different, or is another one. */
  follow(map: PMapDocument): void {
    if (map !== this.#map) {
      this.#stopListening();
      this.#map = map;
      this.#isStale = true;
      this.#changed.clear();
      this.#stopListening = map.journal.onChange(({ changeNotes, cells }) => {
        this.#isStale ||= changeNotes.lists.size + changeNotes.parents.size > 0;
        for (const { owner } of cells.keys()) if (owner instanceof PTopic) this.#changed.add(owner);
        // One that has got its first subtopic can be folded.
        for (const [topic, before] of changeNotes.parents)
          for (const host of [before, topic.parent]) if (host instanceof PTopic) this.#changed.add(host);
      });
    }
    if (this.#isWaiting) return;
    this.#isWaiting = true;
    TimeStuff.later(PAUSE, () => {
      this.#isWaiting = false;
      if (this.#map) this.#show(this.#map);
    });
  }

  #show(map: PMapDocument): void {
    if (this.#isStale) this.#update(placesInTree(map));
    else for (const topic of this.#changed) showAgain(this.#twins.get(topic));
    this.#isStale = false;
    this.#changed.clear();
    const { selectedTopics } = map;
    for (const topic of new Set([...this.#selected, ...selectedTopics]))
      this.#twins.get(topic)?.frame.setAttribute('aria-selected', String(topic.isSelected));
    this.#selected = selectedTopics;
  }

  #update(places: readonly PlaceInTree[]): void {
    const topics = new Set(places.map(({ topic }) => topic));
    for (const [topic, { frame }] of this.#twins) {
      if (topics.has(topic)) continue;
      frame.remove();
      this.#twins.delete(topic);
    }
    this.#arrange(places.map(({ topic }) => topic));
    for (const place of places) {
      const twin = this.#twins.get(place.topic);
      if (twin && (this.#changed.has(place.topic) || !isSamePlace(place, twin.place))) show(twin, place);
    }
  }

  /** Goes only to the elements between the first and the last one that stand elsewhere: pages take long for thousands. */
  #arrange(topics: readonly PTopic[]): void {
    const before = this.#order.filter((topic) => this.#twins.has(topic));
    this.#order = topics;
    const { start, ends } = differenceOf(before, topics);
    const last = topics[start - 1];
    let next = last ? this.#twins.get(last)?.frame.nextElementSibling : this.container.firstElementChild;
    for (const topic of topics.slice(start, ends[1])) {
      const { frame } = this.#twins.get(topic) ?? this.#make(topic);
      if (frame === next) next = next.nextElementSibling;
      else this.container.insertBefore(frame, next ?? null);
    }
  }

  /** The kind of the inner element stays, whatever the topic becomes. */
  #make(topic: PTopic): Twin {
    const number = String(topic.int_UID);
    const frame = document.createElement('div');
    frame.id = `topic${number}`;
    frame.role = 'treeitem';
    frame.setAttribute('aria-selected', 'false');
    frame.setAttribute('ovuid', number);
    frame.setAttribute('ovguid', topic.guID);
    const text = document.createElement(tagOf(topic));
    text.id = `topictext${number}`;
    text.setAttribute('ovuid', number);
    frame.append(text);
    const twin: Twin = { frame, text, shown: '' };
    this.#twins.set(topic, twin);
    return twin;
  }
}

const isSamePlace = (a: PlaceInTree, b?: PlaceInTree) =>
  a.level === b?.level && a.position === b.position && a.siblings === b.siblings;

/** Its place is the same. */
function showAgain(twin: Twin | undefined): void {
  if (twin?.place) show(twin, twin.place);
}

function show(twin: Twin, place: PlaceInTree): void {
  const { topic, level, position, siblings } = place;
  twin.place = place;
  const isExpanded = topic.children.length > 0 ? !topic.isFolded : undefined;
  const words = topic.text.getValue().slice(0, MOST_TEXT);
  const shown = [classOf(topic), level, position, siblings, isExpanded, topic.isVisible, words].join();
  if (shown === twin.shown) return;
  const { frame, text } = twin;
  twin.shown = shown;
  text.textContent = words;
  frame.ariaLabel = words.trim() ? null : WITHOUT_TEXT;
  frame.className = classOf(topic);
  frame.setAttribute('aria-level', String(level));
  frame.setAttribute('aria-posinset', String(position));
  frame.setAttribute('aria-setsize', String(siblings));
  if (isExpanded === undefined) frame.removeAttribute('aria-expanded');
  else frame.setAttribute('aria-expanded', String(isExpanded));
  frame.setAttribute('aria-hidden', String(!topic.isVisible));
}
