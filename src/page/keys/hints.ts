import { hintOf } from '../../interaction/keyTable.ts';

/** How this computer's keyboard names the keys of a command: "Ctrl+Z", or "⌘+Z". */
export const keysFor = (command: string, { platform } = navigator): string | undefined =>
  hintOf(command)?.replace('Ctrl', /^(Mac|iP)/.test(platform) ? '⌘' : 'Ctrl');

/** What people hear who come to the map without seeing it. */
export const keysOfMap = (isForReading: boolean): string =>
  [
    'Arrow keys go from topic to topic',
    ...(isForReading
      ? []
      : [`${keysFor('editText')} corrects a text`, `${keysFor('addTopic')} adds a topic`]),
    `${keysFor('fold')} folds a branch`,
    'F6 leads to the tools',
  ].join(', ');
