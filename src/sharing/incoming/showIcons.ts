import { Guid } from '../../foundation/guid.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { loadTopicIcon } from '../../model/live/pictures/topicPictures.ts';
import { idsText } from '../values.ts';

/** Gives a topic these icons, which the map's library has. */
export function showIcons(topic: Topic, text = ''): void {
  if (text === idsText(topic.icons)) return;
  const before = new Map(topic.icons.map((icon) => [icon.id, icon]));
  topic.removeAllIcons();
  for (const id of Guid.parseNGuids(text)) {
    const icon = before.get(id) ?? topic.map.mapIcons.iconsById.get(id)?.clone();
    // Two people may have put different icons of one marker on the topic.
    const belongsToMarker = icon && !icon.markerOrder.isAutomatic();
    const isThere = belongsToMarker && topic.icons.some(({ markerName }) => markerName === icon.markerName);
    if (!icon || isThere) continue;
    topic.addIcon(icon);
    void loadTopicIcon(topic, icon);
  }
}
