/** Libraries of icons and images, and the pictures of the map itself. A `base64` member holds a whole data URL. */
import { GuidD } from '../../foundation/guid.ts';
import type { ValuesOf } from '../properties/fieldKinds.ts';
import {
  GROUP_FIELDS,
  ICON_FIELDS,
  IMAGE_FIELDS,
  LIBRARY_FIELDS,
  MAP_IMAGE_FIELDS,
  META_OBJECT_FIELDS,
} from '../properties/fields.ts';
import { guid, guidList, listOf, membersOf, text, withDefault } from './members.ts';
import { schemaOf } from './schema.ts';

export interface DIcon extends ValuesOf<typeof ICON_FIELDS> {
  /** The marker that the icon belongs to; empty when it belongs to none. */
  markerGuiD: GuidD;
  markerName: string;
}

export const iconSchema = schemaOf<DIcon>('icon', {
  ...membersOf(ICON_FIELDS),
  markerGuiD: withDefault(guid, GuidD.empty),
  markerName: withDefault(text, ''),
});

/** Icons of which a topic carries at most one. */
export interface DIconMarker extends ValuesOf<typeof GROUP_FIELDS> {
  iconIds: GuidD[];
}

const iconMarkerSchema = schemaOf<DIconMarker>('iconMarker', {
  ...membersOf(GROUP_FIELDS),
  iconIds: guidList,
});

export interface DIconGroup extends ValuesOf<typeof GROUP_FIELDS> {
  iconIds: GuidD[];
  iconMarkerIds: GuidD[];
  subGroupIds: GuidD[];
}

const iconGroupSchema = schemaOf<DIconGroup>('iconGroup', {
  ...membersOf(GROUP_FIELDS),
  iconIds: guidList,
  iconMarkerIds: guidList,
  subGroupIds: guidList,
});

export interface DIconLibrary extends ValuesOf<typeof LIBRARY_FIELDS> {
  iconGroups: DIconGroup[];
  iconMarkers: DIconMarker[];
  icons: DIcon[];
}

export const iconLibrarySchema = schemaOf<DIconLibrary>('mapIcons', {
  ...membersOf(LIBRARY_FIELDS),
  iconGroups: listOf(iconGroupSchema),
  iconMarkers: listOf(iconMarkerSchema),
  icons: listOf(iconSchema),
});

export interface DImage extends ValuesOf<typeof IMAGE_FIELDS> {}

export const imageSchema = schemaOf<DImage>('image', membersOf(IMAGE_FIELDS));

export interface DImageGroup extends ValuesOf<typeof GROUP_FIELDS> {
  imageIds: GuidD[];
  subGroupIds: GuidD[];
}

const imageGroupSchema = schemaOf<DImageGroup>('imageGroup', {
  ...membersOf(GROUP_FIELDS),
  imageIds: guidList,
  subGroupIds: guidList,
});

export interface DImageLibrary extends ValuesOf<typeof LIBRARY_FIELDS> {
  imageGroups: DImageGroup[];
  images: DImage[];
}

export const imageLibrarySchema = schemaOf<DImageLibrary>('mapImages', {
  ...membersOf(LIBRARY_FIELDS),
  imageGroups: listOf(imageGroupSchema),
  images: listOf(imageSchema),
});

/** The empty identifier means that the map has no such picture. */
export interface DBackgroundImage extends ValuesOf<typeof MAP_IMAGE_FIELDS> {}
export interface DForegroundImage extends ValuesOf<typeof MAP_IMAGE_FIELDS> {}

export const backgroundImageSchema = schemaOf<DBackgroundImage>(
  'backgroundImage',
  membersOf(MAP_IMAGE_FIELDS),
);
export const foregroundImageSchema = schemaOf<DForegroundImage>(
  'foregroundImage',
  membersOf(MAP_IMAGE_FIELDS),
);

/** The map's thumbnail: `thumb64` is a PNG picture as bare Base64. */
export interface DMetaObj extends ValuesOf<typeof META_OBJECT_FIELDS> {}

export const metaObjSchema = schemaOf<DMetaObj>('_metaobj_', membersOf(META_OBJECT_FIELDS));
