/** Keeps a hidden element in the page for each topic of the map, for screen readers and for scripts. */
import { differenceOf } from '../foundation/difference.ts';
import { later } from '../foundation/timers.ts';
import { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import { type PlaceInTree, placesInTree } from '../model/live/placeInTree.ts';
import { selectOnly } from '../model/live/selection.ts';

/** Milliseconds from a change of the map to the update of the elements, so that no frame has to wait for it. */
const UPDATE_DELAY = 100;

/** The most characters that an element shows: the browser would need seconds to lay out a million words. */
const MAX_TEXT_LENGTH = 100_000;

/** What screen readers say for a topic without text. */
export const NO_TEXT = 'Topic without text';

interface TopicElement {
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
  readonly #elements = new Map<Topic, TopicElement>();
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
      for (const [topic, { frame }] of this.#elements)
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
      this.#stopListening = map.journal.onChange(({ notes, cells }) => {
        this.#isStale ||= notes.lists.size + notes.parents.size > 0;
        for (const { owner } of cells.keys()) if (owner instanceof Topic) this.#changed.add(owner);
        // The former and the new parent too: with its first subtopic, a topic can be folded.
        for (const [topic, before] of notes.parents)
          for (const each of [before, topic.parent]) if (each instanceof Topic) this.#changed.add(each);
      });
    }
    if (this.#isWaiting) return;
    this.#isWaiting = true;
    later(UPDATE_DELAY, () => {
      this.#isWaiting = false;
      if (this.#map) this.#show(this.#map);
    });
  }

  #show(map: MindMap): void {
    if (this.#isStale) this.#update(placesInTree(map));
    else for (const topic of this.#changed) showAgain(this.#elements.get(topic));
    this.#isStale = false;
    this.#changed.clear();
    const { selectedTopics } = map;
    for (const topic of new Set([...this.#selected, ...selectedTopics]))
      this.#elements.get(topic)?.frame.setAttribute('aria-selected', String(topic.isSelected));
    this.#selected = selectedTopics;
  }

  #update(places: readonly PlaceInTree[]): void {
    const topics = new Set(places.map(({ topic }) => topic));
    for (const [topic, { frame }] of this.#elements) {
      if (topics.has(topic)) continue;
      frame.remove();
      this.#elements.delete(topic);
    }
    this.#arrange(places.map(({ topic }) => topic));
    for (const place of places) {
      const element = this.#elements.get(place.topic);
      if (element && (this.#changed.has(place.topic) || !isSamePlace(place, element.place)))
        show(element, place);
    }
  }

  /** Puts the elements in order. Reads only those between the first and the last difference, as thousands would take long. */
  #arrange(topics: readonly Topic[]): void {
    const before = this.#order.filter((topic) => this.#elements.has(topic));
    this.#order = topics;
    const { start, ends } = differenceOf(before, topics);
    const last = topics[start - 1];
    let next = last ? this.#elements.get(last)?.frame.nextElementSibling : this.container.firstElementChild;
    for (const topic of topics.slice(start, ends[1])) {
      const { frame } = this.#elements.get(topic) ?? this.#make(topic);
      if (frame === next) next = next.nextElementSibling;
      else this.container.insertBefore(frame, next ?? null);
    }
  }

  /** Creates the elements of a topic. The inner one keeps its tag even if the topic later becomes another kind. */
  #make(topic: Topic): TopicElement {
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
    const element: TopicElement = { frame, text, shown: '' };
    this.#elements.set(topic, element);
    return element;
  }
}

const isSamePlace = (a: PlaceInTree, b?: PlaceInTree) =>
  a.level === b?.level && a.position === b.position && a.siblingCount === b.siblingCount;

/** Updates the elements of a topic that has kept its place in the tree. */
function showAgain(element: TopicElement | undefined): void {
  if (element?.place) show(element, element.place);
}

function show(element: TopicElement, place: PlaceInTree): void {
  const { topic, level, position, siblingCount } = place;
  element.place = place;
  const isExpanded = topic.children.length > 0 ? !topic.isFolded : undefined;
  const words = topic.text.getValue().slice(0, MAX_TEXT_LENGTH);
  const shown = [classOf(topic), level, position, siblingCount, isExpanded, topic.isVisible, words].join();
  if (shown === element.shown) return;
  const { frame, text } = element;
  element.shown = shown;
  text.textContent = words;
  frame.ariaLabel = words.trim() ? null : NO_TEXT;
  frame.className = classOf(topic);
  frame.setAttribute('aria-level', String(level));
  frame.setAttribute('aria-posinset', String(position));
  frame.setAttribute('aria-setsize', String(siblingCount));
  if (isExpanded === undefined) frame.removeAttribute('aria-expanded');
  else frame.setAttribute('aria-expanded', String(isExpanded));
  frame.setAttribute('aria-hidden', String(!topic.isVisible));
}
