/**
 * The first paste after a cut moves the items instead of copying them. What others have changed in them since comes along. If
 * such a change has brought items back to their old place, they are deleted there.
 */
import { Guid } from '../../../foundation/guid.ts';
import type { MapItemRecord } from '../../records/mapItems.ts';
import { recordOf } from '../commands/itemRecords.ts';
import { isMapItem, type MapItem } from '../item.ts';
import type { MindMap } from '../map.ts';
import { itemsBelow } from '../walks.ts';
import { type ClipboardData, clipboard, type DataItems } from './clipboard.ts';

interface Move {
  readonly data: ClipboardData;
  /** Items that are in the map again, since others were editing them when they were cut. The paste deletes them there. */
  readonly returned: readonly MapItem[];
}

/** Undefined when the paste has to make new items. */
export function moveOf(map: MindMap, data: ClipboardData, target: MapItem | null): Move | undefined {
  const { cut } = clipboard;
  if (cut?.object !== data || cut.map !== map.id) return undefined;
  const { boundaryStartingData, topicStartingData, relationStartingData } = data;
  const returned = groupsOf(data).flatMap(({ items }) => itemsIn(map, items));
  // Unless the user has undone the cut, or pasted the items, others have kept them or brought them back.
  const isByUser = cut.isPasted?.() || cut.isInEffect?.() === false;
  if (isByUser && returned.length > 0) return undefined;
  if (target && itemsBelow(returned).includes(target)) return undefined;
  const cutIds = idsIn(data);
  const update = (group: DataItems) => withLaterChanges(map, group, cutIds);
  return {
    returned,
    data: {
      ...data,
      boundaryStartingData: boundaryStartingData.map(update),
      topicStartingData: topicStartingData.map(update),
      relationStartingData: relationStartingData.map(update),
    },
  };
}

const groupsOf = (data: ClipboardData): DataItems[] => [
  ...data.boundaryStartingData,
  ...data.topicStartingData,
  ...data.relationStartingData,
];

export const idsIn = (data: ClipboardData): ReadonlySet<Guid | undefined> =>
  new Set(groupsOf(data).flatMap(({ items }) => items.map(({ record }) => record.guid)));

const itemsIn = (map: MindMap, items: readonly MapItemRecord[]): MapItem[] =>
  items.map(({ record }) => map.getItem(record.guid ?? Guid.empty)).filter(isMapItem);

/** The group with what others have changed in its items since, and have added to them. */
function withLaterChanges(map: MindMap, group: DataItems, cutIds: ReadonlySet<Guid | undefined>): DataItems {
  const returned = itemsIn(map, group.items);
  if (returned.length === 0) return group;
  const present = new Map(returned.map((item) => [item.id, recordOf(item)]));
  const items = group.items.map((item) => inOldPlace(present.get(item.record.guid ?? Guid.empty), item));
  const added = itemsBelow(returned).filter(({ id }) => !cutIds.has(id));
  return { ...group, items: [...items, ...added.map(recordOf)] };
}

/** The present state of an item, but with its parent and place from before the cut: it may have come back without its branch. */
function inOldPlace(present: MapItemRecord | undefined, cut: MapItemRecord): MapItemRecord {
  if (present?.kind !== 'topic' || cut.kind !== 'topic') return present ?? cut;
  const { refId, topicType, posReal } = cut.record;
  return { ...cut, record: { ...present.record, refId, topicType, posReal } };
}
