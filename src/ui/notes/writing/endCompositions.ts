import { isComposing } from '../../../foundation/browser/composing.ts';
import type { NoteEditor } from './joditEditor.ts';

/**
 * Phone keyboards keep the last word open, to complete or replace it. The next letter would replace the word wherever it is by
 * then, so this ends the composition before a tool or a key does something else.
 */
export function endCompositions({ e, editor: text }: NoteEditor): void {
  let isOpen = false;
  text.addEventListener('compositionstart', () => {
    isOpen = true;
  });
  text.addEventListener('compositionend', () => {
    isOpen = false;
  });
  const finish = () => {
    if (!isOpen) return;
    text.blur();
    text.focus({ preventScroll: true });
  };
  e.on('beforeCommand', finish);
  text.addEventListener('keydown', (event) => isComposing(event) || finish(), true);
  // Some keyboards begin a new line without a key.
  text.addEventListener('beforeinput', ({ inputType }) => inputType === 'insertParagraph' && finish(), true);
}
