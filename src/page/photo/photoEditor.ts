import type { LaunchEditor, SaveEdited } from '../../exchange/photoEditing.ts';

const NOT_LOADED =
  'Sorry, but this picture cannot be loaded for editing. Please try again, or reload the page.';

let isOpen = false;

/** Few people edit a picture, so the dialog loads when one is opened. Whoever clicks twice still gets only one. */
export const launchPhotoEditor: LaunchEditor<SaveEdited> = (id, source, onSaver, onError, onClose) => {
  if (isOpen) {
    onClose();
    return false;
  }
  isOpen = true;
  const close = () => {
    isOpen = false;
    onClose();
  };
  const fail = () => {
    close();
    onError(NOT_LOADED);
  };
  import('./photoDialog.ts').then(({ editPhoto }) => editPhoto(id, source, onSaver, fail, close), fail);
  return false;
};
