/** Opens pictures of the map in the page's photo editor. An edited one is stored as a new picture, so that undo works. */
import type { UploadFolder } from '../foundation/browser/uploadAddress.ts';
import { Size } from '../foundation/geometry/point.ts';
import { Guid } from '../foundation/guid.ts';
import { encodeBlob } from '../foundation/texts/codecs.ts';
import { group } from '../model/live/edit.ts';
import { isAlive, type PictureResource } from '../model/live/item.ts';
import type { MindMap } from '../model/live/map.ts';
import { ELEMENT_MARGIN } from '../model/live/measures/topicMeasures.ts';
import { pictureOf } from '../model/live/pictures/loadPicture.ts';
import { ImageType } from '../model/properties/enums.ts';
import { ImportingContext } from './importingContext.ts';
import type { PictureUploads, StoredPicture, UploadRefusal } from './pictureUploads.ts';

export interface PictureSaveAnswer {
  /** The photo editor can close. */
  readonly closes: boolean;
  /** Why the picture was not saved. The photo editor then shows this and stays open. */
  readonly problem?: string;
}

/** The edited picture. Photo editors of hosts may return its address instead. */
export type EditedPicture = Blob | string;

export type SavePicture = (picture: EditedPicture) => Promise<PictureSaveAnswer>;

export type SaveEdited = (id: string, picture: Blob) => Promise<PictureSaveAnswer>;

/** For photo editors of hosts that return an address. They don't wait for the save, and close at once when this returns true. */
type SaveAddress = (id: string, address: string) => boolean;

/** `id` is that of the page's `img` element with the picture. The photo editor calls `onClose` once, when it has closed. */
export type LaunchEditor<Saver = SaveEdited & SaveAddress> = (
  id: string,
  source: string,
  onSaver: Saver,
  onError: (text: string) => void,
  onClose: () => void,
) => boolean;

interface PictureEditingParts {
  activeMap(): MindMap | null;
  readonly uploads: PictureUploads;
  /** Opens the editor on the picture at this address; the map is blocked as long as it is open. */
  launch(source: string, save: SavePicture): void;
  beginProgress(kind: 'uploading' | 'downloading'): void;
  endProgress(): void;
  tell(paragraphs: readonly string[]): void;
}

/** A picture of the map, and how to replace it. */
interface EditedImage {
  readonly folder: UploadFolder;
  readonly image: PictureResource;
  replace(picture: StoredPicture, type: ImageType): void;
}

const FINDERS = new Map<string, (map: MindMap) => EditedImage | undefined>([
  ['images', findTopicImage],
  [
    'background',
    (map) => ({
      folder: 'background',
      image: map.backgroundImage,
      replace: ({ id }, type) => void new ImportingContext(map).background(id, type),
    }),
  ],
  [
    'foreground',
    (map) => ({
      folder: 'foreground',
      image: map.foregroundImage,
      replace: ({ id }, type) => void new ImportingContext(map).foreground(id, type),
    }),
  ],
]);

/** The image of the last selected topic that has one. */
function findTopicImage(map: MindMap): EditedImage | undefined {
  const topic = map.selectedTopics.findLast(({ imageId }) => !Guid.isEmpty(imageId.getValue()));
  const image = topic?.image;
  if (!topic || !image) return undefined;
  return {
    folder: 'images',
    image,
    replace({ id, width, height }, type) {
      if (!isAlive(topic)) return;
      // Keeps the scale of the picture: if a part was cut off, the rest stays as large as it was.
      const shown = topic.box.getImageRect()?.shrunkBy(ELEMENT_MARGIN);
      const scale = shown && image.picture ? shown.width / image.picture.naturalWidth : 1;
      const size = new Size(Math.round(width * scale), Math.round(height * scale));
      group(map, () => new ImportingContext(map).with(topic).image(id, type).imageSize(size));
    },
  };
}

export class PictureEditing {
  constructor(private readonly parts: PictureEditingParts) {}

  /** `folder` is "images" for the selected topics, "background" or "foreground". Does nothing if there is no picture. */
  async open(map: MindMap, folder = ''): Promise<void> {
    const edited = FINDERS.get(folder)?.(map);
    const source = edited && (edited.image.base64.getValue() || edited.image.getUrl());
    if (!source || !(await this.#loadPicture(edited.image)) || this.parts.activeMap() !== map) return;
    this.parts.launch(source, (picture) => this.#save(map, edited, picture));
  }

  async #loadPicture(image: PictureResource): Promise<boolean> {
    if (image.picture) return true;
    const { beginProgress, endProgress, tell } = this.parts;
    beginProgress('downloading');
    const picture = await pictureOf(image);
    endProgress();
    if (!picture) tell(['The picture could not be loaded.']);
    return picture !== undefined;
  }

  async #save(map: MindMap, edited: EditedImage, picture: EditedPicture): Promise<PictureSaveAnswer> {
    const stored = await this.#store(edited.folder, picture);
    if ('reason' in stored) return { closes: false, problem: `The picture is not saved. ${stored.reason}` };
    const isJpeg = picture instanceof Blob && picture.type === 'image/jpeg';
    // Another map may have been opened meanwhile.
    if (this.parts.activeMap() === map)
      edited.replace(stored, isJpeg ? ImageType.jpegImage : ImageType.pngImage);
    return { closes: true };
  }

  async #store(folder: UploadFolder, picture: EditedPicture): Promise<StoredPicture | UploadRefusal> {
    const { uploads, beginProgress, endProgress } = this.parts;
    beginProgress('uploading');
    try {
      return typeof picture === 'string'
        ? await uploads.postUrl(folder, picture)
        : await uploads.postBlob(folder, await encodeBlob(picture));
    } catch (error) {
      console.error(error);
      return { reason: 'It cannot be read.' };
    } finally {
      endProgress();
    }
  }
}
