import { isComposing } from '../../../foundation/browser/composing.ts';
import { isInWord } from '../../keys/isInWord.ts';
import { type NoteEditor, withoutMarks } from './joditEditor.ts';
import type { NoteHistory } from './noteHistory.ts';

/** Jodit's commands for keys that delete one letter or word. They belong to typing. */
const DELETE_COMMANDS = /^(delete|backspace)\w*button$/;

/** Stands for the first letter of an input method, which doesn't tell it. */
const ANY_LETTER = 'a';

const CURSOR_KEYS = /^(Arrow|End|Home|Page)/;

/** A few typed words are one step of undo. Whatever else is done is a step of its own, however soon it follows. */
export function separateSteps({ e, editor: text, s }: NoteEditor, history: NoteHistory): void {
  let wasTyping = true;
  const begin = (isTyping: boolean) => {
    if (!isTyping || !wasTyping) history.end();
    wasTyping = isTyping;
  };
  const isCollapsed = () => s.range.collapsed;
  /** `isReplacing`: the text replaces a selection. That begins a step, to which the next letters belong. */
  const write = (isReplacing: boolean) => {
    begin(!isReplacing);
    wasTyping = true;
  };
  /** Ends a step only between words, so that undo leaves no half of a word. */
  const typeOn = (letters: string) => {
    const { startContainer: node, startOffset } = s.range;
    const before = node instanceof Text ? withoutMarks(node.data.slice(0, startOffset)) : '';
    if (!isInWord(before, letters)) history.endWord();
  };
  text.addEventListener(
    'compositionstart',
    () => {
      write(!isCollapsed());
      typeOn(ANY_LETTER);
    },
    true,
  );
  text.addEventListener(
    'beforeinput',
    ({ data, inputType, isComposing: isInComposition }) => {
      // Dragged text is deleted in its old place before it is inserted in the new one: that is one step.
      if (inputType === 'insertFromDrop') return;
      // An input method selects the word that it writes on.
      write(!isInComposition && !isCollapsed());
      if (inputType.startsWith('delete')) history.endAfterRest();
      else if (!isInComposition) typeOn(data ?? '');
    },
    // First of all, since `givePlaceToWords` may insert the letter.
    true,
  );
  for (const type of ['cut', 'paste', 'drop']) text.addEventListener(type, () => begin(false), true);
  // Tab moves the item of a list.
  const keys: Readonly<Record<string, () => void>> = {
    Tab: () => begin(false),
    Enter() {
      write(!isCollapsed());
      history.endWord();
    },
  };
  text.addEventListener(
    'keydown',
    (event) => {
      keys[event.key]?.();
      if (CURSOR_KEYS.test(event.key) && !isComposing(event)) history.endIfOpen();
    },
    true,
  );
  text.addEventListener('pointerdown', () => history.endIfOpen(), true);
  // Something may be chosen in a list or form, such as the size of a table.
  e.on('afterOpenPopup beforePopupClose', () => begin(false));
  e.on('beforeCommand', (command: string) => {
    // `delete` also clears a selection for what replaces it, in the same step. Undo and redo end the step before them themselves.
    if (/^(delete|redo|undo)$/.test(command)) return;
    begin(isCollapsed() && DELETE_COMMANDS.test(command));
    history.endAfterRest();
  });
}
