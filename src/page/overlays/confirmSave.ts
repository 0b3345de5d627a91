import { closeLayer, copyDialog, openLayer } from './layer.ts';

export type SaveAnswer = 'save' | 'discard' | 'cancel';

const BUTTONS: Readonly<Record<string, SaveAnswer>> = {
  btnCancel: 'cancel',
  btnDiscard: 'discard',
  btnOK: 'save',
};

/** Asks what becomes of unsaved changes; Escape cancels. */
export function confirmSave(): Promise<SaveAnswer> {
  const layer = openLayer('closeFrame', 'm-extract-frame', copyDialog('closeDialog'));
  layer.querySelector<HTMLElement>('#btnOK')?.focus();
  return new Promise((resolve) => {
    const answer = (value: SaveAnswer) => {
      closeLayer(layer);
      resolve(value);
    };
    layer.addEventListener('cancel', () => answer('cancel'));
    for (const [button, value] of Object.entries(BUTTONS)) {
      layer.querySelector(`#${button}`)?.addEventListener('click', () => answer(value));
    }
  });
}
