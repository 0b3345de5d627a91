/** Keeps a hidden element in the page for each topic of the map, for screen readers and for scripts. */
import { differenceOf } from '../foundation/difference.ts';
import { Timers } from '../foundation/timers.ts';
import { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import { type PlaceInTree, placesInTree } from '../model/live/placeInTree.ts';
import { selectOnly } from '../model/live/selection.ts';

/** Milliseconds from a change of the map to the update of the elements, so that no frame has to wait for it. */
const DELAY = 100;

/** The most characters that an element shows: the browser would need seconds to lay out a million words. */
const MAX_TEXT_LENGTH = 100_000;

/** What screen readers say for a topic without text. */
export const WITHOUT_TEXT = 'Topic without text';

interface Twin {
  readonly frame: HTMLElement;
  readonly text: HTMLElement;
  place?: PlaceInTree;
  /** All that the elements show, joined to one string. Comparing it is faster than reading thousands of elements. */
  shown: string;
}

type Kind = Pick<Topic, 'isCentral' | 'isFloating'>;
const tagOf = ({ isCentral, isFloating }: Kind) => (isCentral ? 'h1' : isFloating ? 'h2' : 'span');
const classOf = ({ isCentral, isFloating }: Kind) =>
  isCentral ? 'centraltopic' : isFloating ? 'floatingtopic' : 'topic';

/** The elements have the order of an outline: each topic is followed by its subtopics. */
export class TopicElements {
  readonly #twins = new Map<Topic, Twin>();
  #map: MindMap | undefined;
  #stopListening = () => {};
  #isWaiting = false;
  /** Topics were added, removed, or moved within the tree. */
  #isStale = false;
  /** Topics whose elements may have to change. */
  readonly #changed = new Set<Topic>();
  #selected: readonly Topic[] = [];
  /** The topics in the order of their elements. */
  #order: readonly Topic[] = [];

  constructor(private readonly container: HTMLElement) {
    // Screen readers can click an element, which selects its topic.
    container.addEventListener('click', ({ target }) => {
      for (const [topic, { frame }] of this.#twins)
        if (target instanceof Node && frame.contains(target)) selectOnly(topic.map, topic);
    });
  }

  /** Called when the map looks different, or is another one. Updates the elements a little later. */
  follow(map: MindMap): void {
    if (map !== this.#map) {
      this.#stopListening();
      this.#map = map;
      this.#isStale = true;
      this.#changed.clear();
      this.#stopListening = map.journal.onChange(({ changeNotes, cells }) => {
        this.#isStale ||= changeNotes.lists.size + changeNotes.parents.size > 0;
        for (const { owner } of cells.keys()) if (owner instanceof Topic) this.#changed.add(owner);
        // The former and the new parent too: with its first subtopic, a topic can be folded.
        for (const [topic, before] of changeNotes.parents)
          for (const host of [before, topic.parent]) if (host instanceof Topic) this.#changed.add(host);
      });
    }
    if (this.#isWaiting) return;
    this.#isWaiting = true;
    Timers.later(DELAY, () => {
      this.#isWaiting = false;
      if (this.#map) this.#show(this.#map);
    });
  }

  #show(map: MindMap): void {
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

  /** Puts the elements in order. Reads only those between the first and the last difference, as thousands would take long. */
  #arrange(topics: readonly Topic[]): void {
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

  /** Creates the elements of a topic. The inner one keeps its tag even if the topic later becomes another kind. */
  #make(topic: Topic): Twin {
    const number = String(topic.sessionId);
    const frame = document.createElement('div');
    frame.id = `topic${number}`;
    frame.role = 'treeitem';
    frame.setAttribute('aria-selected', 'false');
    frame.setAttribute('ovuid', number);
    frame.setAttribute('ovguid', topic.id);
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

/** Updates the elements of a topic that has kept its place in the tree. */
function showAgain(twin: Twin | undefined): void {
  if (twin?.place) show(twin, twin.place);
}

function show(twin: Twin, place: PlaceInTree): void {
  const { topic, level, position, siblings } = place;
  twin.place = place;
  const isExpanded = topic.children.length > 0 ? !topic.isFolded : undefined;
  const words = topic.text.getValue().slice(0, MAX_TEXT_LENGTH);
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
