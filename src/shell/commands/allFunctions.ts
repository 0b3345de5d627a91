import type { Editor } from '../editor.ts';
import type { EntryPointFunctions, SharedCommands } from './bind.ts';
import { exportCommands } from './exportCommands.ts';
import { formattingCommands } from './formattingCommands.ts';
import { hostCommands } from './hostCommands.ts';
import { mapCommands } from './mapCommands.ts';
import { selectionCommands } from './selectionCommands.ts';
import { textCommands } from './textCommands.ts';

export const functionsOf = (editor: Editor): Omit<EntryPointFunctions, keyof SharedCommands> => ({
  ...mapCommands(editor),
  ...hostCommands(editor),
  ...exportCommands(editor),
  ...selectionCommands(editor),
  ...formattingCommands,
  ...textCommands(editor),
});
