/** The built-in pictures: five sets that every map may use, handed in by the page as plain objects. */
import { Math2 } from '../../../foundation/geometry/numbers.ts';
import { GuidD } from '../../../foundation/guid.ts';
import type { Settings } from '../../../foundation/settings.ts';
import { EImageType } from '../../properties/enums.ts';
import type { LaterPictures } from '../../properties/library/laterPictures.ts';
import type { PictureLibraries } from '../../properties/library/libraries.ts';
import { imageExtension } from '../../properties/pictureTypes.ts';
import { iconPaths, imagePaths, linkIcons, linkImages, type PathOf } from '../../records/libraries.ts';
import {
  type DIcon,
  type DIconLibrary,
  type DImage,
  type DImageLibrary,
  iconLibrarySchema,
  imageLibrarySchema,
} from '../../records/pictureRecords.ts';
import { fromJson } from '../../records/schema.ts';
import type { PMapDocument } from '../map.ts';
import { PIcon, PImage } from './resources.ts';

type PictureRecord = DIcon | DImage;

/** For the page's panels. */
export interface PictureGroup {
  name: string;
  /** Identifier of the group; the empty one for pictures that are in no group. */
  value: string;
  items: { name: string; value: string; path: string }[];
}

interface Folder {
  guid?: GuidD | undefined;
  name?: string | undefined;
  ids: readonly GuidD[];
}

class PictureSet<R extends PictureRecord> {
  readonly byId: ReadonlyMap<GuidD, R>;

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
  grouped(root: string, thumbnailType?: EImageType): PictureGroup[] {
    const left = new Map(this.byId);
    const take = (id: GuidD) => {
      const picture = left.get(id);
      if (!picture) return [];
      left.delete(id);
      const path = `${root}thumbnails/${this.addressOf(picture, thumbnailType ?? picture.imageType)}`;
      return [{ name: picture.name ?? '', value: id, path }];
    };
    const groups = this.folders.map(({ name = '', guid = GuidD.empty, ids }) => {
      return { name, value: guid, items: ids.flatMap(take) };
    });
    groups.push({ name: 'Root', value: GuidD.empty, items: [...left.keys()].flatMap(take) });
    return groups.filter(({ items }) => items.length > 0);
  }
}

const randomOf = <T>(all: readonly T[]): T | undefined => all[Math2.randomLTInt(all.length)];

const idOf = ({ guid = GuidD.empty }: PictureRecord) => guid;

function iconSet(folder: string, data: unknown): PictureSet<DIcon> {
  const library: DIconLibrary = linkIcons(fromJson(iconLibrarySchema, data ?? {}));
  const folders = [...library.iconMarkers, ...library.iconGroups].map((f) => ({ ...f, ids: f.iconIds }));
  return new PictureSet(folder, library.icons, folders, iconPaths(library));
}

function imageSet(folder: string, data: unknown): PictureSet<DImage> {
  const library: DImageLibrary = linkImages(fromJson(imageLibrarySchema, data ?? {}));
  const folders = library.imageGroups.map((group) => ({ ...group, ids: group.imageIds }));
  return new PictureSet(folder, library.images, folders, imagePaths(library));
}

export class GlobalLibrary {
  private readonly images: PictureSet<DImage>;
  private readonly icons: PictureSet<DIcon>;
  private backgrounds: PictureSet<DImage>;
  /** The icons of two other programs, for maps that come from there. */
  private iconsMM: PictureSet<DIcon>;
  private iconsFM: PictureSet<DIcon>;

  /** A set that the page does not have is empty, unless `loadLater` gets it later. */
  constructor(
    private readonly page: { readonly [Name in keyof PictureLibraries]?: unknown },
    private readonly settings: Settings,
    private loadLater?: () => Promise<LaterPictures>,
  ) {
    this.images = imageSet('images', page.ovglobal_ImagesLibrary);
    this.backgrounds = imageSet('backgroundImages', page.ovglobal_BackgroundImagesLibrary);
    this.icons = iconSet('icons', page.ovglobal_IconsLibrary);
    this.iconsMM = iconSet('iconsmm', page.ovglobal_IconsMMLibrary);
    this.iconsFM = iconSet('iconsfm', page.ovglobal_IconsFMLibrary);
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
    const later = await this.loadLater?.();
    if (!later || this.isComplete) return;
    const sets = { ...later, ...this.page };
    this.iconsMM = iconSet('iconsmm', sets.ovglobal_IconsMMLibrary);
    this.iconsFM = iconSet('iconsfm', sets.ovglobal_IconsFMLibrary);
    this.backgrounds = imageSet('backgroundImages', sets.ovglobal_BackgroundImagesLibrary);
    this.loadLater = undefined;
  }

  /** The address of a built-in picture of any set. */
  addressOf(id: GuidD): string | undefined {
    for (const set of [this.images, this.backgrounds, this.icons, this.iconsMM, this.iconsFM]) {
      const picture = set.byId.get(id);
      if (picture) return this.settings.globalUri + set.addressOf(picture);
    }
    return undefined;
  }

  isTopicImage(id: GuidD): boolean {
    return this.images.byId.has(id);
  }

  /** These return a built-in picture as a resource of the map, or undefined when there is none. */
  icon(id: GuidD, map: PMapDocument): PIcon | undefined {
    return asIcon(this.icons.byId.get(id), map);
  }

  image(id: GuidD, map: PMapDocument): PImage | undefined {
    return asImage(this.images.byId.get(id), map);
  }

  background(id: GuidD, map: PMapDocument): PImage | undefined {
    return asImage(this.backgrounds.byId.get(id), map);
  }

  randomIcon(map: PMapDocument): PIcon | undefined {
    return asIcon(this.icons.random(), map);
  }

  randomImage(map: PMapDocument): PImage | undefined {
    return asImage(this.images.random(), map);
  }

  randomBackgroundImage(map: PMapDocument): PImage | undefined {
    return asImage(this.backgrounds.random(), map);
  }

  /** For hosts and other programs: one of the topic images and backgrounds. */
  randomIm(map: PMapDocument): PImage | undefined {
    return asImage(randomOf([...this.images.byId.values(), ...this.backgrounds.byId.values()]), map);
  }

  /** For hosts and other programs: one of the topic images, backgrounds and icons. */
  randomAny(map: PMapDocument): PImage | undefined {
    const sets = [this.images, this.backgrounds, this.icons];
    return asImage(randomOf(sets.flatMap(({ byId }) => [...byId.values()])), map);
  }

  someWebImage(map: PMapDocument): PImage {
    const guid = GuidD.create();
    const link = this.settings.sampleWebImageUrl;
    return new PImage(map, { guid, name: guid, link, imageType: EImageType.jpegImage });
  }

  /** Any picture by its identifier, built in or uploaded. */
  imageFromId(id: string, imageType: EImageType, map: PMapDocument): PImage {
    const guid = GuidD.from(id);
    return new PImage(map, { guid, name: guid, imageType });
  }

  /** For hosts that bring a picture of their own, known by its name. */
  imageWithName(name: string, imageType: EImageType, map: PMapDocument): PImage {
    return new PImage(map, { guid: GuidD.create(), name, imageType });
  }

  /** For hosts that bring a picture of their own, known by its address in the web. */
  imageWithLink(link: string, imageType: EImageType, map: PMapDocument): PImage {
    return new PImage(map, { guid: GuidD.create(), link, imageType });
  }

  /** For programs that put icons where images stand. */
  static convertToPImage(icon: PIcon): PImage {
    const { guid, name, imageType } = icon.getDB();
    return new PImage(icon.map, { guid, name, imageType, link: icon.link.getNullableValue() });
  }

  iconMMFromName(name: string, map: PMapDocument): PIcon | undefined {
    return asIcon(this.iconsMM.byName(name), map);
  }

  iconFMFromName(name: string, map: PMapDocument): PIcon | undefined {
    return asIcon(this.iconsFM.byName(name), map);
  }

  iconFMName(id: GuidD): string | undefined {
    return this.iconsFM.byId.get(id)?.name;
  }

  getGroupedImages(): PictureGroup[] {
    return this.images.grouped(this.settings.globalUri);
  }

  /** Empty until this set has been loaded, which the first call starts. Callers have to ask again then. */
  getGroupedBackgroundImages(): PictureGroup[] {
    if (!this.isComplete) this.complete().catch(console.error);
    return this.backgrounds.grouped(this.settings.globalUri, EImageType.pngImage);
  }

  getGroupedIcons(): PictureGroup[] {
    return this.icons.grouped(this.settings.globalUri);
  }
}

const asIcon = (record: DIcon | undefined, map: PMapDocument) => record && new PIcon(map, record);
const asImage = (record: DImage | undefined, map: PMapDocument) => record && new PImage(map, record);
