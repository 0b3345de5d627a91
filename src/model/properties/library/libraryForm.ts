/**
 * The built-in picture libraries as plain objects, in the form that the page hands to the core.
 * The lists stand in `*.data.json`: one line for each picture, holding its identifier, its name and what else it has.
 * Stored maps point at these identifiers, so a line may be added but never changed.
 */

/** A picture's line: identifier, name (the identifier itself when left out), "jpg" or the place in its marker. */
type PictureLine = string;

interface GroupData {
  readonly guid: string;
  readonly name: string;
  readonly items?: readonly PictureLine[];
  readonly groups?: readonly string[];
}

interface LibraryData {
  readonly guid: string;
  readonly groups?: readonly GroupData[];
  readonly markers?: readonly GroupData[];
  /** Pictures that no group lists. */
  readonly loose: readonly PictureLine[];
}

export interface ImageLibrary {
  guid: string;
  imageGroups: { guid: string; name: string; imageIds?: string[] }[];
  images: { guid: string; imageType: number; name: string }[];
}

export interface IconLibrary {
  guid: string;
  iconGroups?: { guid: string; name: string; iconIds?: string[]; subGroupIds?: string[] }[];
  iconMarkers?: { guid: string; name: string; iconIds: string[] }[];
  icons: { guid: string; imageType: number; markerOrder?: number; name: string }[];
}

const PNG = 0;
const JPEG = 1;

const idOf = (line: PictureLine) => line.split(' ', 1)[0] ?? '';
const idsOf = (group: GroupData) => group.items?.map(idOf);
const linesOf = (groups: readonly GroupData[] = []) => groups.flatMap((group) => group.items ?? []);

export function toImageLibrary({ guid, groups = [], loose }: LibraryData): ImageLibrary {
  return {
    guid,
    imageGroups: groups.map((group) => {
      const imageIds = idsOf(group);
      return { guid: group.guid, name: group.name, ...(imageIds && { imageIds }) };
    }),
    images: [...loose, ...linesOf(groups)].map((line) => {
      const [id = '', name = id, type] = line.split(' ');
      return { guid: id, imageType: type === 'jpg' ? JPEG : PNG, name };
    }),
  };
}

export function toIconLibrary({ guid, groups, markers, loose }: LibraryData): IconLibrary {
  return {
    guid,
    ...(groups && {
      iconGroups: groups.map((group) => {
        const iconIds = idsOf(group);
        return {
          guid: group.guid,
          name: group.name,
          ...(iconIds && { iconIds }),
          ...(group.groups && { subGroupIds: [...group.groups] }),
        };
      }),
    }),
    ...(markers && {
      iconMarkers: markers.map((marker) => ({
        guid: marker.guid,
        name: marker.name,
        iconIds: idsOf(marker) ?? [],
      })),
    }),
    icons: [...linesOf(markers), ...linesOf(groups), ...loose].map((line) => {
      const [id = '', name = id, order] = line.split(' ');
      return { guid: id, imageType: PNG, ...(order && { markerOrder: Number(order) }), name };
    }),
  };
}
