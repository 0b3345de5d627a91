/** Browsers go on with what was typed elsewhere, even in a closed panel, once there is nothing left to undo in a field. */
export function keepUndoInField(): void {
  const keep = (event: InputEvent) => {
    const isElsewhere = event.target !== document.activeElement;
    if (isElsewhere && event.inputType.startsWith('history')) event.preventDefault();
  };
  document.addEventListener('beforeinput', keep, true);
}

/**
 * Browsers remember all that was ever typed in a field, and mix it up with the texts that were set in between. So undo ends at
 * the text that was set last, and redo at the last one that was undone since. Gives the function that notes a text that is set.
 */
export function limitUndo(field: HTMLElement & { readonly value: string }): (first: string) => void {
  let first = '';
  let undone = 0;
  field.addEventListener('beforeinput', (event) => {
    const step = { historyUndo: 1, historyRedo: -1 }[event.inputType];
    if (!step) undone = 0;
    else if (step > 0 ? field.value === first : undone === 0) event.preventDefault();
    else undone += step;
  });
  return (text) => {
    first = text;
    undone = 0;
  };
}

/** Writes over what is selected, as keys do: undo would mix up a text that is set. */
export function typeText(text: string): void {
  document.execCommand('insertText', false, text);
}
