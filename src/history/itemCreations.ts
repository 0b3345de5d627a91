/** Makes the items that structural actions create or bring back. */

import { readWhole } from '../foundation/geometry/coordinates.ts';
import { Point } from '../foundation/geometry/point.ts';
import { Guid } from '../foundation/guid.ts';
import type { MapItem, MapObject } from '../model/live/item.ts';
import { Topic } from '../model/live/items/topic.ts';
import { pictureImporter, picturesSchema } from '../model/live/pictures/pastedPictures.ts';
import {
  createBoundaryFromData,
  createRelationshipFromData,
  createTopicFromData,
} from '../model/live/storage/itemsFromData.ts';
import { NextRelationshipStyle } from '../model/live/styles/nextRelationshipStyle.ts';
import { refreshVisibility } from '../model/live/visibility.ts';
import { MethodId } from '../model/properties/edits.ts';
import { boundarySchema, relationshipSchema } from '../model/records/lineRecords.ts';
import { readStored } from '../model/records/schema.ts';
import { customPropertySchema } from '../model/records/smallRecords.ts';
import { topicSchema } from '../model/records/topicRecord.ts';
import type { ApplyContext } from './applyContext.ts';
import { readPlace } from './exactPlaces.ts';

/** Makes the item that an action names, when it can be made. */
type Creation = (context: ApplyContext, values: readonly string[], id: Guid) => MapObject | null | undefined;

/** Computes whether a new item is visible: somebody may have folded or unfolded its branch since the record was made. */
function withVisibility<T extends MapItem>(item: T | null | undefined): T | null | undefined {
  if (item) refreshVisibility(item);
  return item;
}

export const CREATIONS: Readonly<Record<number, Creation>> = {
  [MethodId.method_Create_Topic]: (context, [parent = '', type = '', , position], id) => {
    const record = { guid: id, topicType: readWhole(type) };
    const topic = new Topic(context.map, record, context.map.getItem(Guid.from(parent)));
    topic.box.setPosition(readPlace(position) ?? new Point());
    return withVisibility(topic);
  },

  [MethodId.method_Create_Relation]: (context, values, id) => {
    const { map } = context;
    const [ref1Id, ref2Id] = [Guid.parseOptional(values[0]), Guid.parseOptional(values[1])];
    const relationship = createRelationshipFromData(map, { guid: id, ref1Id, ref2Id });
    if (!relationship) return null;
    NextRelationshipStyle.fromTexts(map, values).applyTo(relationship);
    relationship.refreshAutomaticControlPoints();
    return withVisibility(relationship);
  },

  [MethodId.method_Create_Boundary]: (context, [parents], guid) =>
    withVisibility(createBoundaryFromData(context.map, { guid, parents: Guid.parseNGuids(parents) })),

  [MethodId.method_Restore_Topic]: (context, [text, brought], guid) => {
    const stored = readStored(topicSchema, text);
    const pictures = readStored(picturesSchema, brought);
    // Pasted topics may bring pictures that this copy of the map does not know yet.
    const record = stored && pictures ? pictureImporter(context.map, pictures)(stored) : stored;
    const topic = record && createTopicFromData(context.map, { ...record, guid });
    // New topics take no layout from a record, but this one had it.
    topic?.layout.setUserValue(record?.layout);
    return withVisibility(topic);
  },
  [MethodId.method_Restore_Relation]: (context, [text], guid) => {
    const record = readStored(relationshipSchema, text);
    return withVisibility(record && createRelationshipFromData(context.map, { ...record, guid }));
  },
  [MethodId.method_Restore_Boundary]: (context, [text], guid) => {
    const record = readStored(boundarySchema, text);
    return withVisibility(record && createBoundaryFromData(context.map, { ...record, guid }));
  },

  [MethodId.method_Create_CustomProperty]: restoreCustomProperty,
  [MethodId.method_RestoreDeleted_CustomProperty]: restoreCustomProperty,
};

function restoreCustomProperty(
  context: ApplyContext,
  [owner = '', text]: readonly string[],
): MapObject | null | undefined {
  const topic = context.map.getTopic(Guid.from(owner));
  const record = readStored(customPropertySchema, text);
  return topic && record && topic.propertyList.restore(record);
}
