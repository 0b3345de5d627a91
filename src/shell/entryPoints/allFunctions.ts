import type { Editor } from '../editor.ts';
import type { EntryPointFunctions, SharedCommands } from './bind.ts';
import { exportFunctions } from './exportFunctions.ts';
import { formatFunctions } from './formatFunctions.ts';
import { hostFunctions } from './hostFunctions.ts';
import { mapFunctions } from './mapFunctions.ts';
import { selectionFunctions } from './selectionFunctions.ts';
import { textFunctions } from './textFunctions.ts';

export const functionsOf = (editor: Editor): Omit<EntryPointFunctions, keyof SharedCommands> => ({
  ...mapFunctions(editor),
  ...hostFunctions(editor),
  ...exportFunctions(editor),
  ...selectionFunctions(editor),
  ...formatFunctions,
  ...textFunctions(editor),
});
