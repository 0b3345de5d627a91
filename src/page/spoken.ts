import { find, make } from './dom.ts';

/** Long enough for a reader that is still busy with something else; in milliseconds. */
const STAY = 5000;

/** For people who hear the page. Each message is an element of its own, so that none takes another's place unread. */
export function speak(text: string): void {
  const message = make('p', '', text);
  find('spoken')?.append(message);
  setTimeout(() => message.remove(), STAY);
}
