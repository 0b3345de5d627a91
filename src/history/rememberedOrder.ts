/**
 * Change records don't have an item's index among its siblings. So the history remembers it beside the records: the indexes
 * from which edits of this page have taken items, and those to which moved and new subtopics have gone.
 */
import { Guid } from '../foundation/guid.ts';
import { isTopic, type MapItem } from '../model/live/item.ts';
import type { MindMap } from '../model/live/map.ts';
import { EditKind } from '../model/properties/edits.ts';
import type { EditRecord } from './changeRecords.ts';

interface Listed {
  readonly id: Guid;
}

/** The lists whose order people see: in the tree, in outlines and saved files, or as what is drawn over what. */
function listsOf(owner: MindMap | MapItem): Readonly<Record<string, Listed[]>> {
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
  EditKind.method_Delete_Selected,
  EditKind.method_Delete_Cut,
  EditKind.method_Create_CopyPaste,
  EditKind.method_Create_CutPaste,
  EditKind.method_Switch_Boundary_Parents,
  EditKind.method_Switch_Topic_Parent,
  EditKind.method_Switch_Topic_Detach,
  EditKind.method_Add_Selected_Icon,
  EditKind.method_Remove_One_Icon,
  EditKind.method_Remove_All_Icons,
]);

/** The edits that may change the order of subtopics, but no other lists. Their records don't have the new order either. */
const MOVING = new Set<number>([
  EditKind.method_Switch_Topic_Position,
  EditKind.method_Switch_Selected_Position,
]);

/** The items of one list that an edit touched or moved, with their indexes before or after it. */
interface ListIndexes {
  /** An identifier, since undo may make a new owner with the same one. */
  readonly owner: Guid;
  readonly list: string;
  readonly indexes: ReadonlyMap<Guid, number>;
}

interface Watched {
  readonly owner: Listed;
  readonly list: string;
  readonly items: Listed[];
  readonly before: readonly Listed[];
}

export class RememberedOrder {
  readonly #kept = new WeakMap<EditRecord, Readonly<Record<'undo' | 'redo', readonly ListIndexes[]>>>();

  constructor(private readonly map: MindMap) {}

  /** Notes the order before an edit; calling the result after it keeps what the edit's record needs. */
  watch(record: EditRecord): () => void {
    const kind = record.kind ?? 0;
    if (MOVING.has(kind)) return this.#watchMove(record);
    if (kind === EditKind.method_Create_Topic)
      return () => this.#kept.set(record, { undo: [], redo: this.#indexOfNew(record) });
    if (!REORDERING.has(kind)) return () => {};
    const { map } = this;
    const watched: Watched[] = [];
    for (const owner of [map, ...map.topics, ...map.relationships, ...map.boundaries]) {
      const lists = listsOf(owner);
      for (const list in lists) {
        const items = lists[list];
        if (items?.length) watched.push({ owner, list, items, before: [...items] });
      }
    }
    return () => {
      // Undo puts these items at the end of their lists, also when the edit has left them where they were.
      const touched = new Set<unknown>(
        record.actions.map(({ itemGuid }) => map.getItem(itemGuid ?? Guid.empty)),
      );
      const undo = watched.map((each) => indexesIn(each, indexesLeft(each.before, each.items, touched)));
      const redo = kind === EditKind.method_Switch_Topic_Parent ? this.#indexOfNew(record) : [];
      this.#kept.set(record, { undo: undo.filter(isOfUse), redo });
    };
  }

  #watchMove(record: EditRecord): () => void {
    const parents = this.map.topics.filter(({ children }) => children.length > 1);
    const watched = parents.map((owner): Watched => {
      return { owner, list: 'children', items: owner.children, before: [...owner.children] };
    });
    return () => {
      const undo = watched.map((each) => indexesIn(each, indexesLeft(each.before, each.items)));
      const redo = watched.map((each) => indexesIn(each, indexesLeft(each.items, each.before)));
      this.#kept.set(record, { undo: undo.filter(isOfUse), redo: redo.filter(isOfUse) });
    };
  }

  /** A topic that was created or hung elsewhere may stand between others, where redo would make it the last one. */
  #indexOfNew({ actions }: EditRecord): ListIndexes[] {
    const topic = actions.map(({ itemGuid }) => this.map.getTopic(itemGuid ?? Guid.empty)).find(Boolean);
    const { id: owner, children = [] } = topic?.parentTopic ?? {};
    if (!topic || !owner || !topic.isSubtopic || children.at(-1) === topic) return [];
    return [{ owner, list: 'children', indexes: new Map([[topic.id, children.indexOf(topic)]]) }];
  }

  /** Puts what has come back to its former index; may be called again when more has come back. */
  restore(record: EditRecord, direction: 'undo' | 'redo'): void {
    const { map } = this;
    for (const { owner: id, list, indexes } of this.#kept.get(record)?.[direction] ?? []) {
      const owner = id === map.id ? map : map.getItem(id);
      const items = owner && listsOf(owner)[list];
      if (!items) continue;
      map.changeNotes?.list(items);
      putBack(items, indexes);
    }
  }
}

const indexesIn = ({ owner, list }: Watched, indexes: ListIndexes['indexes']): ListIndexes => ({
  owner: owner.id,
  list,
  indexes,
});

const isOfUse = ({ indexes }: ListIndexes) => indexes.size > 0;

/** The former indexes of items that have moved or gone, and of all `touched` ones. */
function indexesLeft(
  before: readonly Listed[],
  now: readonly Listed[],
  touched: ReadonlySet<unknown> = new Set(),
): Map<Guid, number> {
  const remaining = new Map<Guid, number>();
  let next = 0;
  before.forEach((item, index) => {
    const isPresent = item === now[next];
    if (isPresent) next += 1;
    if (!isPresent || touched.has(item)) remaining.set(item.id, index);
  });
  return remaining;
}

function putBack(items: Listed[], indexes: ReadonlyMap<Guid, number>): void {
  const returned: (readonly [index: number, item: Listed])[] = [];
  const others: Listed[] = [];
  for (const item of items) {
    const index = indexes.get(item.id);
    if (index === undefined) others.push(item);
    else returned.push([index, item]);
  }
  returned.sort(([a], [b]) => a - b);
  // The others fill what is left between them.
  let [next, other] = [0, 0];
  for (let index = 0; index < items.length; index++) {
    const back = returned[next];
    const isPresentNow = back && (back[0] <= index || other === others.length);
    const item = isPresentNow ? back[1] : others[other];
    if (isPresentNow) next += 1;
    else other += 1;
    if (item) items[index] = item;
  }
}
