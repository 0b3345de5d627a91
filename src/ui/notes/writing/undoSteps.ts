import { isComposing } from '../../../foundation/browser/composing.ts';
import { isInWord } from '../../keys/words.ts';
import { type Editor, withoutMarks } from './joditEditor.ts';
import type { NoteHistory } from './noteHistory.ts';

/** Keys that take away one letter or word belong to typing. */
const DELETING = /^(delete|backspace)\w*button$/;

/** An input method doesn't tell the first letter. */
const ANY_LETTER = 'a';

/** Keys that move the cursor. */
const GOING = /^(Arrow|End|Home|Page)/;

/** A few typed words are one step of undo. Whatever else is done is a step of its own, however soon it follows. */
export function separateSteps({ e, editor: text, s }: Editor, history: NoteHistory): void {
  let wasTyping = true;
  const begin = (isTyping: boolean) => {
    if (!isTyping || !wasTyping) history.end();
    wasTyping = isTyping;
  };
  const isAtCaret = () => s.range.collapsed;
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
      write(!isAtCaret());
      typeOn(ANY_LETTER);
    },
    true,
  );
  text.addEventListener(
    'beforeinput',
    ({ data, inputType, isComposing: isWord }) => {
      // What is dragged is taken away before it is inserted: that is one step.
      if (inputType === 'insertFromDrop') return;
      // An input method selects the word that it writes on.
      write(!isWord && !isAtCaret());
      if (inputType.startsWith('delete')) history.endAfterRest();
      else if (!isWord) typeOn(data ?? '');
    },
    // First of all, since `givePlaceToWords` may insert the letter.
    true,
  );
  for (const type of ['cut', 'paste', 'drop']) text.addEventListener(type, () => begin(false), true);
  // Tab moves the item of a list.
  const keys: Readonly<Record<string, () => void>> = {
    Tab: () => begin(false),
    Enter() {
      write(!isAtCaret());
      history.endWord();
    },
  };
  text.addEventListener(
    'keydown',
    (event) => {
      keys[event.key]?.();
      if (GOING.test(event.key) && !isComposing(event)) history.endIfOpen();
    },
    true,
  );
  text.addEventListener('pointerdown', () => history.endIfOpen(), true);
  // Something may be chosen in a list or form, such as the size of a table.
  e.on('afterOpenPopup beforePopupClose', () => begin(false));
  e.on('beforeCommand', (command: string) => {
    // What replaces a selection takes it away first. Undo itself ends the step before it.
    if (/^(delete|redo|undo)$/.test(command)) return;
    begin(isAtCaret() && DELETING.test(command));
    history.endAfterRest();
  });
}
