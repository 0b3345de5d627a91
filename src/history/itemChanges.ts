/** Applies changed properties that are more than a value in a cell. */

import { parseBool } from '../foundation/geometry/numbers.ts';
import { GuidD } from '../foundation/guid.ts';
import { mergeNotes } from '../foundation/texts/mergeNotes.ts';
import { changeOneTopicImage } from '../model/live/commands/topicImages.ts';
import { type IMapItem, isRelationship, isTopic } from '../model/live/item.ts';
import { PCustomProperty } from '../model/live/items/customProperties.ts';
import type { PRelationship } from '../model/live/items/relationship.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import { PImage } from '../model/live/pictures/resources.ts';
import { moveTo } from '../model/live/placement/moveBranch.ts';
import { setIsCollapsed } from '../model/live/visibility.ts';
import { TRPropertyNameEnum } from '../model/properties/edits.ts';
import { imageSchema } from '../model/records/pictureRecords.ts';
import { isOnMap, readHandle } from '../model/records/placement.ts';
import { changeCell } from './cellChanges.ts';
import type { TRPropertyValue } from './changeRecords.ts';
import { split_Complex_id_type, split_Complex_pos_moveType } from './compositeValues.ts';
import { hang } from './itemMethods.ts';
import { applyListChange, LINK_LIST } from './lists.ts';
import { readStored } from './readStored.ts';
import type { Replay } from './replay.ts';

type Change<Item> = (item: Item, change: TRPropertyValue, replay: Replay) => void;

const TOPIC_CHANGES: Readonly<Record<number, Change<PTopic>>> = {
  [TRPropertyNameEnum.property_Change_Topic_IsCollapsed]: (topic, { value, isAuto }) =>
    setIsCollapsed(topic, parseBool(value), isAuto === true),

  // Steps of this page have methods instead of these two properties, but other programs may send them.
  [TRPropertyNameEnum.property_Change_Topic_Position]: (topic, { value }) => {
    // Programs that keep only the latest value send no old place. So the new place counts, and not the distance from the old one.
    const [center, moveType] = split_Complex_pos_moveType(value);
    if (center && isOnMap(center)) moveTo(topic, center, moveType);
  },
  [TRPropertyNameEnum.property_Change_Topic_Parent]: (topic, { value }, replay) => {
    const [id, type] = split_Complex_id_type(value);
    const isThere = topic.parent === topic.map.getMapItemByUID(id) && topic.topicType.getValue() === type;
    if (!isThere) hang(topic, id, type, replay);
  },

  [TRPropertyNameEnum.property_Change_Topic_image]: (topic, { value }) => {
    const { map } = topic;
    const record = readStored(imageSchema, value);
    if (record) changeOneTopicImage(topic, new PImage(map, record));
  },

  // Others may have added links since.
  [TRPropertyNameEnum.property_Change_Topic_link]: (topic, change, replay) => {
    const { oldValue = '', value = '' } = change;
    const links = applyListChange(LINK_LIST, topic.link.getValue(), oldValue, value);
    changeCell(topic, { ...change, value: links, isAuto: links === '' }, replay);
  },

  // Others may have written in the note since.
  [TRPropertyNameEnum.property_Change_Topic_note_html]: (topic, change, replay) => {
    const { oldValue = '', value = '', isAuto } = change;
    const note = mergeNotes(value, topic.note.html.getValue(), oldValue);
    changeCell(topic, { ...change, value: note, isAuto: isAuto === true && note === '' }, replay);
  },
};

const moveControlPoint =
  (cp: 1 | 2): Change<PRelationship> =>
  (relationship, { value, isAuto }) => {
    relationship.setCPP(cp, readHandle(value));
    relationship.setCPAutomatic(cp, isAuto === true);
  };

const RELATIONSHIP_CHANGES: Readonly<Record<number, Change<PRelationship>>> = {
  [TRPropertyNameEnum.property_Change_Relation_ControlPoint1]: moveControlPoint(1),
  [TRPropertyNameEnum.property_Change_Relation_ControlPoint2]: moveControlPoint(2),
};

/** Applies a changed property of any item but the map. */
export function changeProperty(item: IMapItem, change: TRPropertyValue, replay: Replay): void {
  const id = change.propertyName ?? 0;
  const isMove = id === TRPropertyNameEnum.property_Change_CustomProperty_index;
  const ofTopic = isTopic(item) && TOPIC_CHANGES[id];
  const ofRelationship = isRelationship(item) && RELATIONSHIP_CHANGES[id];
  if (ofTopic) ofTopic(item, change, replay);
  else if (ofRelationship) ofRelationship(item, change, replay);
  else if (isMove && item instanceof PCustomProperty) {
    item.container.property_Move(item.guID, GuidD.parseN(change.value));
  } else changeCell(item, change, replay);
}
