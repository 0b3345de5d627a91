import { Guid } from '../../foundation/guid.ts';
import type { ValuesOf } from '../properties/fieldKinds.ts';
import { TOPIC_FIELDS } from '../properties/fields.ts';
import {
  child,
  guid,
  guidList,
  listOf,
  membersOf,
  wholeNumber,
  withDefault,
  withInitial,
} from './members.ts';
import { COPIED_FROM, type CopiedRecord, type Member, schemaOf } from './schema.ts';
import {
  type CustomPropertyRecord,
  customPropertySchema,
  type FontRecord,
  fontSchema,
  type NoteRecord,
  noteSchema,
} from './smallRecords.ts';

/** A topic of any kind. `refId` names the topic, relationship or boundary that carries it. */
export interface TopicRecord extends ValuesOf<typeof TOPIC_FIELDS>, CopiedRecord {
  /** Depth in its tree when the record was made: 0 for central topics, floating topics and callouts. */
  _level: number;
  /** Where other programs put the topic among its siblings. It goes with the record, but is never stored. Absent means 0. */
  _index?: number | undefined;
  font?: FontRecord | undefined;
  note?: NoteRecord | undefined;
  customProperties: CustomPropertyRecord[];
  attachmentIds: Guid[];
  /** The boundaries around this topic. */
  boundaryIds: Guid[];
  iconIds: Guid[];
}

/** Always written, and the one number that never fails a read. */
const level: Member<number> = {
  ...withDefault(wholeNumber, 0),
  json: { write: (value) => value, read: (json) => (Number.isInteger(json) ? Number(json) : 0) },
};

export const topicSchema = schemaOf<TopicRecord>('topic', {
  _level: level,
  _index: { initial: () => undefined },
  ...COPIED_FROM,
  ...membersOf(TOPIC_FIELDS),
  refId: withInitial(guid, Guid.empty),
  font: child(fontSchema),
  note: child(noteSchema),
  customProperties: listOf(customPropertySchema),
  attachmentIds: guidList,
  boundaryIds: guidList,
  iconIds: guidList,
});
