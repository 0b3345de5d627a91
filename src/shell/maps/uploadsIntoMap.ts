import { readPicture, smallerPicture } from '../../foundation/browser/smallerPicture.ts';
import { Guid } from '../../foundation/guid.ts';
import { base64, encodeBlob } from '../../foundation/texts/codecs.ts';
import type { PictureUploads, StoredPicture, UploadRefusal } from '../../importExport/pictureUploads.ts';
import type { MindMap } from '../../model/live/map.ts';
import { imageSchema } from '../../model/records/pictureRecords.ts';
import { newRecord } from '../../model/records/schema.ts';
import { NO_ANSWER } from './service/answers.ts';

/** Larger pictures are made smaller, since the map is saved with all of them inside. */
const MAX_BYTES = 500_000;
const NOT_FETCHED = 'Pictures from the web cannot be fetched here.';
const NOT_READ = 'It cannot be read.';

/** Every JPEG begins so in Base64. */
const typeOf = (data: string) => (data.startsWith('/9j/') ? 'image/jpeg' : 'image/png');

/** Keeps uploaded pictures in the map itself, for pages without a service. */
export function uploadsIntoMap(activeMap: () => MindMap | null): PictureUploads {
  async function keep(data: string): Promise<StoredPicture | UploadRefusal> {
    const bytes = new Uint8Array(base64.decodeToBytes(data) ?? []);
    const file = await smallerPicture(new Blob([bytes], { type: typeOf(data) }), MAX_BYTES);
    const picture = file && (await readPicture(file));
    if (!picture) return { reason: NOT_READ };
    const id = Guid.create();
    const content = `data:${file.type};base64,${await encodeBlob(file)}`;
    activeMap()?.mapImages.addRecord(newRecord(imageSchema, { guid: id, name: id, base64: content }));
    return { id, width: picture.naturalWidth, height: picture.naturalHeight };
  }
  return {
    postUrl: async () => ({ reason: NOT_FETCHED }),
    // Some browsers don't let a page read its canvas, which is needed to make a picture smaller.
    postBlob: (_folder, data) => keep(data).catch(({ message }: Error) => ({ reason: message })),
  };
}

/** For native hosts, which may have no service: keeps a picture in the map when the service doesn't answer. */
export const uploadsWithFallback = (stored: PictureUploads, carried: PictureUploads): PictureUploads => ({
  async postUrl(folder, address) {
    const picture = await stored.postUrl(folder, address);
    return 'reason' in picture && picture.reason === NO_ANSWER ? carried.postUrl(folder, address) : picture;
  },
  async postBlob(folder, data) {
    const picture = await stored.postBlob(folder, data);
    return 'reason' in picture ? carried.postBlob(folder, data) : picture;
  },
});
