import type { Guid } from '../../foundation/guid.ts';
import type { ValuesOf } from '../properties/fieldKinds.ts';
import { MAP_FIELDS } from '../properties/fields.ts';
import {
  type BoundaryRecord,
  boundarySchema,
  type RelationshipRecord,
  relationshipSchema,
} from './lineRecords.ts';
import { publicLinks, publicNote } from './links.ts';
import { child, guidList, listOf, membersOf, text } from './members.ts';
import {
  type BackgroundImageRecord,
  backgroundImageSchema,
  type ForegroundImageRecord,
  foregroundImageSchema,
  type IconLibraryRecord,
  type ImageLibraryRecord,
  iconLibrarySchema,
  imageLibrarySchema,
  type MetaObjectRecord,
  metaObjSchema,
} from './pictureRecords.ts';
import { type PresentationRecord, viewPresentationSchema } from './presentationRecords.ts';
import { type Member, schemaOf } from './schema.ts';
import { type AttachmentRecord, attachmentSchema } from './smallRecords.ts';
import { type MapStyleRecord, mapStyleSchema } from './styleRecords.ts';
import { type TopicRecord, topicSchema } from './topicRecord.ts';

/** A whole map. Topics, relationships and boundaries stand in flat lists and name each other by identifier. */
export interface MapRecord extends ValuesOf<typeof MAP_FIELDS> {
  /** The notice with which a host gets the JSON, such as "OnCreateMap". */
  met?: string | undefined;
  typ: string;
  obj: string;
  /** The hosting service's own JSON about the map and its owner, kept as it came. */
  _metadata_?: string | undefined;
  backgroundImage?: BackgroundImageRecord | undefined;
  foregroundImage?: ForegroundImageRecord | undefined;
  mapIcons?: IconLibraryRecord | undefined;
  mapImages?: ImageLibraryRecord | undefined;
  mapStyles?: MapStyleRecord | undefined;
  _metaobj_?: MetaObjectRecord | undefined;
  attachments: AttachmentRecord[];
  viewPresentations: PresentationRecord[];
  boundaries: BoundaryRecord[];
  relationships: RelationshipRecord[];
  topics: TopicRecord[];
  /** Read, never written. */
  selection: Guid[];
}

/** Part of the envelope in which hosts expect the JSON: written, never read. */
function envelope<T>(initial: T): Member<T> {
  return { initial: () => initial, json: { write: (value) => value, read: () => initial } };
}

const readOnly: Member<Guid[]> = {
  ...guidList,
  json: { write: () => undefined, read: (json) => guidList.json?.read(json) ?? [] },
  element: { write: () => '', read: (parent, name) => guidList.element?.read(parent, name) ?? [] },
};

export const mapSchema = schemaOf<MapRecord>('mapDocument', {
  met: envelope<string | undefined>(undefined),
  typ: envelope(''),
  obj: envelope(''),
  ...membersOf(MAP_FIELDS),
  _metadata_: text,
  backgroundImage: child(backgroundImageSchema),
  foregroundImage: child(foregroundImageSchema),
  mapIcons: child(iconLibrarySchema),
  mapImages: child(imageLibrarySchema),
  mapStyles: child(mapStyleSchema),
  _metaobj_: child(metaObjSchema),
  attachments: listOf(attachmentSchema),
  viewPresentations: listOf(viewPresentationSchema),
  boundaries: listOf(boundarySchema),
  relationships: listOf(relationshipSchema),
  topics: listOf(topicSchema),
  selection: readOnly,
});

/**
 * The map as anybody may see it: without what the hosting service noted about its owner (names, mail addresses,
 * keys), without links that tell such things, and without the thumbnail, which travels beside a published page.
 */
export function publicCopy(map: MapRecord): MapRecord {
  const topics = map.topics.map((topic) => {
    const { link, note } = topic;
    return {
      ...topic,
      link: link && publicLinks(link),
      note: note && { ...note, html: publicNote(note.html), text: publicNote(note.text) },
    };
  });
  return { ...map, topics, _metadata_: undefined, _metaobj_: undefined };
}
