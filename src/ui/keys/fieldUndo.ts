import { isInWord } from './isInWord.ts';

/** Stops browsers from undoing in other fields, even in closed panels, once there is nothing left to undo in the focused one. */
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
 * Undoes the rest of a word of which an undo has left a part. Browsers end an undo step whenever an element is removed from the
 * page, also far from the field and in the middle of a word. Returns how many further steps it took.
 */
function undoWord(field: TextField, before: string, first: string): number {
  const { value, selectionStart } = field;
  const at = selectionStart ?? 0;
  const isParted = value.length < before.length && isInWord(value.slice(0, at), before.slice(at));
  if (!isParted || value === first || !document.execCommand('undo') || field.value === value) return 0;
  return 1 + undoWord(field, value, first);
}

/**
 * Limits undo in a field to what was typed since code last set its text, and redo to what was undone since. Browsers remember
 * everything ever typed there, and mix it up with texts that were set. Returns a function to call with each text that is set.
 */
export function limitUndo(field: TextField): (first: string) => void {
  let first = '';
  let before = '';
  /** For each undo, how many further steps `undoWord` took. */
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

/** Replaces the selected text as typing does. Undo would mix up a text that is set by `value`. */
export function typeText(text: string): void {
  document.execCommand('insertText', false, text);
}
