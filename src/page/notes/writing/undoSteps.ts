import type { Editor } from './borrowedEditor.ts';
import type { NoteHistory } from './noteHistory.ts';

/** Keys that take away one letter or word belong to typing. */
const DELETING = /^(delete|backspace)\w*button$/;

/** What is typed within a second is one step of undo. Whatever else is done is a step of its own, however soon it follows. */
export function separateSteps({ e, editor: text, s }: Editor, history: NoteHistory): void {
  let wasTyping = true;
  const begin = (isTyping: boolean) => {
    if (!isTyping || !wasTyping) history.end();
    wasTyping = isTyping;
  };
  const isAtCaret = () => s.range.collapsed;
  /** What is typed over a selection takes it away, and goes on. */
  const write = (isOver: boolean) => {
    begin(!isOver);
    wasTyping = true;
  };
  text.addEventListener('compositionstart', () => write(!isAtCaret()), true);
  text.addEventListener('beforeinput', ({ isComposing, inputType }) => {
    // What is dragged is taken away before it is inserted: that is one step.
    if (inputType === 'insertFromDrop') return;
    // An input method selects the word that it writes on.
    write(!isComposing && !isAtCaret());
  });
  for (const type of ['cut', 'paste', 'drop']) text.addEventListener(type, () => begin(false), true);
  // Tab moves the item of a list.
  const keys: Readonly<Record<string, () => void>> = {
    Tab: () => begin(false),
    Enter: () => write(!isAtCaret()),
  };
  text.addEventListener('keydown', ({ key }) => keys[key]?.(), true);
  // What is chosen in a list or form, such as the size of a table.
  e.on('afterOpenPopup beforePopupClose', () => begin(false));
  e.on('beforeCommand', (command: string) => {
    // What replaces a selection takes it away first. Undo itself ends the step before it.
    if (!/^(delete|redo|undo)$/.test(command)) begin(isAtCaret() && DELETING.test(command));
  });
}
