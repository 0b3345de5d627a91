/**
 * A field remembers all that was ever typed in it, and mixes it up with the texts that were set in between. So undo ends at the
 * text with which the box was opened, and redo at the last one that was undone there. Gives the function that notes the first.
 */
export function limitUndo(area: HTMLTextAreaElement): (first: string) => void {
  let first = '';
  let undone = 0;
  area.addEventListener('beforeinput', (event) => {
    const step = { historyUndo: 1, historyRedo: -1 }[event.inputType];
    if (!step) undone = 0;
    else if (step > 0 ? area.value === first : undone === 0) event.preventDefault();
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
