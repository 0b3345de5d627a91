/** Sends a picture file to the service, and then puts it on the map. This module loads when the first picture is chosen. */
import { smallerPicture } from '../../foundation/browser/smallerPicture.ts';
import type { UploadFolder } from '../../foundation/browser/uploadAddress.ts';
import { backend } from '../backend.ts';
import type { PageActions } from '../pageActions.ts';
import { checkLength, pictureQuery, TIMEOUT } from './serviceCalls.ts';

export interface PicturePlace {
  /** Of the hosting service. */
  readonly folder: UploadFolder;
  readonly mostBytes: number;
  show(id: string, ending: string): void;
}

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

/** Sends the picture. Returns why it was refused, which the service tells by the address to which it redirects. */
export async function sendPicture(
  picture: Blob,
  folder: UploadFolder,
  id: string,
): Promise<readonly string[] | undefined> {
  const body = new FormData();
  body.append('file', picture, 'picture');
  const reply = await fetch(`/Editor/UploadImage?${pictureQuery(folder, id)}`, {
    method: 'POST',
    body,
    signal: AbortSignal.timeout(TIMEOUT),
  });
  checkLength(reply);
  const { ok, url } = reply;
  const end = new URL(url).pathname.toLowerCase();
  if (end.includes('uploaderror')) return end.includes('format') ? WRONG_FORMAT : EMPTY;
  if (!ok || !end.includes('uploadimage')) throw new Error(`The service answered from ${end}`);
  return undefined;
}

/** Returns why the picture was refused, or undefined when it is on the map. */
export async function uploadPicture(
  page: PageActions,
  place: PicturePlace,
  file: File,
): Promise<readonly string[] | undefined> {
  const ending = file.name.slice(file.name.lastIndexOf('.') + 1).toLowerCase();
  if (!ENDINGS.includes(ending)) return wrongEnding(ending);
  if (file.size === 0) return EMPTY;
  const picture = await smallerPicture(file, place.mostBytes);
  if (!picture) return WRONG_FORMAT;
  page.progress.show('Checking file format ...');
  const id = backend.getNewGuid();
  const refusal = await sendPicture(picture, place.folder, id);
  const isPng = picture === file ? ending === 'png' : picture.type === 'image/png';
  if (!refusal) place.show(id, isPng ? 'png' : 'jpg');
  return refusal;
}
