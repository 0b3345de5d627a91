import type { LaunchEditor, SaveEdited } from '../../importExport/photoEditing.ts';

const NOT_LOADED =
  'Sorry, but this picture cannot be loaded for editing. Please try again, or reload the page.';

let isOpen = false;

/** Loads and opens the dialog, unless one is open already. It loads only now, since few people edit a picture. */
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
