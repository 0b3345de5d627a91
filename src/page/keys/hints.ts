import { hintOf } from '../../interaction/keyTable.ts';

/** How this computer's keyboard names the keys of a command: "Ctrl+Z", or "⌘+Z". */
export const keysFor = (command: string, { platform } = navigator): string | undefined =>
  hintOf(command)?.replace('Ctrl', /^(Mac|iP)/.test(platform) ? '⌘' : 'Ctrl');
