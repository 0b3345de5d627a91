/** Messages about what others have changed in the map. Those that were not closed show again when it is opened in this window. */
import { recall, remember } from '../../foundation/browser/windowMemory.ts';
import { backend } from '../backend.ts';
import { removeMessage, showMessage } from './messages.ts';

const place = (): string => `news of ${backend.getActiveMapKey()}`;

const readUnclosed = (): string[] => recall(place()) ?? [];
const keep = (texts: readonly string[]): boolean => remember(place(), texts);
const without = (text: string): string[] => readUnclosed().filter((other) => other !== text);

export function showMapNews(text: string): void {
  keep([...without(text), text]);
  showMessage(text, () => keep(without(text)));
}

export function removeMapNews(text: string): void {
  keep(without(text));
  removeMessage(text);
}

export const showUnclosedNews = (): void => readUnclosed().forEach(showMapNews);
