/**
 * Change records don't tell where among its siblings an item stood, and an item that comes back goes last. So the
 * history remembers, beside the records, the places that its own edits took items from.
 */
import type { GuidD } from '../foundation/guid.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { TRMainNameEnum } from '../model/properties/edits.ts';
import type { TRMain } from './changeRecords.ts';

interface Listed {
  readonly guID: GuidD;
}

/** A list whose order people see: in the tree, in outlines and saved files, or as what is drawn over what. */
interface OrderedList {
  /** Stays the same when undo builds the owner anew. */
  readonly key: string;
  readonly items: Listed[];
}

function* orderedLists(map: PMapDocument): Generator<OrderedList> {
  const list = (owner: Listed, name: string, items: Listed[]) => ({ key: `${owner.guID} ${name}`, items });
  yield list(map, 'topics', map.topics);
  yield list(map, 'floats', map.floats);
  yield list(map, 'relationships', map.relationships);
  yield list(map, 'boundaries', map.boundaries);
  for (const topic of map.topics) {
    if (topic.children.length) yield list(topic, 'children', topic.children);
    if (topic.boundaries.length) yield list(topic, 'boundaries', topic.boundaries);
    if (topic.icons.length) yield list(topic, 'icons', topic.icons);
  }
  for (const host of map.allMapItems) {
    if (host.callouts.length) yield list(host, 'callouts', host.callouts);
  }
}

/** The edits that take items out of such lists, or hang them elsewhere. */
const REORDERING = new Set<number>([
  TRMainNameEnum.method_Delete_Selected,
  TRMainNameEnum.method_Delete_Cut,
  TRMainNameEnum.method_Create_CopyPaste,
  TRMainNameEnum.method_Create_CutPaste,
  TRMainNameEnum.method_Switch_Boundary_Parents,
  TRMainNameEnum.method_Switch_Topic_Parent,
  TRMainNameEnum.method_Switch_Topic_Detach,
  TRMainNameEnum.method_Add_Selected_Icon,
  TRMainNameEnum.method_Remove_One_Icon,
  TRMainNameEnum.method_Remove_All_Icons,
]);

/** By list: the items that the edit touched or moved, with their former places. */
type FormerPlaces = ReadonlyMap<string, ReadonlyMap<GuidD, number>>;

export class SiblingOrder {
  readonly #kept = new WeakMap<TRMain, FormerPlaces>();

  constructor(private readonly map: PMapDocument) {}

  /** Notes the order before an edit; calling the result after it keeps what the edit's record needs. */
  watch(record: TRMain): () => void {
    if (!REORDERING.has(record.mainName ?? 0)) return () => {};
    const before = Array.from(orderedLists(this.map), ({ key, items }) => ({ key, items: [...items] }));
    return () => {
      const now = new Map(Array.from(orderedLists(this.map), ({ key, items }) => [key, items]));
      // These go last on the way back, also when the edit left them where they were.
      const touched = new Set(record.actions.map(({ itemGuid }) => itemGuid));
      const places = new Map<string, ReadonlyMap<GuidD, number>>();
      for (const { key, items } of before) {
        const left = placesLeft(items, now.get(key) ?? [], touched);
        if (left.size) places.set(key, left);
      }
      if (places.size) this.#kept.set(record, places);
    };
  }

  /** Puts what has come back to its former place; may be called again when more has come back. */
  restore(record: TRMain): void {
    const places = this.#kept.get(record);
    if (!places) return;
    for (const { key, items } of orderedLists(this.map)) {
      const left = places.get(key);
      if (left) putBack(items, left);
    }
  }
}

function placesLeft(
  before: readonly Listed[],
  now: readonly Listed[],
  touched: ReadonlySet<GuidD | undefined>,
): Map<GuidD, number> {
  const left = new Map<GuidD, number>();
  let next = 0;
  before.forEach((item, place) => {
    const isThere = item === now[next];
    if (isThere) next += 1;
    if (!isThere || touched.has(item.guID)) left.set(item.guID, place);
  });
  return left;
}

function putBack(items: Listed[], places: ReadonlyMap<GuidD, number>): void {
  const placeOf = (item: Listed) => places.get(item.guID);
  const returned = items.filter((item) => placeOf(item) !== undefined);
  if (returned.length === 0) return;
  const order = items.filter((item) => placeOf(item) === undefined);
  returned.sort((a, b) => (placeOf(a) ?? 0) - (placeOf(b) ?? 0));
  for (const item of returned) order.splice(placeOf(item) ?? 0, 0, item);
  order.forEach((item, index) => {
    items[index] = item;
  });
}
