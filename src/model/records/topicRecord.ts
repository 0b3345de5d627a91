import { GuidD } from '../../foundation/guid.ts';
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
import { COPIED_FROM, type IDCopy, type Member, schemaOf } from './schema.ts';
import {
  customPropertySchema,
  type DCustomProperty,
  type DFont,
  type DNote,
  fontSchema,
  noteSchema,
} from './smallRecords.ts';

/** A topic of any kind. `refId` names the topic, relationship or boundary that carries it. */
export interface DTopic extends ValuesOf<typeof TOPIC_FIELDS>, IDCopy {
  /** Depth in its tree when the record was made: 0 for central topics, floating topics and callouts. */
  _level: number;
  /** Where other programs put the topic among its siblings. It goes with the record, but is never stored. Absent means 0. */
  _index?: number | undefined;
  font?: DFont | undefined;
  note?: DNote | undefined;
  customProperties: DCustomProperty[];
  attachmentIds: GuidD[];
  /** The boundaries around this topic. */
  boundaryIds: GuidD[];
  iconIds: GuidD[];
}

/** Always written, and the one number that never fails a read. */
const level: Member<number> = {
  ...withDefault(wholeNumber, 0),
  json: { write: (value) => value, read: (json) => (Number.isInteger(json) ? Number(json) : 0) },
};

export const topicSchema = schemaOf<DTopic>('topic', {
  _level: level,
  _index: { initial: () => undefined },
  ...COPIED_FROM,
  ...membersOf(TOPIC_FIELDS),
  refId: withInitial(guid, GuidD.empty),
  font: child(fontSchema),
  note: child(noteSchema),
  customProperties: listOf(customPropertySchema),
  attachmentIds: guidList,
  boundaryIds: guidList,
  iconIds: guidList,
});
