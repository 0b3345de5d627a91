import type { Editor } from '../editor.ts';
import type { Commands } from './commandTypes.ts';
import { editingCommands } from './editing.ts';
import { exportCommands } from './exporting.ts';
import { formattingCommands } from './formatting.ts';
import { hostCommands } from './host.ts';
import { lifeCommands } from './life.ts';
import { selectionCommands } from './selection.ts';
import { viewCommands } from './view.ts';

/** Entry points that wait for their commands: they keep their placeholders, which answer without doing anything. */
type Later =
  // Never
  | 'change2DorISO'
  // With what other services do with the map
  | 'modification'
  | 'konstruktion';

export const commandsOf = (editor: Editor): Omit<Commands, Later> => ({
  ...lifeCommands(editor),
  ...hostCommands(editor),
  ...exportCommands(editor),
  ...selectionCommands(editor),
  ...editingCommands(editor),
  ...formattingCommands,
  ...viewCommands(editor),
});
