import { isInWord } from './words.ts';

/** Browsers go on with what was typed elsewhere, even in a closed panel, once there is nothing left to undo in a field. */
export function keepUndoInField(): void {
  const keep = (event: InputEvent) => {
    const isElsewhere = event.target !== document.activeElement;
    if (isElsewhere && event.inputType.startsWith('history')) event.preventDefault();
  };
  document.addEventListener('beforeinput', keep, true);
}

interface TextField extends HTMLElement {
  readonly value: string;
  readonly selectionStart: number | null;
}

/**
 * Takes back what is left of a word: browsers end a step wherever something goes from the page while one types, be it far from
 * the field. Answers how many steps it took.
 */
function undoWord(field: TextField, before: string, first: string): number {
  const { value, selectionStart } = field;
  const at = selectionStart ?? 0;
  const isParted = value.length < before.length && isInWord(value.slice(0, at), before.slice(at));
  if (!isParted || value === first || !document.execCommand('undo') || field.value === value) return 0;
  return 1 + undoWord(field, value, first);
}

/**
 * Browsers remember all that was ever typed in a field, and mix it up with the texts that were set in between. So undo ends at
 * the text that was set last, and redo at the last one that was undone since. Gives the function that notes a text that is set.
 */
export function limitUndo(field: TextField): (first: string) => void {
  let first = '';
  let before = '';
  /** For each undo, the further steps of the browser that went with it. */
  let undone: number[] = [];
  let isGoingOn = false;
  field.addEventListener('beforeinput', (event) => {
    if (isGoingOn) return;
    before = field.value;
    if (!event.inputType.startsWith('history')) undone = [];
    else if (event.inputType === 'historyUndo' ? before === first : undone.length === 0)
      event.preventDefault();
  });
  field.addEventListener('input', (event) => {
    if (isGoingOn || !(event instanceof InputEvent)) return;
    isGoingOn = true;
    if (event.inputType === 'historyUndo') undone.push(undoWord(field, before, first));
    if (event.inputType === 'historyRedo') {
      for (let steps = undone.pop() ?? 0; steps > 0; steps--) document.execCommand('redo');
    }
    isGoingOn = false;
  });
  return (text) => {
    first = text;
    undone = [];
  };
}

/** Writes over what is selected, as keys do: undo would mix up a text that is set. */
export function typeText(text: string): void {
  document.execCommand('insertText', false, text);
}
