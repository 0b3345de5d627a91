import { find, make } from './dom.ts';

/** How long a message stays, in milliseconds: screen readers may be busy with something else. */
const STAY = 5000;

/** Makes screen readers say a text. Each message is an element of its own, so that none replaces another before it was read. */
export function announce(text: string): void {
  const message = make('p', '', text);
  find('spoken')?.append(message);
  setTimeout(() => message.remove(), STAY);
}
