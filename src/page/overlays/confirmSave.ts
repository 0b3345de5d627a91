import { closeLayer, copyDialog, openLayer } from './layer.ts';

/** Asks what becomes of unsaved changes; Cancel and Escape change nothing. */
export function confirmSave(answers: { save(): void; discard(): void }): void {
  const layer = openLayer('closeFrame', 'm-extract-frame', copyDialog('closeDialog'));
  const answer = (button: string, action?: () => void): HTMLElement | null => {
    const element = layer.querySelector<HTMLElement>(`#${button}`);
    element?.addEventListener('click', () => {
      closeLayer(layer);
      action?.();
    });
    return element;
  };
  answer('btnCancel');
  answer('btnDiscard', answers.discard);
  answer('btnOK', answers.save)?.focus();
  layer.addEventListener('cancel', () => closeLayer(layer));
}
