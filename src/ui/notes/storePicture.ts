import { smallerPicture } from '../../foundation/browser/smallerPicture.ts';
import { uploadAddress } from '../../foundation/browser/uploadAddress.ts';
import { Guid } from '../../foundation/guid.ts';
import { backend } from '../backend.ts';
import { readDataUrl } from '../files/localFiles.ts';
import { pictureQuery, post, TooLong } from '../files/serviceCalls.ts';
import type { PageActions } from '../pageActions.ts';

const NOT_KEPT = 'Sorry, but the picture could not be stored, so the note stays without it.';
const MAX_BYTES = 500_000;

/** Returns the picture as a data URL, to be a part of the note itself; undefined when the file is no picture. */
export async function embeddedPicture(file: Blob): Promise<string | undefined> {
  const picture = await smallerPicture(file, MAX_BYTES);
  return picture && readDataUrl(picture);
}

/**
 * Uploads a picture of a note and returns its address: inside the note, its data would be a part of every save and every undo
 * step. Without a service, returns the data all the same. If the picture is refused, shows a message and returns undefined.
 */
export async function storePicture(page: PageActions, data: string | undefined): Promise<string | undefined> {
  const { isInWebView, standsAlone } = page.settings;
  try {
    if (!data) throw new Error('The file is no picture');
    return isInWebView || standsAlone ? data : await upload(data);
  } catch (error) {
    console.error(error);
    page.warn(error instanceof TooLong ? [NOT_KEPT, error.message] : [NOT_KEPT]);
    return undefined;
  }
}

async function upload(data: string): Promise<string> {
  const id = Guid.create();
  // Read before the upload: a map gets another key when it is stored for the first time.
  const owner = { mapKey: backend.getActiveMapKey() ?? '', isAnonymousUser: backend.isAnonymousUser() };
  const image64 = data.slice(data.indexOf(',') + 1);
  const address = `/Editor/UploadImageWithData?${pictureQuery('images', id)}`;
  const reply = await post(address, JSON.stringify({ image64 }));
  const { error }: { error?: number } = await reply.json();
  if (error !== 0) throw new Error('The service refused the picture');
  return uploadAddress(owner, 'images', id, id);
}
