/** Makes live items from their records. Nothing is recorded, placed or animated. */
import { GuidD } from '../../foundation/guid.ts';
import { ELayoutType, ETopicType } from '../properties/enums.ts';
import { TOPIC_FIELDS } from '../properties/fields.ts';
import { setUserValues } from '../properties/property.ts';
import type { DBoundary, DRelationship } from '../records/lineRecords.ts';
import type { MapItemRecord } from '../records/mapItems.ts';
import { loadPosition } from '../records/placement.ts';
import type { DTopic } from '../records/topicRecord.ts';
import { filteredParents, PBoundary } from './boundary.ts';
import { isTopic, type MapItem } from './item.ts';
import type { PMapDocument } from './map.ts';
import { PRelationship } from './relationship.ts';
import { PTopic } from './topic.ts';

/**
 * Ends and parents are looked up in the map, so the items that a record refers to have to be made
 * before it. Only relationships and boundaries can yield null.
 */
export function createItemFromData(map: PMapDocument, { kind, record }: MapItemRecord): MapItem | null {
  if (kind === 'topic') return createTopicFromData(map, record);
  return kind === 'relationship' ? createRelationFromData(map, record) : createBoundaryFromData(map, record);
}

/** Without its parent it becomes a floating topic. */
export function createTopicFromData(map: PMapDocument, record: DTopic): PTopic {
  const parent = map.getMapItemByUID(record.refId ?? GuidD.empty);
  const topic = new PTopic(map);
  // The values come first, since the stored type decides below which list takes the topic.
  setUserValues(topic, TOPIC_FIELDS, record);
  map.topics.push(topic);
  map.dictTopics.set(topic.guID, topic);
  const type = topic.topicType.getValue();
  topic.parent = parent;
  // A central topic keeps its type here; any other, such as a subtopic whose parent is not found,
  // is turned into a floating one.
  if (!parent) {
    if (type === ETopicType.centralElement) map.central = topic;
    else {
      topic.topicType.setValue(ETopicType.floatingElement);
      map.floats.push(topic);
    }
    // Read again, because `type` still holds the value from before the change to a floating topic.
    topic.grandpaType = topic.topicType.getValue();
  } else if (type === ETopicType.calloutElement) {
    topic.grandpaType = type;
    parent.callouts.push(topic);
  } else if (isTopic(parent)) {
    parent.children.push(topic);
    topic.grandpaType = parent.grandpaType;
    // Relies on the parent's level being final: below a parent at level 1 the topic gets 2.
    topic.level = parent.level + 1;
  }
  topic.layout.setValue(ELayoutType.freeLayoutType);
  // Comes after the type is settled, because `isCallout` reads it. Only a callout on a host that
  // must have callouts counts as hanging on a line.
  topic.box.setPosition(
    loadPosition(record, {
      layout: map.layout.getValue(),
      balanceTheBalancedImproved: map.ports.settings.balanceTheBalancedImproved,
      hangsOnLine: topic.isCallout && (parent?.mustHostCallouts ?? false),
    }),
  );
  return topic;
}

/** Nothing without both ends. */
export function createRelationFromData(map: PMapDocument, record: DRelationship): PRelationship | null {
  const [start, end] = [record.ref1Id, record.ref2Id].map((id) => map.getMapItemByUID(id ?? GuidD.empty));
  return start && end ? new PRelationship(map, start, end, record) : null;
}

/** Nothing unless all its topics are there. */
export function createBoundaryFromData(map: PMapDocument, record: DBoundary): PBoundary | null {
  const topics = record.parents.map((id) => map.getTopicByUID(id)).filter(isTopic);
  // Two topics found for three identifiers give null. The check for zero catches a record without
  // parents, where the comparison of lengths would be 0 < 0 and let it pass.
  if (topics.length === 0 || topics.length < record.parents.length) return null;
  return new PBoundary(map, filteredParents(topics), record);
}
