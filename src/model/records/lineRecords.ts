/** Relationships with their labels, and boundaries. */
import { GuidD } from '../../foundation/guid.ts';
import type { ValuesOf } from '../properties/fieldKinds.ts';
import { BOUNDARY_FIELDS, RELATIONSHIP_FIELDS, TEXT_NODE_FIELDS } from '../properties/fields.ts';
import { child, guid, guidList, membersOf, withInitial } from './members.ts';
import { COPIED_FROM, type IDCopy, schemaOf } from './schema.ts';
import { type DFont, fontSchema } from './smallRecords.ts';

/** A relationship's label. */
export interface DTextNode extends ValuesOf<typeof TEXT_NODE_FIELDS> {
  font?: DFont | undefined;
}

const textNodeSchema = schemaOf<DTextNode>('textNode', {
  ...membersOf(TEXT_NODE_FIELDS),
  font: child(fontSchema),
});

/** Its ends `ref1Id` and `ref2Id` are topics, boundaries or other relationships. */
export interface DRelationship extends ValuesOf<typeof RELATIONSHIP_FIELDS>, IDCopy {
  textNode?: DTextNode | undefined;
}

export const relationshipSchema = schemaOf<DRelationship>('relationship', {
  ...COPIED_FROM,
  ...membersOf(RELATIONSHIP_FIELDS),
  ref1Id: withInitial(guid, GuidD.empty),
  ref2Id: withInitial(guid, GuidD.empty),
  textNode: child(textNodeSchema),
});

/** For programs that write relationships: one with an empty end joins nothing. A missing end does not count as empty. */
export function ref12Empty({ ref1Id, ref2Id }: DRelationship): boolean {
  return ref1Id === GuidD.empty || ref2Id === GuidD.empty;
}

export interface DBoundary extends ValuesOf<typeof BOUNDARY_FIELDS>, IDCopy {
  /** The topics that it encloses: one, or siblings. */
  parents: GuidD[];
}

export const boundarySchema = schemaOf<DBoundary>('boundary', {
  ...COPIED_FROM,
  ...membersOf(BOUNDARY_FIELDS),
  parents: guidList,
});
