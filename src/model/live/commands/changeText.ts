import { EditKind } from '../../properties/edits.ts';
import { edit } from '../edit.ts';
import { isAlive, isTopic } from '../item.ts';
import type { Relationship } from '../items/relationship.ts';
import type { Topic } from '../items/topic.ts';

export const textCellOf = (item: Topic | Relationship) => (isTopic(item) ? item.text : item.textNode.text);

/** Text boxes turn every line break into "\n". */
export const isSameText = (typed: string, text: string) => typed === text.replaceAll('\r\n', '\n');

/**
 * Gives an item the text that the user has typed. An unchanged text must not make an undo step without effect, nor turn an
 * automatic text into a typed one.
 */
export function changeText(item: Topic | Relationship, text: string): void {
  const cell = textCellOf(item);
  if (!isAlive(item) || isSameText(text, cell.getValue())) return;
  const { property_Change_Topic_Text, property_Change_Relation_Text } = EditKind;
  edit(item.map, isTopic(item) ? property_Change_Topic_Text : property_Change_Relation_Text, () =>
    cell.editValue(text),
  );
}
