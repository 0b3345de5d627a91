/** Applies changed properties that are more than a value in a cell. */

import { parseBool } from '../foundation/geometry/numbers.ts';
import { Guid } from '../foundation/guid.ts';
import { mergeNotes } from '../foundation/texts/mergeNotes.ts';
import { changeOneTopicImage } from '../model/live/commands/topicImages.ts';
import { isRelationship, isTopic, type MapObject } from '../model/live/item.ts';
import { CustomProperty } from '../model/live/items/customProperties.ts';
import type { Relationship } from '../model/live/items/relationship.ts';
import type { Topic } from '../model/live/items/topic.ts';
import { ImageResource } from '../model/live/pictures/resources.ts';
import { moveTo } from '../model/live/placement/moveBranch.ts';
import { cellByNumber } from '../model/live/propertyCells.ts';
import { setFolded } from '../model/live/visibility.ts';
import { PropertyId } from '../model/properties/edits.ts';
import { imageSchema } from '../model/records/pictureRecords.ts';
import { isOnMap, readHandle } from '../model/records/positions.ts';
import { readStored } from '../model/records/schema.ts';
import { applyListChange, LIST_PROPERTIES, type ListForm } from '../model/records/storedLists.ts';
import type { ApplyContext } from './applyContext.ts';
import { changeCell } from './cellChanges.ts';
import type { ValueChange } from './changeRecords.ts';
import { splitIdAndType, splitPositionAndMoveType } from './compositeValues.ts';
import { hang } from './itemMethods.ts';

type Change<Item> = (item: Item, change: ValueChange, context: ApplyContext) => void;

const TOPIC_CHANGES: Readonly<Record<number, Change<Topic>>> = {
  [PropertyId.property_Change_Topic_IsCollapsed]: (topic, { value, isAuto }) =>
    setFolded(topic, parseBool(value), isAuto === true),

  // Steps of this page have methods instead of these two properties, but other programs may send them.
  [PropertyId.property_Change_Topic_Position]: (topic, { value }) => {
    // Programs that keep only the latest value send no old place. So the new place counts, and not the distance from the old one.
    const [center, moveType] = splitPositionAndMoveType(value);
    if (center && isOnMap(center)) moveTo(topic, center, moveType);
  },
  [PropertyId.property_Change_Topic_Parent]: (topic, { value }, context) => {
    const [id, type] = splitIdAndType(value);
    const isThere = topic.parent === topic.map.getItem(id) && topic.topicType.getValue() === type;
    if (!isThere) hang(topic, id, type, context);
  },

  [PropertyId.property_Change_Topic_image]: (topic, { value }) => {
    const { map } = topic;
    const record = readStored(imageSchema, value);
    if (record) changeOneTopicImage(topic, new ImageResource(map, record));
  },

  // Others may have written in the note since.
  [PropertyId.property_Change_Topic_note_html]: (topic, change, context) => {
    const { oldValue = '', value = '', isAuto } = change;
    const note = mergeNotes(value, topic.note.html.getValue(), oldValue);
    changeCell(topic, { ...change, value: note, isAuto: isAuto === true && note === '' }, context);
  },
};

const moveControlPoint =
  (cp: 1 | 2): Change<Relationship> =>
  (relationship, { value, isAuto }) => {
    relationship.setControlOffset(cp, readHandle(value));
    relationship.setControlPointAutomatic(cp, isAuto === true);
  };

const RELATIONSHIP_CHANGES: Readonly<Record<number, Change<Relationship>>> = {
  [PropertyId.property_Change_Relation_ControlPoint1]: moveControlPoint(1),
  [PropertyId.property_Change_Relation_ControlPoint2]: moveControlPoint(2),
};

/** Others may have added entries since. */
function changeList(item: MapObject, form: ListForm, change: ValueChange, context: ApplyContext): void {
  const { kind = 0, oldValue = '', value = '' } = change;
  const list = applyListChange(form, String(cellByNumber(item, kind)?.getValue()), oldValue, value);
  changeCell(item, { ...change, value: list, isAuto: list === '' }, context);
}

/** Applies a changed property of any item but the map. */
export function changeProperty(item: MapObject, change: ValueChange, context: ApplyContext): void {
  const id = change.kind ?? 0;
  const list = LIST_PROPERTIES[id];
  const isMove = id === PropertyId.property_Change_CustomProperty_index;
  const ofTopic = isTopic(item) && TOPIC_CHANGES[id];
  const ofRelationship = isRelationship(item) && RELATIONSHIP_CHANGES[id];
  if (ofTopic) ofTopic(item, change, context);
  else if (ofRelationship) ofRelationship(item, change, context);
  else if (list) changeList(item, list, change, context);
  else if (isMove && item instanceof CustomProperty) {
    item.list.move(item.id, Guid.parseOptional(change.value));
  } else changeCell(item, change, context);
}
