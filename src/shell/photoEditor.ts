import type { EditedPicture, LaunchEditor, SavePicture } from '../exchange/photoEditing.ts';
import { Uid } from '../foundation/timers.ts';
import type { ErrorHook } from './errorHook.ts';
import { downloadBlob } from './pageServices/downloads.ts';

interface PhotoEditorParts {
  /** Looked up at each opening: the page, or a host, puts its editor there. */
  readonly launcher: { launchEditor?: LaunchEditor };
  readonly errors: Pick<ErrorHook, 'errorIsAlert'>;
  tell(paragraphs: readonly string[]): void;
  block(): void;
  unblock(): void;
}

/** A host may hand back an address. What the page may not read there, others may. */
const readIfAllowed = (picture: EditedPicture): Promise<EditedPicture> =>
  new Promise((resolve) => {
    if (typeof picture === 'string') downloadBlob(picture, (blob) => resolve(blob ?? picture));
    else resolve(picture);
  });

/** Opens the page's photo editor; while it is open, the map is blocked and errors in it are not told as the editor's. */
export class PhotoEditor {
  constructor(private readonly parts: PhotoEditorParts) {}

  open(source: string, save: SavePicture): void {
    const { launcher, errors, tell, block, unblock } = this.parts;
    if (!launcher.launchEditor) return;
    block();
    errors.errorIsAlert = false;
    let isOpen = true;
    const close = () => {
      if (!isOpen) return;
      isOpen = false;
      errors.errorIsAlert = true;
      unblock();
    };
    try {
      launcher.launchEditor(
        `aviary_image_${Uid.newUid()}`,
        source,
        async (_, picture) => save(await readIfAllowed(picture)),
        (text) => tell([text]),
        close,
      );
    } catch (error) {
      close();
      throw error;
    }
  }
}
