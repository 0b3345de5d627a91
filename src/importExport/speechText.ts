import { isRelationship, isTopic } from '../model/live/item.ts';
import type { MindMap } from '../model/live/map.ts';
import { allItems } from '../model/live/walks.ts';

/** Added after each text, so that a voice pauses there. */
const SPEECH_END = ', \r\n';

/** The text of the topic that was selected last; empty if no topic is selected. */
export const speechOfSelected = (map: MindMap): string => map.lastSelectedTopic?.text.getValue() ?? '';

/** All texts of the map, also those in folded branches. The label of a relationship comes after both its topics. */
export function speechOfMap(map: MindMap): string {
  const texts = allItems(map).map((item) => {
    if (isTopic(item)) return item.text.getValue();
    return isRelationship(item) ? item.label.text : '';
  });
  return texts.map((text) => (text ? text + SPEECH_END : '')).join('');
}
