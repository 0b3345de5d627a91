import type { Editor } from '../editor.ts';
import type { Commands } from './commandTypes.ts';
import { editingCommands } from './editing.ts';
import { exportCommands } from './exporting.ts';
import { formattingCommands } from './formatting.ts';
import { hostCommands } from './host.ts';
import { mapCommands } from './maps.ts';
import { selectionCommands } from './selection.ts';
import { viewCommands } from './view.ts';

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
