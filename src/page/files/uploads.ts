/** Pictures from the user's machine, for the selected topics or the map. */
import { UnreadableCanvas } from '../../foundation/canvasReading.ts';
import { smallerPicture } from '../../foundation/smallerPicture.ts';
import type { UploadFolder } from '../../foundation/uploadAddress.ts';
import { backend } from '../backend.ts';
import { onClick } from '../dom.ts';
import type { Page } from '../page.ts';
import { fileChooser } from './localFiles.ts';
import { PATIENCE, pictureQuery } from './service.ts';

interface Place {
  readonly button: string;
  readonly chooser: string;
  /** Of the hosting service. */
  readonly folder: UploadFolder;
  readonly mostBytes: number;
  show(id: string, ending: string): void;
}

const PLACES: readonly Place[] = [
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

const ENDINGS = ['jpeg', 'jpg', 'jpe', 'jfif', 'png'];
const NAMED = ENDINGS.map((ending) => `".${ending}"`).join(', ');

const wrongEnding = (ending: string) => [
  `You are not allowed to upload file with ".${ending}" extension.`,
  `Please upload only these files: ${NAMED}.`,
];
const WRONG_FORMAT = [
  `You are not allowed to upload files that do not correspond to ${NAMED} file format.`,
  'Please upload only files with appropriate file format.',
];
const EMPTY = ['You are not allowed to upload an empty file.', 'Please upload only files with content.'];
const TOO_LARGE = 'This picture is too large for a map as it is.';
const NOT_STORED = [
  'Sorry, but the picture could not be stored by the service.',
  'Your map is unchanged. Please try again later.',
];

/** Sends the picture; the address on which the answer ends tells why it was refused. */
async function send(picture: Blob, folder: UploadFolder, id: string): Promise<readonly string[] | undefined> {
  const body = new FormData();
  body.append('file', picture, 'picture');
  try {
    const { ok, url } = await fetch(`/Editor/UploadImage?${pictureQuery(folder, id)}`, {
      method: 'POST',
      body,
      signal: AbortSignal.timeout(PATIENCE),
    });
    const end = new URL(url).pathname.toLowerCase();
    if (end.includes('uploaderror')) return end.includes('format') ? WRONG_FORMAT : EMPTY;
    return ok && end.includes('uploadimage') ? undefined : NOT_STORED;
  } catch {
    return NOT_STORED;
  }
}

/** Answers why the picture is refused, or nothing when it is on the map. */
async function upload(page: Page, place: Place, file: File): Promise<readonly string[] | undefined> {
  const ending = file.name.slice(file.name.lastIndexOf('.') + 1).toLowerCase();
  if (!ENDINGS.includes(ending)) return wrongEnding(ending);
  if (file.size === 0) return EMPTY;
  const picture = await smallerPicture(file, place.mostBytes);
  if (!picture) return WRONG_FORMAT;
  page.progress.show('Checking file format ...');
  const id = backend.getNewGuid();
  const refusal = await send(picture, place.folder, id);
  const isPng = picture === file ? ending === 'png' : picture.type === 'image/png';
  if (!refusal) place.show(id, isPng ? 'png' : 'jpg');
  return refusal;
}

export function connectUploads(page: Page): void {
  for (const place of PLACES) {
    const chooser = fileChooser(place.chooser, async (file) => {
      if (!file) return;
      page.progress.show('Checking file properties ...');
      const refusal = await upload(page, place, file).catch((error) =>
        error instanceof UnreadableCanvas ? [TOO_LARGE, error.message] : NOT_STORED,
      );
      page.progress.end();
      if (refusal) page.refuse(refusal);
    });
    onClick(place.button, () => chooser.click());
  }
}
