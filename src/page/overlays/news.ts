import { byId, make } from '../dom.ts';
import { oneClickIsEnough } from '../keys/secondClicks.ts';

const noteOf = (text: string): Element | undefined =>
  [...byId('map_news').children].find((note) => note.firstElementChild?.textContent === text);

/** In milliseconds. */
const READING = 8000;

/** Whole until it could be read. Then it makes room: one line of it tells that it still holds, and a press shows the rest. */
export function makeNote(text: string, ...buttons: HTMLElement[]): HTMLElement {
  const note = make('div', 'note', make('p', '', text), ...buttons);
  const makeRoom = setTimeout(() => note.classList.add('read'), READING);
  note.addEventListener('click', () => {
    clearTimeout(makeRoom);
    note.classList.toggle('read');
    // Another one may be under the pointer now.
    oneClickIsEnough();
  });
  // The keyboard stays in the text that is just being written.
  note.addEventListener('mousedown', (event) => event.preventDefault());
  return note;
}

/**
 * Tells what has happened to the map, while the hands go on. It stays until somebody has closed it: words that gave way may
 * stand nowhere else.
 */
export function showNews(text: string, onClosed = () => {}): void {
  if (noteOf(text)) return;
  const close = make('button', 'close', '×');
  // "Close" is what closes the map.
  close.ariaLabel = 'Hide this message';
  const note = makeNote(text, close);
  close.addEventListener('click', () => {
    note.remove();
    onClosed();
  });
  const news = byId('map_news');
  for (const earlier of news.children) earlier.classList.add('read');
  news.append(note);
  // The ones before it may fill their room.
  note.scrollIntoView({ block: 'nearest' });
}

/** It may not be true any more. */
export const takeBackNews = (text: string): void => noteOf(text)?.remove();

let lastForNow = '';
let isOver: ReturnType<typeof setTimeout> | undefined;

/** The next step makes it old, and so do a while and slides that begin. */
export function showForNow(text: string): void {
  // What still stands there would be shown and read out a second time.
  if (text !== lastForNow) takeBackNews(lastForNow);
  lastForNow = text;
  showNews(text);
  // Some steps are told in the same words as an earlier one.
  clearTimeout(isOver);
  isOver = setTimeout(() => takeBackNews(text), READING);
}

export const takeBackForNow = (): void => takeBackNews(lastForNow);
