/** The pictures of a map, and the libraries in which it keeps those that its topics have used. */
import type { UploadFolder } from '../../../foundation/browser/uploadAddress.ts';
import { GuidD } from '../../../foundation/guid.ts';
import type { Alpha } from '../../../presentation/liveliness/fades.ts';
import {
  ATTACHMENT_FIELDS,
  ICON_FIELDS,
  IMAGE_FIELDS,
  LIBRARY_FIELDS,
  MAP_IMAGE_FIELDS,
  META_OBJECT_FIELDS,
} from '../../properties/fields.ts';
import { iconPaths, imagePaths, linkIcons, linkImages, type PathOf } from '../../records/libraries.ts';
import type {
  DBackgroundImage,
  DIcon,
  DIconLibrary,
  DImage,
  DImageLibrary,
  DMetaObj,
} from '../../records/pictureRecords.ts';
import type { IImage } from '../item.ts';
import type { PMapDocument } from '../map.ts';
import type { Picture } from '../ports.ts';
import { storedItem } from '../storedItem.ts';
import { pictureAddress } from './addresses.ts';

/** Returns the picture itself as a `data:` address, for maps that are to show it without the hosting service. */
export type DataOf = (image: IImage) => string | undefined;

const addresses = new WeakMap<IImage, string>();

/** Caches the address of a picture as soon as all built-in sets are loaded. Before that, it may turn out to be in one of them. */
function addressFor(image: IImage, folder: UploadFolder, path: () => string): string {
  const known = addresses.get(image);
  if (known !== undefined) return known;
  const address = pictureAddress(image, folder, path);
  if (image.map.ports.library.isComplete) addresses.set(image, address);
  return address;
}

const embedded = (image: IImage, dataOf: DataOf | undefined): { base64?: string | undefined } =>
  dataOf ? { base64: image.base64.getValue() || dataOf(image) } : {};

/** An icon. The topics that show one have a copy each. */
export class PIcon extends storedItem(ICON_FIELDS) implements IImage {
  picture: Picture | undefined;
  /** While the icon comes or goes, the first one is the part of its picture that shows, from 0 to 1. */
  readonly gammas: Alpha[] = [null];
  /** The marker that the icon belongs to: a topic shows one icon of each marker. */
  readonly markerGuiD: GuidD;
  readonly markerName: string;

  constructor(
    override readonly map: PMapDocument,
    record?: Partial<DIcon>,
  ) {
    super(map, record);
    this.markerGuiD = record?.markerGuiD ?? GuidD.empty;
    this.markerName = record?.markerName ?? '';
  }

  getUrlForResource(): string {
    return addressFor(this, 'icons', () => this.map.mapIcons.getIconPath(this.guID, this.name.getValue()));
  }

  override getDB(dataOf?: DataOf): DIcon {
    const { markerGuiD, markerName } = this;
    return { ...super.getDB(), markerGuiD, markerName, ...embedded(this, dataOf) };
  }

  clone(): PIcon {
    return new PIcon(this.map, this.getDB());
  }
}

/** A topic's image. All topics that show it share one. */
export class PImage extends storedItem(IMAGE_FIELDS) implements IImage {
  picture: Picture | undefined;

  constructor(
    override readonly map: PMapDocument,
    record?: DImage,
  ) {
    super(map, record);
  }

  getUrlForResource(): string {
    return addressFor(this, 'images', () => imagePathOf(this));
  }

  override getDB(dataOf?: DataOf): DImage {
    return { ...super.getDB(), ...embedded(this, dataOf) };
  }
}

const imagePathOf = ({ map, guID, name }: IImage) => map.mapImages.getImagePath(guID, name.getValue());

/** The small picture of the whole map that came with it, for hosts and other programs. A map that is stored gets a new one. */
export class PMetaObj extends storedItem(META_OBJECT_FIELDS) {
  override getDB(drawThumbnail?: () => string | undefined): DMetaObj {
    return { thumb64: drawThumbnail?.() };
  }
}

/** One of the two pictures behind the map. Another picture is another object. */
abstract class MapImage extends storedItem(MAP_IMAGE_FIELDS) implements IImage {
  protected abstract readonly folder: UploadFolder;
  picture: Picture | undefined;

  constructor(
    override readonly map: PMapDocument,
    record: DBackgroundImage = { guid: GuidD.empty },
  ) {
    super(map, record);
  }

  get hasImage(): boolean {
    return !GuidD.isEmpty(this.guID);
  }

  getUrlForResource(): string {
    return addressFor(this, this.folder, () => imagePathOf(this));
  }

  override getDB(dataOf?: DataOf): DBackgroundImage {
    return { ...super.getDB(), ...embedded(this, dataOf) };
  }
}

export class PBackgroundImage extends MapImage {
  protected readonly folder = 'background';
}

/** Lies over the background, and behind everything else. */
export class PForegroundImage extends MapImage {
  protected readonly folder = 'foreground';
}

/** Something that topics refer to. The editor only stores it again. */
export class PAttachment extends storedItem(ATTACHMENT_FIELDS) {}

const NOTHING = { guid: GuidD.empty, name: GuidD.empty };

/** Chosen to take a topic's image away. */
export const noImage = (map: PMapDocument) => new PImage(map, NOTHING);
export const noIcon = (map: PMapDocument) => new PIcon(map, NOTHING);
const isSome = ({ guID }: PImage): boolean => !GuidD.isEmpty(guID);

/** All icons that topics of the map have carried; it only grows. */
export class PIconLibrary extends storedItem(LIBRARY_FIELDS) {
  readonly icons: PIcon[];
  readonly dictIcons: Map<GuidD, PIcon>;
  readonly getIconPath: PathOf;
  /** Folders of icons, and sets of which a topic shows one: for hosts and other programs. */
  readonly iconGroups: DIconLibrary['iconGroups'];
  readonly iconMarkers: DIconLibrary['iconMarkers'];
  /** The icons added since the map was opened, by address. */
  private readonly usedDictIcons = new Map<string, PIcon>();

  constructor(
    override readonly map: PMapDocument,
    record?: DIconLibrary,
  ) {
    super(map, record);
    const { icons, iconGroups, iconMarkers } = linkIcons(
      record ?? { icons: [], iconGroups: [], iconMarkers: [] },
    );
    this.icons = icons.map((icon) => new PIcon(map, icon));
    this.dictIcons = new Map(this.icons.map((icon) => [icon.guID, icon]));
    this.iconGroups = iconGroups;
    this.iconMarkers = iconMarkers;
    this.getIconPath = iconPaths(this);
  }

  /** The library's own entry for an icon: one for each address. */
  addIcon(icon: PIcon): PIcon {
    const address = icon.getUrlForResource();
    const known = this.usedDictIcons.get(address) ?? this.dictIcons.get(icon.guID);
    if (known) return known;
    return this.enter(address, new PIcon(this.map, { ...icon.getDB(), name: icon.guID }));
  }

  private enter(address: string, icon: PIcon): PIcon {
    this.icons.push(icon);
    this.dictIcons.set(icon.guID, icon);
    this.usedDictIcons.set(address, icon);
    return icon;
  }

  /** Adds an entry from another user's copy of the map. It keeps its identifier. */
  takeIcon(record: DIcon): void {
    const icon = new PIcon(this.map, record);
    if (!this.dictIcons.has(icon.guID)) this.enter(icon.getUrlForResource(), icon);
  }

  override getDB(dataOf?: DataOf): DIconLibrary {
    const { iconGroups, iconMarkers } = this;
    const icons = this.icons.map((icon) => icon.getDB(dataOf));
    return { ...super.getDB(), iconGroups, iconMarkers, icons };
  }
}

/** All images that the map and its topics have shown; it only grows. */
export class PImageLibrary extends storedItem(LIBRARY_FIELDS) {
  readonly images: PImage[];
  readonly dictImages: Map<GuidD, PImage>;
  readonly getImagePath: PathOf;
  /** What is chosen to take an image away. It is no entry, and is never stored. */
  private readonly none: PImage;
  /** Folders of images: for hosts and other programs. */
  readonly imageGroups: DImageLibrary['imageGroups'];
  private usedDictImages: Map<string, PImage> | undefined;

  constructor(
    override readonly map: PMapDocument,
    record?: DImageLibrary,
  ) {
    super(map, record);
    const { images, imageGroups } = linkImages(record ?? { images: [], imageGroups: [] });
    this.none = noImage(map);
    // Maps of earlier versions hold an entry for it.
    this.images = images.map((image) => new PImage(map, image)).filter(isSome);
    this.dictImages = new Map(this.images.map((image) => [image.guID, image]));
    this.imageGroups = imageGroups;
    this.getImagePath = imagePaths(this);
  }

  /** The library's own entry for an image: one for each address. */
  addImage(image: PImage): PImage {
    if (!isSome(image)) return this.none;
    // Made when first needed, since addresses depend on the map that the library belongs to.
    this.usedDictImages ??= new Map(this.images.map((entry) => [entry.getUrlForResource(), entry]));
    const address = image.getUrlForResource();
    const known = this.usedDictImages.get(address) ?? this.dictImages.get(image.guID);
    if (known) return known;
    return this.enter(address, new PImage(this.map, { ...image.getDB(), name: image.guID }));
  }

  private enter(address: string, image: PImage): PImage {
    this.images.push(image);
    this.dictImages.set(image.guID, image);
    this.usedDictImages?.set(address, image);
    return image;
  }

  /** Adds an entry from another user's copy of the map. It keeps its identifier. */
  takeImage(record: DImage): void {
    const image = new PImage(this.map, record);
    if (isSome(image) && !this.dictImages.has(image.guID)) this.enter(image.getUrlForResource(), image);
  }

  /** An image that the library lacks counts as none. */
  getImageByID(id: GuidD): PImage {
    return this.dictImages.get(id) ?? noImage(this.map);
  }

  override getDB(dataOf?: DataOf): DImageLibrary {
    return {
      ...super.getDB(),
      imageGroups: this.imageGroups,
      images: this.images.map((image) => image.getDB(dataOf)),
    };
  }
}
