import { TRMainNameEnum } from '../../properties/edits.ts';
import { edit } from '../edit.ts';
import type { PTopic } from '../items/topic.ts';

/** Gives a topic the text that the user has typed. */
export function changeText(topic: PTopic, text: string): void {
  edit(topic.map, TRMainNameEnum.property_Change_Topic_Text, () => topic.text.changeValue(text));
}
