/** Relationships with their labels, and boundaries. */
import { Guid } from '../../foundation/guid.ts';
import type { ValuesOf } from '../properties/fieldKinds.ts';
import { BOUNDARY_FIELDS, RELATIONSHIP_FIELDS, TEXT_NODE_FIELDS } from '../properties/fields.ts';
import { child, guid, guidList, membersOf, withInitial } from './members.ts';
import { COPIED_FROM, type CopiedRecord, schemaOf } from './schema.ts';
import { type FontRecord, fontSchema } from './smallRecords.ts';

/** A relationship's label. */
export interface TextNodeRecord extends ValuesOf<typeof TEXT_NODE_FIELDS> {
  font?: FontRecord | undefined;
}

const textNodeSchema = schemaOf<TextNodeRecord>('textNode', {
  ...membersOf(TEXT_NODE_FIELDS),
  font: child(fontSchema),
});

/** Its ends `ref1Id` and `ref2Id` are topics, boundaries or other relationships. */
export interface RelationshipRecord extends ValuesOf<typeof RELATIONSHIP_FIELDS>, CopiedRecord {
  textNode?: TextNodeRecord | undefined;
}

export const relationshipSchema = schemaOf<RelationshipRecord>('relationship', {
  ...COPIED_FROM,
  ...membersOf(RELATIONSHIP_FIELDS),
  ref1Id: withInitial(guid, Guid.empty),
  ref2Id: withInitial(guid, Guid.empty),
  textNode: child(textNodeSchema),
});

/** A relationship with an empty end joins nothing. A missing end does not count as empty. */
export function lacksEnds({ ref1Id, ref2Id }: RelationshipRecord): boolean {
  return ref1Id === Guid.empty || ref2Id === Guid.empty;
}

export interface BoundaryRecord extends ValuesOf<typeof BOUNDARY_FIELDS>, CopiedRecord {
  /** The topics that it encloses: one, or siblings. */
  parents: Guid[];
}

export const boundarySchema = schemaOf<BoundaryRecord>('boundary', {
  ...COPIED_FROM,
  ...membersOf(BOUNDARY_FIELDS),
  parents: guidList,
});
