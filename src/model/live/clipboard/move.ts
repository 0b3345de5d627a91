/**
 * What was cut is still the same when it is pasted for the first time: what others have written there meanwhile comes along,
 * and brings nothing back to where it was.
 */
import { GuidD } from '../../../foundation/guid.ts';
import type { MapItemRecord } from '../../records/mapItems.ts';
import { recordOf } from '../commands/itemRecords.ts';
import type { MapItem } from '../item.ts';
import type { PMapDocument } from '../map.ts';
import { isMapItem, itemsBelow } from '../walks.ts';
import { type ClipboardData, clipboard, type DataItems } from './clipboard.ts';

interface Move {
  readonly data: ClipboardData;
  /** Somebody was just writing on these when they were cut, and has brought them back by that. They go from there. */
  readonly back: readonly MapItem[];
}

/** Nothing when the paste makes new items. */
export function moveOf(map: PMapDocument, data: ClipboardData, target: MapItem | null): Move | undefined {
  const { cut } = clipboard;
  if (cut?.object !== data || cut.map !== map.guID) return undefined;
  const { boundaryStartingData, topicStartingData, relationStartingData } = data;
  const back = groupsOf(data).flatMap(({ items }) => itemsIn(map, items));
  // An undo of one's own has taken back the cut.
  if (!cut.isEarlier && !back.every((item) => map.journal.isFromOthers(item))) return undefined;
  if (target && itemsBelow(back).includes(target)) return undefined;
  const cutIds = idsIn(data);
  const asNow = (group: DataItems) => withPresent(map, group, cutIds);
  return {
    back,
    data: {
      ...data,
      boundaryStartingData: boundaryStartingData.map(asNow),
      topicStartingData: topicStartingData.map(asNow),
      relationStartingData: relationStartingData.map(asNow),
    },
  };
}

const groupsOf = (data: ClipboardData): DataItems[] => [
  ...data.boundaryStartingData,
  ...data.topicStartingData,
  ...data.relationStartingData,
];

export const idsIn = (data: ClipboardData): ReadonlySet<GuidD | undefined> =>
  new Set(groupsOf(data).flatMap(({ items }) => items.map(({ record }) => record.guid)));

const itemsIn = (map: PMapDocument, items: readonly MapItemRecord[]): MapItem[] =>
  items.map(({ record }) => map.getMapItemByUID(record.guid ?? GuidD.empty)).filter(isMapItem);

/** With what others have written there, and hung on it. */
function withPresent(map: PMapDocument, group: DataItems, cutIds: ReadonlySet<GuidD | undefined>): DataItems {
  const back = itemsIn(map, group.items);
  if (back.length === 0) return group;
  const present = new Map(back.map((item) => [item.guID, recordOf(item)]));
  const items = group.items.map((item) => whereCut(present.get(item.record.guid ?? GuidD.empty), item));
  const added = itemsBelow(back).filter(({ guID }) => !cutIds.has(guID));
  return { ...group, items: [...items, ...added.map(recordOf)] };
}

/** It still belongs to the branch that was cut, although it may have come back alone. */
function whereCut(present: MapItemRecord | undefined, cut: MapItemRecord): MapItemRecord {
  if (present?.kind !== 'topic' || cut.kind !== 'topic') return present ?? cut;
  const { refId, topicType, posReal } = cut.record;
  return { ...cut, record: { ...present.record, refId, topicType, posReal } };
}
