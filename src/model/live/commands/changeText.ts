import { EditKind } from '../../properties/edits.ts';
import { edit } from '../edit.ts';
import type { Topic } from '../items/topic.ts';

/** Gives a topic the text that the user has typed. */
export function changeText(topic: Topic, text: string): void {
  edit(topic.map, EditKind.property_Change_Topic_Text, () => topic.text.editValue(text));
}
