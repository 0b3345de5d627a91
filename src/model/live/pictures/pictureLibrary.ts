/** The built-in pictures: five sets that every map may use, handed in by the page as plain objects. */
import { randomBelow } from '../../../foundation/geometry/numbers.ts';
import { Guid } from '../../../foundation/guid.ts';
import type { Settings } from '../../../foundation/settings.ts';
import { ImageType } from '../../properties/enums.ts';
import type { LaterPictures } from '../../properties/library/laterPictures.ts';
import type { PictureLibraries } from '../../properties/library/libraries.ts';
import { imageExtension } from '../../properties/pictureTypes.ts';
import { iconPaths, imagePaths, linkIcons, linkImages, type PathOf } from '../../records/libraryPaths.ts';
import {
  type IconLibraryRecord,
  type IconRecord,
  type ImageLibraryRecord,
  type ImageRecord,
  iconLibrarySchema,
  imageLibrarySchema,
} from '../../records/pictureRecords.ts';
import { fromJson } from '../../records/schema.ts';
import type { MindMap } from '../map.ts';
import { IconResource, ImageResource } from './resources.ts';

type PictureRecord = IconRecord | ImageRecord;

/** For the page's panels. */
export interface PictureGroup {
  name: string;
  /** Identifier of the group; the empty one for pictures that are in no group. */
  value: string;
  items: { name: string; value: string; path: string }[];
}

interface Folder {
  guid?: Guid | undefined;
  name?: string | undefined;
  ids: readonly Guid[];
}

class PictureSet<R extends PictureRecord> {
  readonly byId: ReadonlyMap<Guid, R>;

  constructor(
    /** The folder of the set below the one of all built-in pictures. */
    private readonly folder: string,
    private readonly pictures: readonly R[],
    /** Markers and groups; each picture is listed in the first that has it. */
    private readonly folders: readonly Folder[],
    private readonly pathOf: PathOf,
  ) {
    this.byId = new Map(pictures.map((picture) => [idOf(picture), picture]));
  }

  addressOf(picture: PictureRecord, type = picture.imageType): string {
    return `${this.folder}/${this.pathOf(idOf(picture), picture.name)}${imageExtension(type)}`;
  }

  byName(name: string): R | undefined {
    return this.pictures.find((picture) => picture.name === name);
  }

  random(): R | undefined {
    return randomOf([...this.byId.values()]);
  }

  /** `thumbnailType` is the type of all thumbnails, where they don't have that of their pictures. */
  grouped(root: string, thumbnailType?: ImageType): PictureGroup[] {
    const remaining = new Map(this.byId);
    const take = (id: Guid) => {
      const picture = remaining.get(id);
      if (!picture) return [];
      remaining.delete(id);
      const path = `${root}thumbnails/${this.addressOf(picture, thumbnailType ?? picture.imageType)}`;
      return [{ name: picture.name ?? '', value: id, path }];
    };
    const groups = this.folders.map(({ name = '', guid = Guid.empty, ids }) => {
      return { name, value: guid, items: ids.flatMap(take) };
    });
    groups.push({ name: 'Root', value: Guid.empty, items: [...remaining.keys()].flatMap(take) });
    return groups.filter(({ items }) => items.length > 0);
  }
}

const randomOf = <T>(all: readonly T[]): T | undefined => all[randomBelow(all.length)];

const idOf = ({ guid = Guid.empty }: PictureRecord) => guid;

function iconSet(folder: string, data: unknown): PictureSet<IconRecord> {
  const library: IconLibraryRecord = linkIcons(fromJson(iconLibrarySchema, data ?? {}));
  const folders = [...library.iconMarkers, ...library.iconGroups].map((f) => ({ ...f, ids: f.iconIds }));
  return new PictureSet(folder, library.icons, folders, iconPaths(library));
}

function imageSet(folder: string, data: unknown): PictureSet<ImageRecord> {
  const library: ImageLibraryRecord = linkImages(fromJson(imageLibrarySchema, data ?? {}));
  const folders = library.imageGroups.map((group) => ({ ...group, ids: group.imageIds }));
  return new PictureSet(folder, library.images, folders, imagePaths(library));
}

export class GlobalLibrary {
  readonly #images: PictureSet<ImageRecord>;
  readonly #icons: PictureSet<IconRecord>;
  #backgrounds: PictureSet<ImageRecord>;
  /** The icons of two other programs, for maps that come from there. */
  #mindMasterIcons: PictureSet<IconRecord>;
  #freeMindIcons: PictureSet<IconRecord>;

  /** A set that the page does not have is empty, unless `loadLater` gets it later. */
  constructor(
    private readonly page: { readonly [Name in keyof PictureLibraries]?: unknown },
    private readonly settings: Settings,
    private loadLater?: () => Promise<LaterPictures>,
  ) {
    this.#images = imageSet('images', page.ovglobal_ImagesLibrary);
    this.#backgrounds = imageSet('backgroundImages', page.ovglobal_BackgroundImagesLibrary);
    this.#icons = iconSet('icons', page.ovglobal_IconsLibrary);
    this.#mindMasterIcons = iconSet('iconsmm', page.ovglobal_IconsMMLibrary);
    this.#freeMindIcons = iconSet('iconsfm', page.ovglobal_IconsFMLibrary);
    const { ovglobal_IconsMMLibrary, ovglobal_IconsFMLibrary, ovglobal_BackgroundImagesLibrary } = page;
    if (ovglobal_IconsMMLibrary && ovglobal_IconsFMLibrary && ovglobal_BackgroundImagesLibrary)
      this.loadLater = undefined;
  }

  /** False until the sets that few maps need have been loaded. */
  get isComplete(): boolean {
    return this.loadLater === undefined;
  }

  /** Loads the sets that few maps need. Rejects when that fails, and the next call tries again. */
  async complete(): Promise<void> {
    const laterSets = await this.loadLater?.();
    if (!laterSets || this.isComplete) return;
    const sets = { ...laterSets, ...this.page };
    this.#mindMasterIcons = iconSet('iconsmm', sets.ovglobal_IconsMMLibrary);
    this.#freeMindIcons = iconSet('iconsfm', sets.ovglobal_IconsFMLibrary);
    this.#backgrounds = imageSet('backgroundImages', sets.ovglobal_BackgroundImagesLibrary);
    this.loadLater = undefined;
  }

  /** The address of a built-in picture of any set. */
  addressOf(id: Guid): string | undefined {
    for (const set of [
      this.#images,
      this.#backgrounds,
      this.#icons,
      this.#mindMasterIcons,
      this.#freeMindIcons,
    ]) {
      const picture = set.byId.get(id);
      if (picture) return this.settings.globalUri + set.addressOf(picture);
    }
    return undefined;
  }

  isTopicImage(id: Guid): boolean {
    return this.#images.byId.has(id);
  }

  /** The built-in icon as a resource of the map; undefined when there is none. */
  icon(id: Guid, map: MindMap): IconResource | undefined {
    return asIcon(this.#icons.byId.get(id), map);
  }

  image(id: Guid, map: MindMap): ImageResource | undefined {
    return asImage(this.#images.byId.get(id), map);
  }

  background(id: Guid, map: MindMap): ImageResource | undefined {
    return asImage(this.#backgrounds.byId.get(id), map);
  }

  randomIcon(map: MindMap): IconResource | undefined {
    return asIcon(this.#icons.random(), map);
  }

  randomImage(map: MindMap): ImageResource | undefined {
    return asImage(this.#images.random(), map);
  }

  randomBackgroundImage(map: MindMap): ImageResource | undefined {
    return asImage(this.#backgrounds.random(), map);
  }

  /** One of the topic images and backgrounds. */
  randomOfAllImages(map: MindMap): ImageResource | undefined {
    return asImage(randomOf([...this.#images.byId.values(), ...this.#backgrounds.byId.values()]), map);
  }

  /** One of the topic images, backgrounds and icons. */
  randomPicture(map: MindMap): ImageResource | undefined {
    const sets = [this.#images, this.#backgrounds, this.#icons];
    return asImage(randomOf(sets.flatMap(({ byId }) => [...byId.values()])), map);
  }

  randomWebImage(map: MindMap): ImageResource {
    const guid = Guid.create();
    const link = this.settings.sampleWebImageUrl;
    return new ImageResource(map, { guid, name: guid, link, imageType: ImageType.jpegImage });
  }

  /** Any picture by its identifier, built in or uploaded. */
  imageFromId(id: string, imageType: ImageType, map: MindMap): ImageResource {
    const guid = Guid.from(id);
    return new ImageResource(map, { guid, name: guid, imageType });
  }

  /** A picture by its name. */
  imageWithName(name: string, imageType: ImageType, map: MindMap): ImageResource {
    return new ImageResource(map, { guid: Guid.create(), name, imageType });
  }

  /** A picture by its address in the web. */
  imageWithLink(link: string, imageType: ImageType, map: MindMap): ImageResource {
    return new ImageResource(map, { guid: Guid.create(), link, imageType });
  }

  static imageFromIcon(icon: IconResource): ImageResource {
    const { guid, name, imageType } = icon.toRecord();
    return new ImageResource(icon.map, { guid, name, imageType, link: icon.link.getUserValue() });
  }

  mindMasterIcon(name: string, map: MindMap): IconResource | undefined {
    return asIcon(this.#mindMasterIcons.byName(name), map);
  }

  freeMindIcon(name: string, map: MindMap): IconResource | undefined {
    return asIcon(this.#freeMindIcons.byName(name), map);
  }

  freeMindIconName(id: Guid): string | undefined {
    return this.#freeMindIcons.byId.get(id)?.name;
  }

  getGroupedImages(): PictureGroup[] {
    return this.#images.grouped(this.settings.globalUri);
  }

  /** Empty until this set has been loaded, which the first call starts. Callers have to ask again then. */
  getGroupedBackgroundImages(): PictureGroup[] {
    if (!this.isComplete) this.complete().catch(console.error);
    return this.#backgrounds.grouped(this.settings.globalUri, ImageType.pngImage);
  }

  getGroupedIcons(): PictureGroup[] {
    return this.#icons.grouped(this.settings.globalUri);
  }
}

const asIcon = (record: IconRecord | undefined, map: MindMap) => record && new IconResource(map, record);
const asImage = (record: ImageRecord | undefined, map: MindMap) => record && new ImageResource(map, record);
