import { hintOf, type KeyCommand } from '../../interaction/keyTable.ts';
import { make } from '../dom.ts';

/** How this computer's keyboard names the keys of a command: "Ctrl+Z", or "⌘+Z". */
export const keysFor = (command: string, { platform } = navigator): string | undefined =>
  hintOf(command)?.replace('Ctrl', /^(Mac|iP)/.test(platform) ? '⌘' : 'Ctrl');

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

/** What keys do that no button does: its name would stand beside them. */
const ONLY_BY_KEYS: readonly [words: string, command: KeyCommand][] = [
  ['Go to a topic', 'goUp'],
  ['Select more', 'extendUp'],
  ['Select all', 'selectAll'],
  ['Next line or boundary', 'goToNextLine'],
  ['Correct the text', 'editText'],
  ['Fold or unfold', 'fold'],
  ['Move or bend', 'moveUp'],
  ['Bend one end', 'bendEndUp'],
  ['Resize the picture', 'resizePicture'],
  ['Take off the parent', 'detachSelectedTopics'],
];

/** Those of four arrows stand for all. */
const shortly = (command: KeyCommand) => (keysFor(command) ?? '').replace(/\bUp$/, 'Arrows');

export function keyList(): HTMLElement {
  const rows = ONLY_BY_KEYS.map(([words, command]) => [words, shortly(command)] as const);
  const list = make(
    'div',
    '',
    ...[...rows, ['Go to the tools', 'F6'] as const].map(([words, keys]) =>
      make('p', 'row', `${words} `, make('kbd', '', keys)),
    ),
  );
  // So that the keyboard finds something in its panel, and readers read it.
  list.tabIndex = 0;
  return list;
}
