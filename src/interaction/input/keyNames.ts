/** Names a pressed key as the map knows it, whatever the keyboard's layout and script. */
import { isComposing } from '../../foundation/browser/composing.ts';

type Letter =
  | ('a' | 'b' | 'c' | 'd' | 'e' | 'f' | 'g' | 'h' | 'i' | 'j' | 'k' | 'l' | 'm')
  | ('n' | 'o' | 'p' | 'q' | 'r' | 's' | 't' | 'u' | 'v' | 'w' | 'x' | 'y' | 'z');

type Sign = 'plus' | 'minus';

/** Plus shares its key with the equals sign on many keyboards. */
const SIGNS: Readonly<Record<string, Sign>> = { '+': 'plus', '=': 'plus', '-': 'minus', _: 'minus' };

const NAMED_KEYS = {
  Shift: 'shift',
  Control: 'ctrl',
  Meta: 'super',
  Backspace: 'backspace',
  Tab: 'tab',
  Insert: 'insert',
  Enter: 'enter',
  Delete: 'delete',
  Home: 'home',
  End: 'end',
  PageUp: 'pageup',
  PageDown: 'pagedown',
  ' ': 'space',
  Escape: 'esc',
  F2: 'f2',
  ArrowUp: 'up',
  ArrowDown: 'down',
  ArrowLeft: 'left',
  ArrowRight: 'right',
} as const;

/** Digits and all other characters share the name "character". */
export type KeyName = (typeof NAMED_KEYS)[keyof typeof NAMED_KEYS] | Letter | Sign | 'character';

const isNamed = (key: string): key is keyof typeof NAMED_KEYS => Object.hasOwn(NAMED_KEYS, key);
const isLetter = (key: string): key is Letter => /^[a-z]$/.test(key);

/** The `key` of events while an input method composes ("Process"), and of accents that wait for their letter ("Dead"). */
const COMPOSING: ReadonlySet<string> = new Set(['Process', 'Dead']);

/** Some browsers on Linux report Shift+Tab as "Unidentified"; its `code` is still "Tab". */
export const keyOf = ({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string =>
  key === 'Unidentified' ? code : key;

/** Undefined for keys that mean nothing to the map. */
export function keyName(event: KeyboardEvent): KeyName | undefined {
  const { code } = event;
  const key = keyOf(event);
  if (isNamed(key)) return NAMED_KEYS[key];
  // Input methods leave Ctrl+S to the page, also in the middle of a word.
  if (event.isComposing && isComposing(event)) return undefined;
  const isPrintable = [...key].length === 1 || COMPOSING.has(key);
  // Alt with an ASCII character is a shortcut of the browser. With any other character, Alt was needed to type it.
  if (event.altKey && key.length === 1 && key < '\u007f' && !event.getModifierState('AltGraph'))
    return undefined;

  const letter = key.toLowerCase();
  if (isLetter(letter)) return letter;
  // For other scripts, and for input methods that hide the key, `code` names the Latin letter at its place on the keyboard.
  const place = code.replace(/^Key/, '').toLowerCase();
  if (isLetter(place)) return place;
  return isPrintable ? (SIGNS[key] ?? 'character') : undefined;
}

/** The character that the key types; undefined for keys that type none, and while an input method is composing. */
export const letterOf = (event: Event): string | undefined =>
  event instanceof KeyboardEvent && !isComposing(event) && [...event.key].length === 1
    ? event.key
    : undefined;
