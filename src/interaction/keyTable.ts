/**
 * What the keys do while the map is idle. To add a key, add a row that names one of the `commands`; one that no key has run yet
 * also needs a line in the page's list of keys. Menus and tips show the first keys of a command. Keys that are held down for a
 * while, to steer a flight for example, reach the states as events instead. What keys do at the end of a text that is being typed
 * is listed in the page's text box.
 */
import type { KeyName } from './input/keyNames.ts';

/** Ctrl stands for the command key too. */
type Combination = `${'Ctrl+' | ''}${'Shift+' | 'Space+' | ''}${Capitalize<KeyName>}`;

interface KeyRow {
  readonly keys: Combination;
  readonly does: string;
  /** By default only while the map may be edited. `ownClipboard`: not where the browser's clipboard events do the work. */
  readonly when?: 'always' | 'ownClipboard';
  /** The command repeats while the keys are held. */
  readonly repeats?: true;
  /** The key is also held as a modifier, so it acts on its release, and only if nothing else was pressed meanwhile. */
  readonly onRelease?: true;
  /** The keys do nothing while a text is typed: browsers reload or enlarge the page on them, or open a search or another page. */
  readonly notInText?: true;
}

/** A row that doesn't name Shift also applies with Shift held, unless another one names it. */
export const KEY_TABLE = [
  { keys: 'Enter', does: 'addSibling' },
  { keys: 'Tab', does: 'addTopic' },
  { keys: 'Insert', does: 'addTopic' },
  { keys: 'Shift+Tab', does: 'addCallout' },
  { keys: 'Shift+Insert', does: 'addCallout' },
  { keys: 'Ctrl+Shift+R', does: 'addRelationship', notInText: true },
  { keys: 'Ctrl+Shift+B', does: 'addBoundary', notInText: true },
  { keys: 'Character', does: 'write' },
  { keys: 'F2', does: 'editText' },
  { keys: 'Shift+F2', does: 'resizePicture' },
  { keys: 'Delete', does: 'deleteSelected' },
  { keys: 'Backspace', does: 'deleteBack' },
  { keys: 'Ctrl+Shift+X', does: 'detachSelectedTopics', notInText: true },
  { keys: 'Shift+End', does: 'detachSelectedTopics' },

  { keys: 'Ctrl+Shift+L', does: 'lookUp', notInText: true },
  { keys: 'Ctrl+Shift+E', does: 'explore', notInText: true },

  { keys: 'Ctrl+Z', does: 'undo', repeats: true },
  { keys: 'Ctrl+Y', does: 'redo', repeats: true },
  { keys: 'Ctrl+Shift+Z', does: 'redo', repeats: true },
  { keys: 'Ctrl+X', does: 'cutSelected', when: 'ownClipboard' },
  { keys: 'Ctrl+C', does: 'copySelected', when: 'ownClipboard' },
  { keys: 'Ctrl+V', does: 'pasteSelected', when: 'ownClipboard' },

  { keys: 'Up', does: 'goUp', when: 'always', repeats: true },
  { keys: 'Down', does: 'goDown', when: 'always', repeats: true },
  { keys: 'Left', does: 'goLeft', when: 'always', repeats: true },
  { keys: 'Right', does: 'goRight', when: 'always', repeats: true },
  { keys: 'Shift+Up', does: 'extendUp', repeats: true },
  { keys: 'Shift+Down', does: 'extendDown', repeats: true },
  { keys: 'Shift+Left', does: 'extendLeft', repeats: true },
  { keys: 'Shift+Right', does: 'extendRight', repeats: true },
  { keys: 'Ctrl+Down', does: 'goToNextLine', repeats: true },
  { keys: 'Ctrl+Up', does: 'goToPreviousLine', repeats: true },
  { keys: 'Ctrl+Shift+Up', does: 'moveUp', repeats: true },
  { keys: 'Ctrl+Shift+Down', does: 'moveDown', repeats: true },
  { keys: 'Ctrl+Shift+Left', does: 'moveLeft', repeats: true },
  { keys: 'Ctrl+Shift+Right', does: 'moveRight', repeats: true },
  { keys: 'Ctrl+Space+Up', does: 'bendEndUp', repeats: true },
  { keys: 'Ctrl+Space+Down', does: 'bendEndDown', repeats: true },
  { keys: 'Ctrl+Space+Left', does: 'bendEndLeft', repeats: true },
  { keys: 'Ctrl+Space+Right', does: 'bendEndRight', repeats: true },
  { keys: 'Space', does: 'fold', when: 'always', onRelease: true },
  { keys: 'Ctrl+A', does: 'selectAll' },
  { keys: 'Ctrl+Shift+A', does: 'selectTopics', notInText: true },
  { keys: 'Ctrl+Space+A', does: 'selectLines' },
  { keys: 'Esc', does: 'selectNothing', when: 'always' },

  { keys: 'Ctrl+Plus', does: 'zoomIn', when: 'always', repeats: true, notInText: true },
  { keys: 'Ctrl+Minus', does: 'zoomOut', when: 'always', repeats: true, notInText: true },
  { keys: 'Shift+Home', does: 'sway', when: 'always' },
  { keys: 'Shift+Pagedown', does: 'switchShadows', when: 'always' },
] as const satisfies readonly KeyRow[];

/** Keys that the page handles itself, wherever the focus is, also while a text is typed. */
export const PAGE_KEYS = [{ keys: 'Ctrl+S', does: 'save' }] as const satisfies readonly KeyRow[];

export type PageCommand = (typeof PAGE_KEYS)[number]['does'];

export type KeyCommand = (typeof KEY_TABLE)[number]['does'];

export type Shortcut = KeyRow & { readonly does: KeyCommand };

const ROWS: readonly Shortcut[] = KEY_TABLE;

const ALL_ROWS: readonly KeyRow[] = [...ROWS, ...PAGE_KEYS];

/** The keys of a command as menus and tips show them, for example "Ctrl+Z"; undefined if it has none. */
export const hintOf = (command: string): string | undefined =>
  ALL_ROWS.find(({ does }) => does === command)?.keys;

const isCharacter = (key: KeyName) => key.length === 1 || key === 'plus' || key === 'minus';

const partsOf = ({ keys }: KeyRow) => keys.toLowerCase().split('+');

type Held = Readonly<Record<'shift' | 'ctrl' | 'super' | 'space', boolean>>;

export const shortcutOf = (key: KeyName, held: Held): Shortcut | undefined => rowOf(ROWS, key, held);

/** What the page does on these keys. If a row of `KEY_TABLE` names more of the held keys, the map handles them. */
export const pageCommandOf = (key: KeyName, held: Held): PageCommand | undefined =>
  PAGE_KEYS.find((row) => row === rowOf(ALL_ROWS, key, held))?.does;

/** The row that applies to these keys. If several do, the one that names most of them, or else the first. */
function rowOf<R extends KeyRow>(rows: readonly R[], key: KeyName, held: Held): R | undefined {
  const isMatch = (row: R) => {
    const [name, ...others] = partsOf(row).reverse();
    const isKey = name === key || (name === 'character' && isCharacter(key));
    const isWithCtrl = others.includes('ctrl') === (held.ctrl || held.super);
    return isKey && isWithCtrl && (['shift', 'space'] as const).every((n) => held[n] || !others.includes(n));
  };
  return rows.filter(isMatch).sort((a, b) => partsOf(b).length - partsOf(a).length)[0];
}
