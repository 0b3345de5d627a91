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
import { type DFont, fontSchema } from './smallRecords.ts';

/** The look of the topics of one kind of branch at one depth. */
export interface DTopicStyle extends ValuesOf<typeof TOPIC_STYLE_FIELDS> {
  font?: DFont | undefined;
}

export const topicStyleSchema = schemaOf<DTopicStyle>('topicStyle', {
  ...membersOf(TOPIC_STYLE_FIELDS),
  font: child(fontSchema),
});

export interface DBoundaryStyle extends ValuesOf<typeof BOUNDARY_STYLE_FIELDS> {}

const boundaryStyleSchema = schemaOf<DBoundaryStyle>('boundaryStyle', membersOf(BOUNDARY_STYLE_FIELDS));

export interface DRelationshipStyle extends ValuesOf<typeof RELATIONSHIP_STYLE_FIELDS> {}

const relationshipStyleSchema = schemaOf<DRelationshipStyle>(
  'relationshipStyle',
  membersOf(RELATIONSHIP_STYLE_FIELDS),
);

export interface DMapStyle extends ValuesOf<typeof MAP_STYLE_FIELDS> {
  boundaryStyle?: DBoundaryStyle | undefined;
  relationshipStyle?: DRelationshipStyle | undefined;
  topicStyles: DTopicStyle[];
}

/** The plural is the element's name: a map holds one style under it, a library a list of them. */
export const mapStyleSchema = schemaOf<DMapStyle>('mapStyles', {
  ...membersOf(MAP_STYLE_FIELDS),
  boundaryStyle: child(boundaryStyleSchema),
  relationshipStyle: child(relationshipStyleSchema),
  topicStyles: listOf(topicStyleSchema),
});

export interface DStyleLibrary extends ValuesOf<typeof STYLE_LIBRARY_FIELDS> {
  mapStyles: DMapStyle[];
}

export const styleLibrarySchema = schemaOf<DStyleLibrary>('styleLibrary', {
  ...membersOf(STYLE_LIBRARY_FIELDS),
  mapStyles: listOf(mapStyleSchema),
});
