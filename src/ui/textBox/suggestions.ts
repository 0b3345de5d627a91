import { announce } from '../announce.ts';
import { make } from '../dom.ts';
import { typeText } from '../keys/fieldUndo.ts';
import { hasSeveralLines } from './textBoxPlace.ts';

const DELAY = 200;
const SHORTEST = 2;
/** Milliseconds that people need to notice the list. Until then, they press what it covers. */
const NOTICE_TIME = 500;

async function askService(text: string, signal: AbortSignal): Promise<string[]> {
  const reply = await fetch(`/Editor/SearchSuggestions?term=${encodeURIComponent(text)}`, { signal });
  const answer: unknown = reply.ok ? await reply.json() : [];
  return Array.isArray(answer) ? answer.filter((entry) => typeof entry === 'string') : [];
}

/** A list of suggested texts under a text area; without an answer of the service there is none. */
export class Suggestions {
  readonly #list = make('ul', 'suggestions');
  #timer = 0;
  /** When a letter last closed the list while it took presses. */
  #closedAt = Number.NEGATIVE_INFINITY;
  #request = new AbortController();

  constructor(private readonly area: HTMLTextAreaElement) {
    this.#list.role = 'listbox';
    this.#list.ariaLabel = 'Suggestions';
    area.addEventListener('input', () => this.#askLater());
  }

  close(): void {
    clearTimeout(this.#timer);
    this.#request.abort();
    this.#list.remove();
    this.area.removeAttribute('aria-activedescendant');
  }

  /** Handles the keys that belong to an open list; returns whether this was one. */
  handleKey(key: string): boolean {
    if (!this.#list.isConnected) return false;
    const entries = [...this.#list.children];
    const at = entries.findIndex((entry) => entry.ariaSelected === 'true');
    if (key === 'ArrowDown' || key === 'ArrowUp') {
      if (at < 0 && hasSeveralLines(this.area)) return false;
      const next = key === 'ArrowDown' ? Math.min(at + 1, entries.length - 1) : at - 1;
      entries.forEach((entry, index) => {
        entry.ariaSelected = String(index === next);
      });
      entries[next]?.scrollIntoView({ block: 'nearest' });
      // The focus stays in the text; this lets screen readers read the entry.
      this.area.setAttribute('aria-activedescendant', entries[next]?.id ?? '');
      return true;
    }
    if (key === 'Escape') this.close();
    else if (key === 'Enter' && at >= 0) this.#take(entries[at]?.textContent ?? '');
    else return false;
    return true;
  }

  #take(text: string): void {
    this.area.focus();
    this.area.select();
    typeText(text);
    this.close();
  }

  #askLater(): void {
    if (this.#list.isConnected && !this.#list.style.pointerEvents) this.#closedAt = performance.now();
    this.close();
    const text = this.area.value.trim();
    if (text.length < SHORTEST) return;
    this.#request = new AbortController();
    const { signal } = this.#request;
    this.#timer = window.setTimeout(() => {
      askService(text, signal).then(
        (entries) => {
          if (!signal.aborted) this.#show(entries);
        },
        () => {},
      );
    }, DELAY);
  }

  #show(texts: readonly string[]): void {
    if (texts.length === 0) return;
    this.#list.replaceChildren(
      ...texts.map((text, index) => {
        // The core knows a press on an entry by the class of its parent.
        const entry = make('li', 'ui-menu-item', make('div', '', text));
        entry.role = 'option';
        entry.id = `suggestion${index}`;
        entry.addEventListener('click', () => this.#take(text));
        return entry;
      }),
    );
    // Whoever has just seen the list expects it to come back after a letter.
    if (performance.now() - this.#closedAt > NOTICE_TIME) {
      this.#list.style.pointerEvents = 'none';
      this.#timer = window.setTimeout(() => this.#list.style.removeProperty('pointer-events'), NOTICE_TIME);
    }
    this.area.after(this.#list);
    announce(texts.length === 1 ? '1 suggestion' : `${texts.length} suggestions`);
  }
}
