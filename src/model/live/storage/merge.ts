import { Guid } from '../../../foundation/guid.ts';
import { EditKind } from '../../properties/edits.ts';
import { TopicType } from '../../properties/enums.ts';
import { loadOrder } from '../../records/loadOrder.ts';
import type { MapRecord } from '../../records/mapDocument.ts';
import { messageOfOthers } from '../../records/storedWidth.ts';
import type { TopicRecord } from '../../records/topicRecord.ts';
import { recordArrival } from '../commands/itemRecords.ts';
import { edit } from '../edit.ts';
import { isTopic, type MapItem } from '../item.ts';
import type { MindMap } from '../map.ts';
import { pictureImporter, picturesOf } from '../pictures/pastedPictures.ts';
import { refreshVisibility } from '../visibility.ts';
import { createItemFromData, createTopicFromData } from './itemsFromData.ts';

/**
 * Adds the topics, relationships and boundaries of another map that this one lacks, each where it hangs there. What
 * hangs on something missing is left out, and nothing that the map has already is changed. It is one step of the history:
 * people who share the map would not get it otherwise, and it would not count as unsaved.
 */
export function mergeAdditions(map: MindMap, other: MapRecord): void {
  const missing = loadOrder(other).items.filter(({ record }) => !hasItem(map, record.guid));
  if (missing.length === 0) return;
  // `loadOrder` lets topics float whose parent is missing in their own map. It may be in this one.
  const parents = new Map(other.topics.map(({ guid, refId }) => [guid, refId]));
  const pictures = { icons: other.mapIcons?.icons ?? [], images: other.mapImages?.images ?? [] };
  const importPictures = pictureImporter(map, pictures);
  edit(map, EditKind.method_Create_CopyPaste, (step) => {
    const added: MapItem[] = [];
    for (const item of missing) {
      const { record } = item;
      const refId = parents.get(record.guid) ?? Guid.empty;
      if (item.kind === 'topic' && refId !== Guid.empty && !hasItem(map, refId)) continue;
      const made =
        item.kind === 'topic'
          ? createTopicFromData(map, {
              ...importPictures(item.record),
              refId,
              topicType: typeInMap(map, item.record),
              message: messageOfOthers(item.record.message),
            })
          : createItemFromData(map, item);
      if (!made) continue;
      refreshVisibility(made);
      added.push(made);
    }
    for (const item of added) recordArrival(step, item, isTopic(item) ? picturesOf(map, [item]) : undefined);
  });
}

const hasItem = (map: MindMap, id = Guid.empty) => map.getItem(id) !== null;

/** A map has one central topic; the next time that it is opened, the tree of a second one would be gone. */
const typeInMap = (map: MindMap, { topicType }: TopicRecord) =>
  topicType === TopicType.centralElement && map.central ? TopicType.floatingElement : topicType;
