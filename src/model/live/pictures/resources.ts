/** The pictures of a map, and the libraries in which it keeps those that its topics have used. */

import type { Opacity } from '../../../animation/fades.ts';
import type { UploadFolder } from '../../../foundation/browser/uploadAddress.ts';
import { Guid } from '../../../foundation/guid.ts';
import {
  ATTACHMENT_FIELDS,
  ICON_FIELDS,
  IMAGE_FIELDS,
  LIBRARY_FIELDS,
  MAP_IMAGE_FIELDS,
  META_OBJECT_FIELDS,
} from '../../properties/fields.ts';
import { iconPaths, imagePaths, linkIcons, linkImages, type PathOf } from '../../records/libraryPaths.ts';
import type {
  BackgroundImageRecord,
  IconLibraryRecord,
  IconRecord,
  ImageLibraryRecord,
  ImageRecord,
  MetaObjectRecord,
} from '../../records/pictureRecords.ts';
import type { PictureResource } from '../item.ts';
import type { MindMap } from '../map.ts';
import type { Picture } from '../ports.ts';
import { storedItem } from '../storedItem.ts';
import { pictureAddress } from './addresses.ts';

/** Returns the picture itself as a `data:` address, for maps that are to show it without the hosting service. */
export type DataOf = (image: PictureResource) => string | undefined;

const addresses = new WeakMap<PictureResource, string>();

/** Caches the address of a picture as soon as all built-in sets are loaded. Before that, it may turn out to be in one of them. */
function addressFor(image: PictureResource, folder: UploadFolder, path: () => string): string {
  const known = addresses.get(image);
  if (known !== undefined) return known;
  const address = pictureAddress(image, folder, path);
  if (image.map.ports.library.isComplete) addresses.set(image, address);
  return address;
}

const embedded = (image: PictureResource, dataOf: DataOf | undefined): { base64?: string | undefined } =>
  dataOf ? { base64: image.base64.getValue() || dataOf(image) } : {};

/** An icon. The topics that show one have a copy each. */
export class IconResource extends storedItem(ICON_FIELDS) implements PictureResource {
  picture: Picture | undefined;
  /** While the icon comes or goes, the first one is the part of its picture that shows, from 0 to 1. */
  readonly visibleParts: Opacity[] = [null];
  /** The marker that the icon belongs to: a topic shows one icon of each marker. */
  readonly markerGuiD: Guid;
  readonly markerName: string;

  constructor(
    override readonly map: MindMap,
    record?: Partial<IconRecord>,
  ) {
    super(map, record);
    this.markerGuiD = record?.markerGuiD ?? Guid.empty;
    this.markerName = record?.markerName ?? '';
  }

  getUrl(): string {
    return addressFor(this, 'icons', () => this.map.mapIcons.getIconPath(this.id, this.name.getValue()));
  }

  override toRecord(dataOf?: DataOf): IconRecord {
    const { markerGuiD, markerName } = this;
    return { ...super.toRecord(), markerGuiD, markerName, ...embedded(this, dataOf) };
  }

  clone(): IconResource {
    return new IconResource(this.map, this.toRecord());
  }
}

/** A topic's image. All topics that show it share one. */
export class ImageResource extends storedItem(IMAGE_FIELDS) implements PictureResource {
  picture: Picture | undefined;

  constructor(
    override readonly map: MindMap,
    record?: ImageRecord,
  ) {
    super(map, record);
  }

  getUrl(): string {
    return addressFor(this, 'images', () => imagePathOf(this));
  }

  override toRecord(dataOf?: DataOf): ImageRecord {
    return { ...super.toRecord(), ...embedded(this, dataOf) };
  }
}

const imagePathOf = ({ map, id, name }: PictureResource) => map.mapImages.getImagePath(id, name.getValue());

/** The small picture of the whole map that came with it. A map that is stored gets a new one. */
export class MetaObject extends storedItem(META_OBJECT_FIELDS) {
  override toRecord(drawThumbnail?: () => string | undefined): MetaObjectRecord {
    return { thumb64: drawThumbnail?.() };
  }
}

/** One of the two pictures behind the map. Another picture is another object. */
abstract class MapLayerImage extends storedItem(MAP_IMAGE_FIELDS) implements PictureResource {
  protected abstract readonly folder: UploadFolder;
  picture: Picture | undefined;

  constructor(
    override readonly map: MindMap,
    record: BackgroundImageRecord = { guid: Guid.empty },
  ) {
    super(map, record);
  }

  get hasImage(): boolean {
    return !Guid.isEmpty(this.id);
  }

  getUrl(): string {
    return addressFor(this, this.folder, () => imagePathOf(this));
  }

  override toRecord(dataOf?: DataOf): BackgroundImageRecord {
    return { ...super.toRecord(), ...embedded(this, dataOf) };
  }
}

export class BackgroundImage extends MapLayerImage {
  protected readonly folder = 'background';
}

/** Lies over the background, and behind everything else. */
export class ForegroundImage extends MapLayerImage {
  protected readonly folder = 'foreground';
}

/** Something that topics refer to. The editor only stores it again. */
export class Attachment extends storedItem(ATTACHMENT_FIELDS) {}

const NOTHING = { guid: Guid.empty, name: Guid.empty };

/** Chosen to take a topic's image away. */
export const noImage = (map: MindMap) => new ImageResource(map, NOTHING);
export const noIcon = (map: MindMap) => new IconResource(map, NOTHING);
const isSome = ({ id }: ImageResource): boolean => !Guid.isEmpty(id);

/** All icons that topics of the map have carried; it only grows. */
export class MapIcons extends storedItem(LIBRARY_FIELDS) {
  readonly icons: IconResource[];
  readonly iconsById: Map<Guid, IconResource>;
  readonly getIconPath: PathOf;
  /** Folders of icons, and sets of which a topic shows one. */
  readonly iconGroups: IconLibraryRecord['iconGroups'];
  readonly iconMarkers: IconLibraryRecord['iconMarkers'];
  /** The icons added since the map was opened, by address. */
  readonly #iconsByAddress = new Map<string, IconResource>();

  constructor(
    override readonly map: MindMap,
    record?: IconLibraryRecord,
  ) {
    super(map, record);
    const { icons, iconGroups, iconMarkers } = linkIcons(
      record ?? { icons: [], iconGroups: [], iconMarkers: [] },
    );
    this.icons = icons.map((icon) => new IconResource(map, icon));
    this.iconsById = new Map(this.icons.map((icon) => [icon.id, icon]));
    this.iconGroups = iconGroups;
    this.iconMarkers = iconMarkers;
    this.getIconPath = iconPaths(this);
  }

  /** The library's own entry for an icon: one for each address. */
  addIcon(icon: IconResource): IconResource {
    const address = icon.getUrl();
    const known = this.#iconsByAddress.get(address) ?? this.iconsById.get(icon.id);
    if (known) return known;
    return this.#register(address, new IconResource(this.map, { ...icon.toRecord(), name: icon.id }));
  }

  #register(address: string, icon: IconResource): IconResource {
    this.icons.push(icon);
    this.iconsById.set(icon.id, icon);
    this.#iconsByAddress.set(address, icon);
    return icon;
  }

  /** Adds an entry from another user's copy of the map. It keeps its identifier. */
  addRecord(record: IconRecord): void {
    const icon = new IconResource(this.map, record);
    if (!this.iconsById.has(icon.id)) this.#register(icon.getUrl(), icon);
  }

  override toRecord(dataOf?: DataOf): IconLibraryRecord {
    const { iconGroups, iconMarkers } = this;
    const icons = this.icons.map((icon) => icon.toRecord(dataOf));
    return { ...super.toRecord(), iconGroups, iconMarkers, icons };
  }
}

/** All images that the map and its topics have shown; it only grows. */
export class MapImages extends storedItem(LIBRARY_FIELDS) {
  readonly images: ImageResource[];
  readonly imagesById: Map<Guid, ImageResource>;
  readonly getImagePath: PathOf;
  /** What is chosen to take an image away. It is no entry, and is never stored. */
  readonly #none: ImageResource;
  readonly imageGroups: ImageLibraryRecord['imageGroups'];
  #imagesByAddress: Map<string, ImageResource> | undefined;

  constructor(
    override readonly map: MindMap,
    record?: ImageLibraryRecord,
  ) {
    super(map, record);
    const { images, imageGroups } = linkImages(record ?? { images: [], imageGroups: [] });
    this.#none = noImage(map);
    // Other programs store an entry for it.
    this.images = images.map((image) => new ImageResource(map, image)).filter(isSome);
    this.imagesById = new Map(this.images.map((image) => [image.id, image]));
    this.imageGroups = imageGroups;
    this.getImagePath = imagePaths(this);
  }

  /** The library's own entry for an image: one for each address. */
  addImage(image: ImageResource): ImageResource {
    if (!isSome(image)) return this.#none;
    // Made when first needed, since addresses depend on the map that the library belongs to.
    this.#imagesByAddress ??= new Map(this.images.map((entry) => [entry.getUrl(), entry]));
    const address = image.getUrl();
    const known = this.#imagesByAddress.get(address) ?? this.imagesById.get(image.id);
    if (known) return known;
    return this.#register(address, new ImageResource(this.map, { ...image.toRecord(), name: image.id }));
  }

  #register(address: string, image: ImageResource): ImageResource {
    this.images.push(image);
    this.imagesById.set(image.id, image);
    this.#imagesByAddress?.set(address, image);
    return image;
  }

  /** Adds an entry from another user's copy of the map. It keeps its identifier. */
  addRecord(record: ImageRecord): void {
    const image = new ImageResource(this.map, record);
    if (isSome(image) && !this.imagesById.has(image.id)) this.#register(image.getUrl(), image);
  }

  /** An image that the library lacks counts as none. */
  getImage(id: Guid): ImageResource {
    return this.imagesById.get(id) ?? noImage(this.map);
  }

  override toRecord(dataOf?: DataOf): ImageLibraryRecord {
    return {
      ...super.toRecord(),
      imageGroups: this.imageGroups,
      images: this.images.map((image) => image.toRecord(dataOf)),
    };
  }
}
