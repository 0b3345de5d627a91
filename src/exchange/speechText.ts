import { isRelationship, isTopic } from '../model/live/item.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { allItems } from '../model/live/walks.ts';

/** After each text: a breath for whoever reads it aloud. */
const SPEECH_END = ', \r\n';

/** The text of the topic that was selected last; nothing for a line or a boundary. */
export const speechOfSelected = (map: PMapDocument): string => map.lastSelectedTopic?.text.getValue() ?? '';

/** All texts of the map, also those in collapsed branches; the label of a line after both its ends. */
export function speechOfMap(map: PMapDocument): string {
  const texts = allItems(map).map((item) => {
    if (isTopic(item)) return item.text.getValue();
    return isRelationship(item) ? item.label.text : '';
  });
  return texts.map((text) => (text ? text + SPEECH_END : '')).join('');
}
