import type { ValuesOf } from '../properties/fieldKinds.ts';
import {
  BOUNDARY_STYLE_FIELDS,
  MAP_STYLE_FIELDS,
  RELATIONSHIP_STYLE_FIELDS,
  STYLE_LIBRARY_FIELDS,
  TOPIC_STYLE_FIELDS,
} from '../properties/fields.ts';
import { child, listOf, membersOf } from './members.ts';
import { schemaOf } from './schema.ts';
import { type FontRecord, fontSchema } from './smallRecords.ts';

/** The look of the topics of one kind of branch at one depth. */
export interface TopicStyleRecord extends ValuesOf<typeof TOPIC_STYLE_FIELDS> {
  font?: FontRecord | undefined;
}

export const topicStyleSchema = schemaOf<TopicStyleRecord>('topicStyle', {
  ...membersOf(TOPIC_STYLE_FIELDS),
  font: child(fontSchema),
});

export interface BoundaryStyleRecord extends ValuesOf<typeof BOUNDARY_STYLE_FIELDS> {}

const boundaryStyleSchema = schemaOf<BoundaryStyleRecord>('boundaryStyle', membersOf(BOUNDARY_STYLE_FIELDS));

export interface RelationshipStyleRecord extends ValuesOf<typeof RELATIONSHIP_STYLE_FIELDS> {}

const relationshipStyleSchema = schemaOf<RelationshipStyleRecord>(
  'relationshipStyle',
  membersOf(RELATIONSHIP_STYLE_FIELDS),
);

export interface MapStyleRecord extends ValuesOf<typeof MAP_STYLE_FIELDS> {
  boundaryStyle?: BoundaryStyleRecord | undefined;
  relationshipStyle?: RelationshipStyleRecord | undefined;
  topicStyles: TopicStyleRecord[];
}

/** The plural is the element's name: a map holds one style under it, a library a list of them. */
export const mapStyleSchema = schemaOf<MapStyleRecord>('mapStyles', {
  ...membersOf(MAP_STYLE_FIELDS),
  boundaryStyle: child(boundaryStyleSchema),
  relationshipStyle: child(relationshipStyleSchema),
  topicStyles: listOf(topicStyleSchema),
});

export interface StyleLibraryRecord extends ValuesOf<typeof STYLE_LIBRARY_FIELDS> {
  mapStyles: MapStyleRecord[];
}

export const styleLibrarySchema = schemaOf<StyleLibraryRecord>('styleLibrary', {
  ...membersOf(STYLE_LIBRARY_FIELDS),
  mapStyles: listOf(mapStyleSchema),
});
