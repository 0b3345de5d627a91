/** Makes live items from their records. Nothing is recorded, placed or animated. */
import { Guid } from '../../../foundation/guid.ts';
import type { BoundaryRecord, RelationshipRecord } from '../../records/lineRecords.ts';
import type { MapItemRecord } from '../../records/mapItems.ts';
import type { TopicRecord } from '../../records/topicRecord.ts';
import type { MapItem } from '../item.ts';
import { Boundary, topicsToEnclose } from '../items/boundary.ts';
import { Relationship } from '../items/relationship.ts';
import { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';

export function createItemFromData(map: MindMap, { kind, record }: MapItemRecord): MapItem | null {
  if (kind === 'topic') return createTopicFromData(map, record);
  return kind === 'relationship'
    ? createRelationshipFromData(map, record)
    : createBoundaryFromData(map, record);
}

/** Without its parent it becomes a floating topic. */
export function createTopicFromData(map: MindMap, record: TopicRecord): Topic {
  return new Topic(map, record, map.getItem(record.refId ?? Guid.empty));
}

/** Null unless the map has both ends. */
export function createRelationshipFromData(map: MindMap, record: RelationshipRecord): Relationship | null {
  const [start, end] = [record.ref1Id, record.ref2Id].map((id) => map.getItem(id ?? Guid.empty));
  return start && end ? new Relationship(map, start, end, record) : null;
}

/** Null unless the map has all its topics. */
export function createBoundaryFromData(map: MindMap, record: BoundaryRecord): Boundary | null {
  const topics = map.getTopics(record.parents);
  if (topics.length === 0 || topics.length < record.parents.length) return null;
  return new Boundary(map, topicsToEnclose(topics), record);
}
