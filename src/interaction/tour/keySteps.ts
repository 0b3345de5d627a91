/** Steps of a tour may be done by keys. Tours of hosts know these by names such as "kb_enter" and "kb_any_letter_down". */
import { keyName } from '../input/keyNames.ts';

/** Nothing on the map answers these alone, so they are heard themselves. */
const ALONE = new Set(['shift', 'ctrl', 'super', 'home', 'end', 'pageup', 'pagedown']);

export const isKeyStep = (name: string): boolean => name.startsWith('kb_');

const wordOf = (name: string): string => name.replace(/^kb_|_down$/g, '');

export const isHeardAlone = (name: string): boolean => ALONE.has(wordOf(name));

/** Several keys share a name, and letters have one more together. */
function wordsFor(event: KeyboardEvent): string[] {
  const name = keyName(event);
  if (!name) return [];
  // Letters are commands then, and write nothing.
  if (event.ctrlKey || event.metaKey) return [name, `super_${name}`];
  if (name === 'tab' || name === 'insert') return ['insert'];
  if (/^[a-z]$/.test(name)) return ['any_letter', name];
  if (!['character', 'plus', 'minus'].includes(name)) return [name];
  if (/^Numpad(\d|Decimal)/.test(event.code)) return ['any_specials2'];
  return [/^\d$/.test(event.key) ? 'any_number' : 'any_specials1'];
}

/** Whether one of these steps is done by the key that was pressed. */
export function isAmong(names: readonly string[], event: Event | undefined): boolean {
  const words = event && 'key' in event ? wordsFor(event as KeyboardEvent) : [];
  return names.some((name) => isKeyStep(name) && words.includes(wordOf(name)));
}
