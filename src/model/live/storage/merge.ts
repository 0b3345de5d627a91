import { GuidD } from '../../../foundation/guid.ts';
import { ETopicType } from '../../properties/enums.ts';
import { loadOrder } from '../../records/loadOrder.ts';
import type { DMapDocument } from '../../records/mapDocument.ts';
import type { MapItemRecord } from '../../records/mapItems.ts';
import type { DTopic } from '../../records/topicRecord.ts';
import type { PMapDocument } from '../map.ts';
import { settleVisibility } from '../visibility.ts';
import { createItemFromData } from './itemsFromData.ts';

/**
 * Adds the topics, relationships and boundaries of another map that this one lacks, each where it hangs there. What
 * hangs on something missing is left out, and nothing that the map has already is changed. Cannot be undone.
 */
export function theirAdds(map: PMapDocument, other: DMapDocument): void {
  for (const item of loadOrder(other).items) {
    if (isKnown(map, item)) continue;
    const made = item.kind === 'topic' ? addTopic(map, item.record) : createItemFromData(map, item);
    if (made) settleVisibility(made);
  }
}

function isKnown(map: PMapDocument, { record: { guid = GuidD.empty } }: MapItemRecord): boolean {
  return map.getMapItemByUID(guid) !== null;
}

function addTopic(map: PMapDocument, record: DTopic) {
  const { refId = GuidD.empty } = record;
  if (refId !== GuidD.empty && !map.getMapItemByUID(refId)) return null;
  // A map has one central topic; the next time that it is opened, the tree of a second one would be gone.
  const isSecondCentral = record.topicType === ETopicType.centralElement && map.central !== null;
  const topicType = isSecondCentral ? ETopicType.floatingElement : record.topicType;
  return createItemFromData(map, { kind: 'topic', record: { ...record, topicType } });
}
