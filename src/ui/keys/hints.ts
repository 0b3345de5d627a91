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

/** Describes the map's keys for screen readers. */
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
/** Commands of buttons, which show the keys beside their names. */
type OnButtons =
  Extract<Controls, { does: string }>['does'] | Extract<Controls, { keysOf: string }>['keysOf'];
/** The first of four arrows stands for all. */
type OtherArrows = `${string}${'Down' | 'Left' | 'Right'}`;

/** Commands that have keys but no button, and their names in the list of keys. Null leaves a command out of it. */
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
  deleteBack: null,
  goToPreviousLine: null,
  selectLines: null,
  lookUp: null,
  explore: null,
  sway: null,
  switchShadows: null,
};

/** Further rows of the list: keys held while using the mouse, and a key of the page itself. */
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
  // The panel has no controls, so the list itself can be focused: screen readers read it then.
  list.tabIndex = 0;
  return list;
}
