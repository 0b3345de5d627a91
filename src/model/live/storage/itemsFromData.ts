/** Makes live items from their records. Nothing is recorded, placed or animated. */
import { GuidD } from '../../../foundation/guid.ts';
import type { DBoundary, DRelationship } from '../../records/lineRecords.ts';
import type { MapItemRecord } from '../../records/mapItems.ts';
import type { DTopic } from '../../records/topicRecord.ts';
import type { MapItem } from '../item.ts';
import { filteredParents, PBoundary } from '../items/boundary.ts';
import { PRelationship } from '../items/relationship.ts';
import { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';

export function createItemFromData(map: PMapDocument, { kind, record }: MapItemRecord): MapItem | null {
  if (kind === 'topic') return createTopicFromData(map, record);
  return kind === 'relationship' ? createRelationFromData(map, record) : createBoundaryFromData(map, record);
}

/** Without its parent it becomes a floating topic. */
export function createTopicFromData(map: PMapDocument, record: DTopic): PTopic {
  return new PTopic(map, record, map.getMapItemByUID(record.refId ?? GuidD.empty));
}

/** Null unless the map has both ends. */
export function createRelationFromData(map: PMapDocument, record: DRelationship): PRelationship | null {
  const [start, end] = [record.ref1Id, record.ref2Id].map((id) => map.getMapItemByUID(id ?? GuidD.empty));
  return start && end ? new PRelationship(map, start, end, record) : null;
}

/** Null unless the map has all its topics. */
export function createBoundaryFromData(map: PMapDocument, record: DBoundary): PBoundary | null {
  const topics = map.getTopicsByUID(record.parents);
  if (topics.length === 0 || topics.length < record.parents.length) return null;
  return new PBoundary(map, filteredParents(topics), record);
}
