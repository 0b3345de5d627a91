/** Names a pressed key as the map knows it, whatever the keyboard's layout and script. */
import { isComposing } from '../../foundation/composing.ts';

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

/** All other signs and the digits have one name together. */
export type KeyName = (typeof NAMED_KEYS)[keyof typeof NAMED_KEYS] | Letter | Sign | 'character';

const isNamed = (key: string): key is keyof typeof NAMED_KEYS => Object.hasOwn(NAMED_KEYS, key);
const isLetter = (key: string): key is Letter => /^[a-z]$/.test(key);

/** What input methods and accents that wait for their letter call every key. */
const COMPOSING: ReadonlySet<string> = new Set(['Process', 'Dead']);

/** Some browsers on Linux have no word for Tab with Shift held; its place on the keyboard tells. */
export const keyOf = ({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string =>
  key === 'Unidentified' ? code : key;

/** Undefined for keys that mean nothing to the map. */
export function keyName(event: KeyboardEvent): KeyName | undefined {
  const { code } = event;
  const key = keyOf(event);
  if (isNamed(key)) return NAMED_KEYS[key];
  if (event.isComposing) return undefined;
  const isPrintable = [...key].length === 1 || COMPOSING.has(key);
  // With Alt, plain characters are shortcuts of the browser; others are typed that way.
  if (event.altKey && key.length === 1 && key < '\u007f' && !event.getModifierState('AltGraph'))
    return undefined;

  const letter = key.toLowerCase();
  if (isLetter(letter)) return letter;
  // Other scripts, and input methods that hide the key: the place on the keyboard tells.
  const place = code.replace(/^Key/, '').toLowerCase();
  if (isLetter(place)) return place;
  return isPrintable ? (SIGNS[key] ?? 'character') : undefined;
}

/** What the key writes by itself: nothing when an input method has it, or an accent waits for its letter. */
export const letterOf = (event: Event): string | undefined =>
  event instanceof KeyboardEvent && !isComposing(event) && [...event.key].length === 1
    ? event.key
    : undefined;
