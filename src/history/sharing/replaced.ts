/** What stood where something was written: work that reaches others late must not take the place of anything newer. */
import { GuidD } from '../../foundation/guid.ts';
import { type IMapItem, isRelationship, isTopic } from '../../model/live/item.ts';
import type { Changes } from '../../model/live/journal.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { cellByNumber } from '../propertyCells.ts';
import { ASPECT, keyOf, MAP_ID, type Thing } from './values.ts';

/** Nothing for a value that the map finds by itself. */
export type Replaced = string | null;

/** A shared value that may not have reached the others yet. */
export interface Written {
  readonly text: string;
  /** Left out where the map does not tell it. */
  readonly replaced?: Replaced | undefined;
  /** The room that it was sent to, and its place among all that was written there. */
  readonly sent?: string | undefined;
}

/** What people have written on an item. A long note only counts as the one that it is. */
function wordsOf(item: IMapItem): string {
  if (!isTopic(item)) return isRelationship(item) ? item.textNode.text.getValue() : '';
  return item.text.getValue() + (item.hasNote ? ` ${GuidD.from(item.note.html.getValue())}` : '');
}

const textOf = (value: unknown, isAutomatic: boolean): Replaced => (isAutomatic ? null : String(value));

/** By the keys of the values that have come in their place, and perhaps of others. */
export function readReplaced(
  map: PMapDocument,
  changes: readonly Changes[],
  written: readonly Thing[],
): Map<string, Replaced> {
  const replaced = new Map<string, Replaced>();
  const add = (id: Thing['id'], aspect: string, text: Replaced) => {
    const key = keyOf({ id, aspect });
    if (!replaced.has(key)) replaced.set(key, text);
  };
  const properties = written.filter(({ aspect }) => Number(aspect) > 0);
  for (const { id, aspect } of properties) {
    const item = id === MAP_ID ? map : (map.getMapItemByUID(id) ?? map.getOtherItemByUID(id));
    const cell = item && cellByNumber(item, Number(aspect));
    const before = cell && changes.find(({ cells }) => cells.has(cell))?.cells.get(cell);
    if (before) add(id, aspect, textOf(before.value, before.isAutomatic));
  }
  for (const { deleted, parents } of changes) {
    for (const [topic, parent] of parents) add(topic.guID, ASPECT.parent, parent?.guID ?? MAP_ID);
    for (const item of deleted) add(item.guID, ASPECT.is, wordsOf(item));
  }
  return replaced;
}

/** What stands there now. */
export function readPresent(item: IMapItem, aspect: string): Replaced | undefined {
  if (aspect === ASPECT.is) return wordsOf(item);
  if (aspect === ASPECT.parent) return (isTopic(item) && item.parent?.guID) || MAP_ID;
  const cell = cellByNumber(item, Number(aspect) || 0);
  return cell && textOf(cell.getValue(), cell.isAutomatic());
}
