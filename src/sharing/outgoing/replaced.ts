/** Reads what a written value has replaced: if it reaches others late, it must not replace anything newer there. */
import { Guid } from '../../foundation/guid.ts';
import { isBoundary, isRelationship, isTopic, type MapObject } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { cellByNumber } from '../../model/live/propertyCells.ts';
import { isList } from '../conflicts/lists.ts';
import { ASPECT, idsText, MAP_ID, textOfKey, type ValueKey } from '../values.ts';

/** The text of the replaced value; null if that was automatic. */
export type Replaced = string | null;

/** The text of a replaced list. The value for links is automatic while there are none. */
export const listOfReplaced = (before: Replaced | undefined): string | undefined =>
  before === null ? '' : before;

/** All words on an item, as one text to compare. A note may be long, so an identifier made from it takes its place. */
function wordsOf(item: MapObject): string {
  if (!isTopic(item)) return isRelationship(item) ? item.textNode.text.getValue() : '';
  const links = item.link.getValue();
  const note = item.hasNote ? Guid.from(item.note.html.getValue()) : '';
  return [item.text.getValue(), note, links].filter(Boolean).join(' ');
}

/** What stood in a list of items before any of the changes. */
function listBefore(
  item: MapObject | null,
  aspect: string,
  changes: readonly MapChange[],
): string | undefined {
  const lists = changes.map(({ notes }) => {
    if (aspect === ASPECT.icons && isTopic(item)) return notes.lists.get(item.icons) as Topic['icons'];
    return aspect === ASPECT.enclosed && isBoundary(item) ? notes.formerFieldsOf(item).enclosed : undefined;
  });
  const first = lists.find((list) => list !== undefined);
  return first && idsText(first);
}

const textOf = (value: unknown, isAutomatic: boolean): Replaced => (isAutomatic ? null : String(value));

/** What the written values have replaced, by their keys. May also have other keys. */
export function readReplaced(
  map: MindMap,
  changes: readonly MapChange[],
  written: readonly ValueKey[],
): Map<string, Replaced> {
  const replaced = new Map<string, Replaced>();
  const add = (id: ValueKey['id'], aspect: string, text: Replaced) => {
    const key = textOfKey({ id, aspect });
    if (!replaced.has(key)) replaced.set(key, text);
  };
  const properties = written.filter(({ aspect }) => Number(aspect) > 0);
  for (const { id, aspect } of properties) {
    const item = id === MAP_ID ? map : (map.getItem(id) ?? map.getCustomProperty(id));
    const cell = item && cellByNumber(item, Number(aspect));
    const before = cell && changes.find(({ cells }) => cells.has(cell))?.cells.get(cell);
    if (before) add(id, aspect, textOf(before.value, before.isAutomatic));
  }
  for (const { id, aspect } of written.filter(isList)) {
    const before = listBefore(map.getItem(id), aspect, changes);
    if (before !== undefined) add(id, aspect, before);
  }
  for (const { deleted, parents } of changes) {
    for (const [topic, parent] of parents) add(topic.id, ASPECT.parent, parent?.id ?? MAP_ID);
    for (const item of deleted) add(item.id, ASPECT.record, wordsOf(item));
  }
  return replaced;
}

/** What an aspect of an item holds now, in the form in which `readReplaced` tells what stood there before. */
export function readPresent(item: MapObject, aspect: string): Replaced | undefined {
  if (aspect === ASPECT.record) return wordsOf(item);
  if (aspect === ASPECT.parent) return (isTopic(item) && item.parent?.id) || MAP_ID;
  if (aspect === ASPECT.icons && isTopic(item)) return idsText(item.icons);
  if (aspect === ASPECT.enclosed && isBoundary(item)) return idsText(item.enclosed);
  const cell = cellByNumber(item, Number(aspect) || 0);
  return cell && textOf(cell.getValue(), cell.isAutomatic());
}
