import { backend } from '../backend.ts';
import { closeLayer, copyDialog, openLayer } from './modalLayer.ts';

type SaveAnswer = 'save' | 'discard' | 'cancel';

const BUTTONS: Readonly<Record<string, SaveAnswer>> = {
  btnCancel: 'cancel',
  btnDiscard: 'discard',
  btnOK: 'save',
};

/** Whether others have changed the map too, so nothing can be discarded. True only once: after a failed save, users are asked. */
function isShared(): boolean {
  const host = (globalThis as { orvella?: { global_CollaborationOngoing?: boolean } }).orvella;
  const shared = host?.global_CollaborationOngoing === true;
  if (host && shared) host.global_CollaborationOngoing = false;
  return shared;
}

/** Asks what becomes of unsaved changes; Escape cancels. While people edit together, their map is saved without a question. */
export function confirmSave(dialog = 'closeDialog'): Promise<SaveAnswer> {
  if (isShared()) return Promise.resolve('save');
  const layer = openLayer('closeFrame', 'm-extract-frame', copyDialog(dialog));
  if (backend.droppedByDiscard() !== 'all') layer.querySelector('.all')?.remove();
  layer.querySelector<HTMLElement>('#btnOK')?.focus();
  return new Promise((resolve) => {
    const answer = (value: SaveAnswer) => {
      closeLayer(layer);
      // While the question stood there, somebody may have written on another page, perhaps in another tab of the same browser.
      resolve(value === 'discard' && isShared() ? 'save' : value);
    };
    layer.addEventListener('cancel', () => answer('cancel'));
    for (const [button, value] of Object.entries(BUTTONS)) {
      layer.querySelector(`#${button}`)?.addEventListener('click', () => answer(value));
    }
  });
}
