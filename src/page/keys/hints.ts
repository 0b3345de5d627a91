import { hintOf, type KeyCommand, type PageCommand } from '../../interaction/keyTable.ts';
import type { Backend } from '../backend.ts';
import { make } from '../dom.ts';
import type { CONTROLS } from '../toolbar/controls.ts';

/** Buttons and keys share the names of their commands. */
type Command = KeyCommand | PageCommand | keyof Backend;

const asNamedHere = (keys: string, { platform } = navigator) =>
  keys.replace('Ctrl', /^(Mac|iP)/.test(platform) ? '⌘' : 'Ctrl');

/** How this computer's keyboard names the keys of a command: "Ctrl+Z", or "⌘+Z". */
export function keysFor(command: Command): string | undefined {
  const hint = hintOf(command);
  return hint && asNamedHere(hint);
}

const READING = ['Enter opens notes', 'Shift+Enter opens a link'];

/** What people hear who come to the map without seeing it. */
export function keysOfMap(isForReading: boolean): string {
  const editing = [`${keysFor('editText')} corrects a text`, `${keysFor('addTopic')} adds a topic`];
  return [
    'Arrow keys go from topic to topic',
    ...(isForReading ? READING : editing),
    `${keysFor('fold')} folds a branch`,
    'F6 leads to the tools',
  ].join(', ');
}

type Controls = (typeof CONTROLS)[keyof typeof CONTROLS];
/** Commands of buttons, beside whose names the keys stand. */
type OnButtons =
  Extract<Controls, { does: string }>['does'] | Extract<Controls, { keysOf: string }>['keysOf'];
/** The first of four arrows stands for all. */
type OtherArrows = `${string}${'Down' | 'Left' | 'Right'}`;

/** What keys do that no button does, in the words of the list of keys; nothing where that goes without saying. */
const ONLY_BY_KEYS: Readonly<Record<Exclude<KeyCommand, OnButtons | OtherArrows>, string | null>> = {
  goUp: 'Go to a topic',
  extendUp: 'Select more',
  selectAll: 'Select all',
  selectTopics: 'Select all topics',
  selectNothing: 'Select nothing',
  goToNextLine: 'Next line or boundary',
  editText: 'Correct the text',
  fold: 'Fold or unfold',
  moveUp: 'Move or bend',
  bendEndUp: 'Bend one end',
  resizePicture: 'Resize the picture',
  detachSelectedTopics: 'Take off the parent',
  write: null,
  goToPreviousLine: null,
  selectLines: null,
  lookUp: null,
  explore: null,
  sway: null,
  switchShadows: null,
};

/** What keys do together with the mouse, and what the page itself does with them. */
const OTHERS = [
  ['Select several', 'Ctrl+Click'],
  ['Select an area', 'Ctrl+Shift+Drag'],
  ['Move several', 'Ctrl+Drag'],
  ['Go to the tools', 'F6'],
] as const;

const shortly = (command: KeyCommand) => (keysFor(command) ?? '').replace(/\bUp$/, 'Arrows');

export function keyList(): HTMLElement {
  const commands = Object.entries(ONLY_BY_KEYS) as [KeyCommand, string | null][];
  const rows = commands.flatMap(([command, words]) => (words ? [[words, shortly(command)] as const] : []));
  const list = make(
    'div',
    '',
    ...[...rows, ...OTHERS].map(([words, keys]) =>
      make('p', 'row', `${words} `, make('kbd', '', asNamedHere(keys))),
    ),
  );
  // So that the keyboard finds something in its panel, and readers read it.
  list.tabIndex = 0;
  return list;
}
