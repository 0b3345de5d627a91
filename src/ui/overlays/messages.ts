import { byId, make } from '../dom.ts';
import { ignoreSecondClick } from '../keys/secondClicks.ts';

const noteOf = (text: string): Element | undefined =>
  [...byId('map_news').children].find((note) => note.firstElementChild?.textContent === text);

/** In milliseconds. */
const READING = 8000;

/** Creates a message that shows its whole text for the time of `READING`, and then one line of it. A press shows the rest. */
export function makeMessage(text: string, ...buttons: HTMLElement[]): HTMLElement {
  const note = make('div', 'note', make('p', '', text), ...buttons);
  const makeRoom = setTimeout(() => note.classList.add('read'), READING);
  note.addEventListener('click', () => {
    clearTimeout(makeRoom);
    note.classList.toggle('read');
    // Another one may be under the pointer now.
    ignoreSecondClick();
  });
  // The keyboard stays in the text that is just being written.
  note.addEventListener('mousedown', (event) => event.preventDefault());
  return note;
}

/**
 * Shows a message about the map without interrupting the user. It stays until it is closed: it may quote a text that another user
 * has replaced, and that is kept nowhere else.
 */
export function showMessage(text: string, onClosed = () => {}): void {
  if (noteOf(text)) return;
  const close = make('button', 'close', '×');
  // The button that closes the map is called "Close".
  close.ariaLabel = 'Hide this message';
  const note = makeMessage(text, close);
  close.addEventListener('click', () => {
    note.remove();
    onClosed();
  });
  const news = byId('map_news');
  for (const earlier of news.children) earlier.classList.add('read');
  news.append(note);
  // Earlier messages may fill the visible part of the list.
  note.scrollIntoView({ block: 'nearest' });
}

/** Removes the message with this text, if there is one. */
export const removeMessage = (text: string): void => noteOf(text)?.remove();

let briefText = '';
let closingTimer: ReturnType<typeof setTimeout> | undefined;

/** Shows a message until the next one of this kind, for at most the time of `READING`, or until slides begin. */
export function showBriefMessage(text: string): void {
  // A message with the same text stays, or it would appear and be read out a second time.
  if (text !== briefText) removeMessage(briefText);
  briefText = text;
  showMessage(text);
  // The timer of an earlier message with the same text would remove this one too soon.
  clearTimeout(closingTimer);
  closingTimer = setTimeout(() => removeMessage(text), READING);
}

export const removeBriefMessage = (): void => removeMessage(briefText);
