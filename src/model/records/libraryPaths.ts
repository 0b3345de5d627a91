/** For libraries of icons and images: finds the path of a picture, and removes references to what a library does not have. */
import { Guid } from '../../foundation/guid.ts';
import type { IconLibraryRecord, IconRecord, ImageLibraryRecord } from './pictureRecords.ts';

interface Folder {
  guid?: Guid | undefined;
  name?: string | undefined;
  subGroupIds: readonly Guid[];
}

/** Returns the path of a picture, with the outermost folder first. */
export type PathOf = (id: Guid, name: string | undefined) => string;

/** A picture or folder belongs to the first folder that lists it. */
function pathFinder<F extends Folder>(
  folders: readonly F[],
  picturesOf: (folder: F) => readonly Guid[],
): PathOf {
  const ofPicture = new Map<Guid, F>();
  const ofFolder = new Map<Guid, F>();
  const file = (ids: readonly Guid[], folder: F, index: Map<Guid, F>) => {
    for (const id of ids) if (!index.has(id)) index.set(id, folder);
  };
  for (const folder of folders) {
    if (!folder.guid) continue;
    file(picturesOf(folder), folder, ofPicture);
    file(folder.subGroupIds, folder, ofFolder);
  }
  return (id, name = '') => {
    const path = [name];
    const passed = new Set<F>();
    let folder = ofPicture.get(id);
    // Folders may list each other in a circle.
    while (folder?.guid && !passed.has(folder)) {
      path.unshift(folder.name ?? '');
      passed.add(folder);
      folder = Guid.isEmpty(folder.guid) ? undefined : ofFolder.get(folder.guid);
    }
    return path.join('/');
  };
}

export function iconPaths({ iconGroups }: Pick<IconLibraryRecord, 'iconGroups'>): PathOf {
  return pathFinder(iconGroups, (group) => group.iconIds);
}

export function imagePaths({ imageGroups }: Pick<ImageLibraryRecord, 'imageGroups'>): PathOf {
  return pathFinder(imageGroups, (group) => group.imageIds);
}

/** Returns a function that removes duplicates, and identifiers that none of the records has. */
function keeperOf(records: readonly { guid?: Guid | undefined }[]): (ids: readonly Guid[]) => Guid[] {
  const held = new Set(records.map(({ guid }) => guid));
  return (ids) => [...new Set(ids)].filter((id) => held.has(id));
}

/**
 * Prepares a stored or built-in library for use: groups and markers only refer to what the library has, and every icon of a
 * marker refers to that marker.
 */
export function linkIcons(library: IconLibraryRecord): IconLibraryRecord {
  const keepIcons = keeperOf(library.icons);
  const keepMarkers = keeperOf(library.iconMarkers);
  const keepGroups = keeperOf(library.iconGroups);
  const icons = library.icons.map((icon) => ({ ...icon }));
  const iconMarkers = library.iconMarkers.map((marker) => ({
    ...marker,
    iconIds: keepIcons(marker.iconIds),
  }));
  // Of icons with the same identifier the last one counts.
  const iconOf = new Map<Guid | undefined, IconRecord>(icons.map((icon) => [icon.guid, icon]));
  for (const { guid = Guid.empty, name = '', iconIds } of iconMarkers) {
    for (const id of iconIds) {
      const icon = iconOf.get(id);
      if (icon)
        Object.assign(icon, { markerGuiD: guid, markerName: name, markerOrder: icon.markerOrder ?? 0 });
    }
  }
  const iconGroups = library.iconGroups.map((group) => ({
    ...group,
    iconIds: keepIcons(group.iconIds),
    iconMarkerIds: keepMarkers(group.iconMarkerIds),
    subGroupIds: keepGroups(group.subGroupIds),
  }));
  return { ...library, icons, iconMarkers, iconGroups };
}

export function linkImages(library: ImageLibraryRecord): ImageLibraryRecord {
  const keepImages = keeperOf(library.images);
  const keepGroups = keeperOf(library.imageGroups);
  const imageGroups = library.imageGroups.map((group) => ({
    ...group,
    imageIds: keepImages(group.imageIds),
    subGroupIds: keepGroups(group.subGroupIds),
  }));
  return { ...library, imageGroups };
}
