/**
 * Change records don't tell where among its siblings an item stood, and an item that comes back goes last. So the
 * history remembers, beside the records, the places that its own edits took items from.
 */
import { GuidD } from '../foundation/guid.ts';
import { isTopic, type MapItem } from '../model/live/item.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { TRMainNameEnum } from '../model/properties/edits.ts';
import type { TRMain } from './changeRecords.ts';

interface Listed {
  readonly guID: GuidD;
}

/** The lists whose order people see: in the tree, in outlines and saved files, or as what is drawn over what. */
function listsOf(owner: PMapDocument | MapItem): Readonly<Record<string, Listed[]>> {
  if ('floats' in owner) {
    const { topics, floats, relationships, boundaries } = owner;
    return { topics, floats, relationships, boundaries };
  }
  const { callouts } = owner;
  if (!isTopic(owner)) return { callouts };
  const { children, boundaries, icons } = owner;
  return { children, callouts, boundaries, icons };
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

/** The items of one list that an edit touched or moved, with their former places. */
interface FormerPlaces {
  /** Undo may build the owner anew, under the same identifier. */
  readonly owner: GuidD;
  readonly list: string;
  readonly places: ReadonlyMap<GuidD, number>;
}

export class SiblingOrder {
  readonly #kept = new WeakMap<TRMain, readonly FormerPlaces[]>();

  constructor(private readonly map: PMapDocument) {}

  /** Notes the order before an edit; calling the result after it keeps what the edit's record needs. */
  watch(record: TRMain): () => void {
    if (!REORDERING.has(record.mainName ?? 0)) return () => {};
    const { map } = this;
    const watched: { owner: Listed; list: string; items: Listed[]; before: Listed[] }[] = [];
    for (const owner of [map, ...map.topics, ...map.relationships, ...map.boundaries]) {
      const lists = listsOf(owner);
      for (const list in lists) {
        const items = lists[list];
        if (items?.length) watched.push({ owner, list, items, before: [...items] });
      }
    }
    return () => {
      // These go last on the way back, also when the edit left them where they were.
      const touched = new Set<unknown>(
        record.actions.map(({ itemGuid }) => map.getMapItemByUID(itemGuid ?? GuidD.empty)),
      );
      const kept = watched.map(({ owner, list, items, before }) => {
        return { owner: owner.guID, list, places: placesLeft(before, items, touched) };
      });
      this.#kept.set(
        record,
        kept.filter(({ places }) => places.size > 0),
      );
    };
  }

  /** Puts what has come back to its former place; may be called again when more has come back. */
  restore(record: TRMain): void {
    const { map } = this;
    for (const { owner: id, list, places } of this.#kept.get(record) ?? []) {
      const owner = id === map.guID ? map : map.getMapItemByUID(id);
      const items = owner && listsOf(owner)[list];
      if (!items) continue;
      map.notes?.list(items);
      putBack(items, places);
    }
  }
}

function placesLeft(
  before: readonly Listed[],
  now: readonly Listed[],
  touched: ReadonlySet<unknown>,
): Map<GuidD, number> {
  const left = new Map<GuidD, number>();
  let next = 0;
  before.forEach((item, place) => {
    const isThere = item === now[next];
    if (isThere) next += 1;
    if (!isThere || touched.has(item)) left.set(item.guID, place);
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
