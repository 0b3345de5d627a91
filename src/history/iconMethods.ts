import type { Topic } from '../model/live/items/topic.ts';
import { IconResource } from '../model/live/pictures/resources.ts';
import { loadTopicIcon } from '../model/live/pictures/topicPictures.ts';
import { MethodId } from '../model/properties/edits.ts';
import { iconSchema } from '../model/records/pictureRecords.ts';
import { readStored } from '../model/records/schema.ts';
import type { MethodOf } from './itemMethods.ts';

const remove: MethodOf<Topic> = (topic, [text]) => {
  const record = readStored(iconSchema, text);
  const icon = record && topic.icons.find(({ id }) => id === record.guid);
  if (icon) topic.removeIcon(icon);
};

const add: MethodOf<Topic> = (topic, [text], { map }) => {
  const record = readStored(iconSchema, text);
  if (!record || topic.icons.some(({ id }) => id === record.guid)) return;
  // A topic shows one icon of each marker.
  const replaced =
    record.markerOrder !== undefined && topic.icons.find((icon) => icon.markerName === record.markerName);
  if (replaced) topic.removeIcon(replaced);
  const icon = new IconResource(map, record);
  // Saved maps keep only the icons that their library knows.
  map.mapIcons.addIcon(icon);
  topic.addIcon(icon);
  void loadTopicIcon(topic, icon);
};

const exchange: MethodOf<Topic> = (topic, [before = '', after = ''], context) => {
  remove(topic, [before], context);
  add(topic, [after], context);
};

export const ICON_METHODS = {
  [MethodId.method_Add_Topic_Icon]: add,
  [MethodId.method_Remove_Topic_Icon]: remove,
  [MethodId.method_Switch_Topic_Icon]: exchange,
  [MethodId.method_SwitchBack_Topic_Icon]: exchange,
};
