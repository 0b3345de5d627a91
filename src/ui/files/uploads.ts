/** Pictures from the user's machine, for the selected topics or the map. */
import { UnreadableCanvas } from '../../foundation/browser/canvasReading.ts';
import { backend } from '../backend.ts';
import { onClick } from '../dom.ts';
import type { PageActions } from '../pageActions.ts';
import { fileChooser } from './localFiles.ts';
import type { PicturePlace } from './pictureUpload.ts';
import { TooLong } from './serviceCalls.ts';

/**
 * Adds the page's elements to what `uploadPicture` needs: the visible button and the file field
 * that it opens.
 */
interface UploadPlace extends PicturePlace {
  readonly button: string;
  readonly chooser: string;
}

/**
 * The limits are 50, 100 and 250 KiB, which `uploadPicture` hands to `smallerPicture`.
 */
const PLACES: readonly UploadPlace[] = [
  {
    button: 'btnUploadTopicImage',
    chooser: 'emUploadTopicImage',
    folder: 'images',
    mostBytes: 51_200,
    show: (id, ending) => backend.changeImageFromUpload(id, ending),
  },
  {
    button: 'btnUploadMapImage',
    chooser: 'emUploadMapImage',
    folder: 'foreground',
    mostBytes: 102_400,
    show: (id, ending) => backend.changeFgImageFromUpload(id, ending),
  },
  {
    button: 'btnUploadMapPattern',
    chooser: 'emUploadMapPattern',
    folder: 'background',
    mostBytes: 256_000,
    show: (id, ending) => backend.changeBgImageFromUpload(id, ending),
  },
];

const TOO_LARGE = 'This picture is too large for a map as it is.';
const NOT_STORED = 'Sorry, but the picture could not be stored by the service.';
const TRY_LATER = 'Your map is unchanged. Please try again later.';

/**
 * Turns thrown errors into paragraphs; refusals that `uploadPicture` returns don't pass through
 * here.
 */
function reasonFor(error: unknown): readonly string[] {
  if (error instanceof UnreadableCanvas) return [TOO_LARGE, error.message];
  return [NOT_STORED, error instanceof TooLong ? error.message : TRY_LATER];
}

/**
 * Call it once: a second call would add another `change` listener, and each picture would be sent
 * twice.
 */
export function connectUploads(page: PageActions): void {
  for (const place of PLACES) {
    const chooser = fileChooser(place.chooser, async (file) => {
      if (!file) return;
      page.progress.show('Checking file properties ...');
      // The `catch` comes last, so it also covers a module that fails to load. The progress
      // message is therefore closed after a failure too.
      const refusal = await import('./pictureUpload.ts')
        .then(({ uploadPicture }) => uploadPicture(page, place, file))
        .catch(reasonFor);
      page.progress.close();
      // Undefined means that the picture was handed to `place.show`.
      if (refusal) page.refuse(refusal);
    });
    // Clicked directly, without waiting for anything, since browsers open the file dialog only
    // shortly after a user's action.
    onClick(place.button, () => chooser.click());
  }
}
