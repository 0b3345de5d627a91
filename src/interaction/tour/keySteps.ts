/** Keys that complete a step of the guided tour. Steps name them "kb_enter" or "kb_any_letter_down", for example. */
import { keyName } from '../input/keyNames.ts';

/** `KEY_TABLE` doesn't list these keys alone, so they cause no `shortcut` event: steps listen to their own events. */
const ALONE = new Set(['shift', 'ctrl', 'super', 'home', 'end', 'pageup', 'pagedown']);

export const isKeyStep = (name: string): boolean => name.startsWith('kb_');

const wordOf = (name: string): string => name.replace(/^kb_|_down$/g, '');

export const hasOwnEvent = (name: string): boolean => ALONE.has(wordOf(name));

/** The names by which steps may ask for a key. Some keys share a name, and a letter has two. */
function wordsFor(event: KeyboardEvent): string[] {
  const name = keyName(event);
  if (!name) return [];
  // A letter pressed with Ctrl types nothing, so it isn't "any_letter".
  if (event.ctrlKey || event.metaKey) return [name, `super_${name}`];
  if (name === 'tab' || name === 'insert') return ['insert'];
  if (/^[a-z]$/.test(name)) return ['any_letter', name];
  if (!['character', 'plus', 'minus'].includes(name)) return [name];
  if (/^Numpad(\d|Decimal)/.test(event.code)) return ['any_specials2'];
  return [/^\d$/.test(event.key) ? 'any_number' : 'any_specials1'];
}

/** Whether one of these names stands for the key that was pressed. */
export function isKeyAmong(names: readonly string[], event: Event | undefined): boolean {
  const words = event && 'key' in event ? wordsFor(event as KeyboardEvent) : [];
  return names.some((name) => isKeyStep(name) && words.includes(wordOf(name)));
}
