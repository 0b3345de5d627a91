import type { Editor } from './borrowedEditor.ts';

/** Keys that take away one letter or word belong to typing. */
const DELETING = /^(delete|backspace)\w*button$/;

/** What was changed just now is a step of its own, whatever follows. */
export function endStep(e: Editor['e']): void {
  // The borrowed editor looks at its text a moment later, and ends a step when a second is over.
  e.fire('synchro');
  e.fire('internalUpdate');
}

/** What is typed within a second is one step of undo. Whatever else is done is a step of its own, however soon it follows. */
export function separateSteps({ e, editor: text, s }: Editor): void {
  let wasTyping = true;
  const begin = (isTyping: boolean) => {
    if (!isTyping || !wasTyping) endStep(e);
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
  // Tab moves the item of a list. While Enter replaces what is selected, the borrowed editor notes no step.
  const isStep = (key: string) => key === 'Tab' || (key === 'Enter' && !isAtCaret());
  text.addEventListener('keydown', ({ key }) => isStep(key) && begin(false), true);
  // What is chosen in a list or form, such as the size of a table.
  e.on('afterOpenPopup', () => begin(false));
  // Redo finds the place of the cursor by counting, in a note that has each text in one piece.
  e.on('afterCommand', () => text.normalize());
  e.on('beforeCommand', (command: string) => {
    // What replaces a selection takes it away first.
    if (command !== 'delete') begin(isAtCaret() && DELETING.test(command));
  });
}
