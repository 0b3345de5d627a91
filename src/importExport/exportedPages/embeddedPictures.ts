/**
 * Collects the pictures for an exported page: those that the map shows now, on its topics, in the background and in notes. They
 * are fetched only for the export, and the open map does not change.
 */
import { delay } from '../../foundation/timers.ts';
import type { PictureResource } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import { getImageDataUrl } from '../../model/live/pictures/loadPicture.ts';
import { getImageUrls } from '../../model/live/pictures/notePictures.ts';
import type { DataOf } from '../../model/live/pictures/resources.ts';
import { type DownloadOfHost, FileDownloader } from './fileDownloader.ts';

/** How long to wait for a picture to load, in milliseconds. The map may have loaded it already. */
const TIMEOUT = 2000;

export interface EmbeddedPictures {
  readonly dataOf: DataOf;
  /** The pictures in notes as data addresses, by their `src` there. */
  readonly inNotes: ReadonlyMap<string, string>;
  /** Whether notes have pictures of other websites that can't be read here. */
  readonly lacksSome: boolean;
}

/** Leaves out pictures that are still in the map's libraries, but not on any topic. */
function shownPictures(map: MindMap): { icons: PictureResource[]; images: PictureResource[] } {
  const { topics, mapIcons, mapImages, backgroundImage, foregroundImage } = map;
  const used = new Set(
    topics.flatMap(({ imageId, icons }) => [imageId.getValue(), ...icons.map((i) => i.id)]),
  );
  return {
    icons: mapIcons.icons.filter(({ id }) => used.has(id)),
    images: [
      ...mapImages.images.filter(({ id }) => used.has(id)),
      ...[backgroundImage, foregroundImage].filter(({ hasImage }) => hasImage),
    ],
  };
}

const isPictureData = (data: string | null | undefined): data is string =>
  data?.startsWith('data:image/') === true;

export async function collectPictures(map: MindMap, ofHost?: DownloadOfHost): Promise<EmbeddedPictures> {
  const shown = shownPictures(map);
  const sources = map.topics.flatMap((topic) =>
    topic.hasNote ? getImageUrls(map, topic.note.html.getValue()) : [],
  );
  const addresses = [...shown.icons, ...shown.images]
    .filter(({ base64 }) => !base64.getValue())
    .map((image) => image.getUrl());
  const wanted = [...addresses, ...sources].filter((address) => address && !address.startsWith('data:'));
  const fetched = await FileDownloader.bufferDownload(wanted, ofHost);

  const found = new Map<PictureResource, string>();
  const take = async (image: PictureResource, type: 'icon' | 'image') => {
    if (image.base64.getValue()) return;
    let data = fetched.get(image.getUrl());
    if (!isPictureData(data)) {
      // Some native apps let the page show a picture but not fetch it. Then its data can be read from a canvas.
      const tooLate = delay(TIMEOUT).then(() => undefined);
      data = await Promise.race([getImageDataUrl(image, type), tooLate]);
    }
    if (data) found.set(image, data);
  };
  await Promise.all([
    ...shown.icons.map((icon) => take(icon, 'icon')),
    ...shown.images.map((image) => take(image, 'image')),
  ]);
  return {
    dataOf: (image) => found.get(image),
    inNotes: new Map([...fetched].filter((entry): entry is [string, string] => isPictureData(entry[1]))),
    lacksSome: sources.some((source) => /^https?:/i.test(source) && !isPictureData(fetched.get(source))),
  };
}
