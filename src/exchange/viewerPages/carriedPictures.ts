/**
 * The pictures that a map takes along into a page of its own: those that it shows now, on its topics, behind them and in
 * notes. They are fetched for the export alone, and the open map stays as it is.
 */
import { TimeStuff } from '../../foundation/timers.ts';
import type { IImage } from '../../model/live/item.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { getImageDataUrl } from '../../model/live/pictures/loadPicture.ts';
import { getImageUrls } from '../../model/live/pictures/notePictures.ts';
import type { DataOf } from '../../model/live/pictures/resources.ts';
import { type DownloadOfHost, FileDownloader } from './fileDownloader.ts';

/** For a picture that may be on the map already; in milliseconds. */
const PATIENCE = 2000;

export interface CarriedPictures {
  readonly dataOf: DataOf;
  /** Data addresses by the sources that stand in the notes of the open map. */
  readonly inNotes: ReadonlyMap<string, string>;
}

/** The libraries also keep what no topic shows any more. */
function shownPictures(map: PMapDocument): { icons: IImage[]; images: IImage[] } {
  const { topics, mapIcons, mapImages, backgroundImage, foregroundImage } = map;
  const used = new Set(
    topics.flatMap(({ imageId, icons }) => [imageId.getValue(), ...icons.map((i) => i.guID)]),
  );
  return {
    icons: mapIcons.icons.filter(({ guID }) => used.has(guID)),
    images: [
      ...mapImages.images.filter(({ guID }) => used.has(guID)),
      ...[backgroundImage, foregroundImage].filter(({ hasImage }) => hasImage),
    ],
  };
}

const isPictureData = (data: string | null | undefined): data is string =>
  data?.startsWith('data:image/') === true;

export async function collectPictures(map: PMapDocument, ofHost?: DownloadOfHost): Promise<CarriedPictures> {
  const shown = shownPictures(map);
  const sources = map.topics.flatMap((topic) =>
    topic.hasNote ? getImageUrls(map, topic.note.html.getValue()) : [],
  );
  const addresses = [...shown.icons, ...shown.images]
    .filter(({ base64 }) => !base64.getValue())
    .map((image) => image.getUrlForResource());
  const wanted = [...addresses, ...sources].filter((address) => address && !address.startsWith('data:'));
  const fetched = await FileDownloader.bufferDownload(wanted, ofHost);

  const found = new Map<IImage, string>();
  const take = async (image: IImage, type: 'icon' | 'image') => {
    if (image.base64.getValue()) return;
    let data = fetched.get(image.getUrlForResource());
    if (!isPictureData(data)) {
      // What may be shown but not fetched, as in some native apps, can still be drawn and read.
      const tooLate = TimeStuff.delay(PATIENCE).then(() => undefined);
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
  };
}
