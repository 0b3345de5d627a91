import { byId, make } from '../dom.ts';
import { oneClickIsEnough } from '../keys/secondClicks.ts';

const noteOf = (text: string): Element | undefined =>
  [...byId('map_news').children].find((note) => note.firstElementChild?.textContent === text);

/**
 * Tells what has happened to the map, while the hands go on. It stays until somebody has closed it: words that gave way may
 * stand nowhere else.
 */
export function showNews(text: string, onClosed = () => {}): void {
  if (noteOf(text)) return;
  const close = make('button', 'close', '×');
  // "Close" is what closes the map.
  close.ariaLabel = 'Hide this message';
  const note = make('div', 'note', make('p', '', text), close);
  close.addEventListener('click', () => {
    note.remove();
    onClosed();
    // The next one is under the pointer now.
    oneClickIsEnough();
  });
  // The keyboard stays in the text that is just being written.
  note.addEventListener('mousedown', (event) => event.preventDefault());
  byId('map_news').append(note);
  // The ones before it may fill their room.
  note.scrollIntoView({ block: 'nearest' });
}

/** It may not be true any more. */
export const takeBackNews = (text: string): void => noteOf(text)?.remove();

const FOR_NOW = 8000;
let lastForNow = '';
let isOver: ReturnType<typeof setTimeout> | undefined;

/** The next step makes it old, and so do a while and slides that begin. */
export function showForNow(text: string): void {
  takeBackNews(lastForNow);
  lastForNow = text;
  showNews(text);
  // Some steps are told in the same words as an earlier one.
  clearTimeout(isOver);
  isOver = setTimeout(() => takeBackNews(text), FOR_NOW);
}

export const takeBackForNow = (): void => takeBackNews(lastForNow);
