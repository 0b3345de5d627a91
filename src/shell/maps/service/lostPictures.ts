/** Uploaded pictures that the service has lost, as when somebody has put an old copy of the data folder back. */
import { DOWNLOAD } from '../../../foundation/browser/uploadAddress.ts';
import { Guid } from '../../../foundation/guid.ts';
import { encodeBlob } from '../../../foundation/texts/codecs.ts';
import type { MindMap } from '../../../model/live/map.ts';
import { getImageUrls, idOfAddress } from '../../../model/live/pictures/notePictures.ts';
import type { ServiceClient } from './client.ts';

/** The addresses of all uploaded pictures in the map, by id; also of those that only undo would show again. */
function uploadsIn(map: MindMap): Map<string, string> {
  const { topics, mapIcons, mapImages, backgroundImage, foregroundImage } = map;
  const images = [...mapIcons.icons, ...mapImages.images, backgroundImage, foregroundImage];
  const addresses = [
    ...images.map((image) => image.getUrl()),
    ...topics.flatMap((topic) => (topic.hasNote ? getImageUrls(map, topic.note.html.getValue()) : [])),
  ];
  const uploads = addresses.filter((address) => address.startsWith(DOWNLOAD));
  return new Map(uploads.map((address) => [idOfAddress(map, address), address]));
}

/** Uploads these pictures again, as far as this browser still has them in its cache. */
export async function reuploadLostPictures(map: MindMap, service: ServiceClient): Promise<void> {
  const uploads = uploadsIn(map);
  if (uploads.size === 0) return;
  const reply = await service.call('lackingPictures', {}, [...uploads.keys()].join(' '));
  const lacking = reply.kind === 'done' ? String(reply.record.lacking) : '';
  // Until all built-in pictures are known, some of them seem to be uploads.
  if (lacking) await map.ports.library.complete().catch(console.error);
  for (const id of lacking.split(' ').filter(Boolean)) {
    if (map.ports.library.addressOf(Guid.from(id))) continue;
    const kept = await fetch(uploads.get(id) ?? '').catch(() => undefined);
    if (!kept?.ok) continue;
    const query = { mapKey: map.ports.activeMapKey(), anonymous: false, path: `resources\\images\\${id}` };
    const image64 = await encodeBlob(await kept.blob());
    await service.call('uploadImageWithData', query, JSON.stringify({ image64 }));
  }
}
