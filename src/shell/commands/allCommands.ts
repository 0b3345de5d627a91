import type { Editor } from '../editor.ts';
import type { Commands } from './commandTypes.ts';
import { editingCommands } from './editingCommands.ts';
import { exportCommands } from './exportCommands.ts';
import { formattingCommands } from './formattingCommands.ts';
import { hostCommands } from './hostCommands.ts';
import { mapCommands } from './mapCommands.ts';
import { selectionCommands } from './selectionCommands.ts';
import { viewCommands } from './viewCommands.ts';

/** No command replaces its placeholder, which does nothing. */
type Unused = 'change2DorISO';

export const commandsOf = (editor: Editor): Omit<Commands, Unused> => ({
  ...mapCommands(editor),
  ...hostCommands(editor),
  ...exportCommands(editor),
  ...selectionCommands(editor),
  ...editingCommands(editor),
  ...formattingCommands,
  ...viewCommands(editor),
});
