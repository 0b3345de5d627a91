/** Libraries of icons and images, and the pictures of the map itself. A `base64` member holds a whole data URL. */
import { Guid } from '../../foundation/guid.ts';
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

export interface IconRecord extends ValuesOf<typeof ICON_FIELDS> {
  /** The marker that the icon belongs to; empty when it belongs to none. */
  markerGuiD: Guid;
  markerName: string;
}

export const iconSchema = schemaOf<IconRecord>('icon', {
  ...membersOf(ICON_FIELDS),
  markerGuiD: withDefault(guid, Guid.empty),
  markerName: withDefault(text, ''),
});

/** Icons of which a topic carries at most one. */
export interface IconMarkerRecord extends ValuesOf<typeof GROUP_FIELDS> {
  iconIds: Guid[];
}

const iconMarkerSchema = schemaOf<IconMarkerRecord>('iconMarker', {
  ...membersOf(GROUP_FIELDS),
  iconIds: guidList,
});

export interface IconGroupRecord extends ValuesOf<typeof GROUP_FIELDS> {
  iconIds: Guid[];
  iconMarkerIds: Guid[];
  subGroupIds: Guid[];
}

const iconGroupSchema = schemaOf<IconGroupRecord>('iconGroup', {
  ...membersOf(GROUP_FIELDS),
  iconIds: guidList,
  iconMarkerIds: guidList,
  subGroupIds: guidList,
});

export interface IconLibraryRecord extends ValuesOf<typeof LIBRARY_FIELDS> {
  iconGroups: IconGroupRecord[];
  iconMarkers: IconMarkerRecord[];
  icons: IconRecord[];
}

export const iconLibrarySchema = schemaOf<IconLibraryRecord>('mapIcons', {
  ...membersOf(LIBRARY_FIELDS),
  iconGroups: listOf(iconGroupSchema),
  iconMarkers: listOf(iconMarkerSchema),
  icons: listOf(iconSchema),
});

export interface ImageRecord extends ValuesOf<typeof IMAGE_FIELDS> {}

export const imageSchema = schemaOf<ImageRecord>('image', membersOf(IMAGE_FIELDS));

export interface ImageGroupRecord extends ValuesOf<typeof GROUP_FIELDS> {
  imageIds: Guid[];
  subGroupIds: Guid[];
}

const imageGroupSchema = schemaOf<ImageGroupRecord>('imageGroup', {
  ...membersOf(GROUP_FIELDS),
  imageIds: guidList,
  subGroupIds: guidList,
});

export interface ImageLibraryRecord extends ValuesOf<typeof LIBRARY_FIELDS> {
  imageGroups: ImageGroupRecord[];
  images: ImageRecord[];
}

export const imageLibrarySchema = schemaOf<ImageLibraryRecord>('mapImages', {
  ...membersOf(LIBRARY_FIELDS),
  imageGroups: listOf(imageGroupSchema),
  images: listOf(imageSchema),
});

/** The empty identifier means that the map has no such picture. */
export interface BackgroundImageRecord extends ValuesOf<typeof MAP_IMAGE_FIELDS> {}
export interface ForegroundImageRecord extends ValuesOf<typeof MAP_IMAGE_FIELDS> {}

export const backgroundImageSchema = schemaOf<BackgroundImageRecord>(
  'backgroundImage',
  membersOf(MAP_IMAGE_FIELDS),
);
export const foregroundImageSchema = schemaOf<ForegroundImageRecord>(
  'foregroundImage',
  membersOf(MAP_IMAGE_FIELDS),
);

/** The map's thumbnail: `thumb64` is a PNG picture as bare Base64. */
export interface MetaObjectRecord extends ValuesOf<typeof META_OBJECT_FIELDS> {}

export const metaObjSchema = schemaOf<MetaObjectRecord>('_metaobj_', membersOf(META_OBJECT_FIELDS));
