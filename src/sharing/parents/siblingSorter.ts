/**
 * Keeps siblings in the same order on every page.
 *
 * Subtopics are listed as they stand on each side of their topic, from top to bottom, so their places are enough, and outlines,
 * exports and screen readers have the order that the map shows. All other siblings, and subtopics side by side, are sorted by age,
 * those of the stored map first, unless somebody has given them another order. That order is a value: `subtopics` for a whole
 * list, `siblingsAbove` for one topic that was made between others, or that an undo has put back there, since people who do so at
 * the same time would replace each other's lists. These values also say which topic has to stand above which when room is made
 * between the work of several people.
 */
import type { Guid } from '../../foundation/guid.ts';
import { isAlive, isMapItem, isTopic, type MapItem } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { inVisualOrder } from '../../model/live/placement/siblingOrder.ts';
import type { Beginning } from '../beginning.ts';
import type { ValueDraft } from '../readStep.ts';
import { ASPECT, idsText, type SharedValues, type ValueKey } from '../values.ts';

interface Listed {
  readonly id: Guid;
}

type Order = (a: Listed, b: Listed) => number;

/** How many siblings above such a topic are named: enough that one is still there if others delete some meanwhile. */
export const MAX_ABOVE = 10;

interface MadeBetween {
  readonly topic: MapItem;
  readonly above: readonly string[];
  readonly time: number;
}

export class SiblingSorter {
  /** The lists of all topics and all lines, as they were when they were last in order. */
  readonly #sorted = new Map<readonly Listed[], readonly Listed[]>();

  constructor(
    private readonly map: MindMap,
    private readonly values: SharedValues,
    private readonly beginning: Beginning,
  ) {}

  /**
   * Sorts these lists, after items have come or topics have got another parent. `aged` are items whose age may have changed.
   */
  sortLists(lists: Iterable<unknown>, aged: ReadonlySet<unknown> = new Set()): void {
    const { topics, relationships, boundaries } = this.map;
    const whole: readonly unknown[] = [topics, relationships, boundaries];
    for (const list of lists) {
      if (!isOfMapItems(list)) continue;
      if (whole.includes(list)) this.#sortWhole(list, aged);
      else if (parentOfAll(list)) this.#sortAsShown(list as Topic[]);
      else this.#sort(list);
    }
  }

  sortAll(): void {
    const { topics, floats, relationships, boundaries } = this.map;
    this.#sorted.clear();
    this.sortLists([topics, floats, relationships, boundaries]);
    for (const item of [...topics, ...relationships, ...boundaries]) {
      this.sortLists([item.callouts, item.relationships]);
    }
    for (const topic of topics) this.sortLists([topic.children, topic.boundaries]);
  }

  /** Sorts the icons and images in the map's libraries. */
  sortPictures(): void {
    this.#sort(this.map.mapIcons.icons);
    this.#sort(this.map.mapImages.images);
  }

  /** Custom properties keep the order that somebody has given them; later ones follow. */
  sortProperties({ id, propertyList }: Topic): void {
    const { items } = propertyList;
    this.#sort(items, this.#orderOf({ id, aspect: ASPECT.properties }));
    if (items.some(({ orderIndex }, index) => orderIndex.getValue() !== index)) {
      propertyList.updateIndexes();
    }
  }

  /** The orders of subtopics in these lists that other pages would not find by themselves. */
  unsentOrders(changed: Iterable<unknown>): ValueDraft[] {
    const drafts: ValueDraft[] = [];
    for (const list of changed) {
      const parent = isOfMapItems(list) && parentOfAll(list);
      if (!parent) continue;
      const order = this.#orderIn(list);
      if (isSorted(list, order)) continue;
      const last = list.toSorted(order).at(-1);
      const others = list.filter((item) => item !== last);
      const isNew = last && this.beginning.rankOf(last.id) === undefined && isSorted(others, order);
      if (isNew) {
        const above = list.slice(0, list.indexOf(last)).slice(-MAX_ABOVE);
        drafts.push({
          id: last.id,
          aspect: ASPECT.siblingsAbove,
          content: { text: idsText([parent, ...above]) },
        });
      } else drafts.push({ id: parent.id, aspect: ASPECT.subtopics, content: { text: idsText(list) } });
    }
    return drafts;
  }

  inSharedOrder(column: readonly Topic[]): Topic[] {
    const siblings = column[0]?.parentTopic?.children ?? [];
    return column.toSorted(this.#orderIn(siblings));
  }

  #orderIn(list: readonly MapItem[]): Order {
    const parent = parentOfAll(list);
    if (!parent) return this.#byAge;
    const order = this.#orderOf({ id: parent.id, aspect: ASPECT.subtopics });
    const between = this.#madeBetween(list, parent);
    if (between.length === 0) return order;
    const topics = new Set(between.map(({ topic }) => topic));
    const ordered = list.filter((item) => !topics.has(item)).sort(order);
    for (const { topic, above } of between) {
      const indexOf = (id: string) => ordered.findIndex((item) => item.id === id);
      const nearest = above.findLast((id) => indexOf(id) >= 0) ?? '';
      ordered.splice(indexOf(nearest) + 1, 0, topic);
    }
    const indexes = new Map<Listed, number>(ordered.map((item, index) => [item, index]));
    return (a, b) => (indexes.get(a) ?? 0) - (indexes.get(b) ?? 0);
  }

  /** The topics that were made between others, the oldest first, except those that a later order of the whole list names. */
  #madeBetween(list: readonly MapItem[], parent: Topic): MadeBetween[] {
    const whole = this.values.get({ id: parent.id, aspect: ASPECT.subtopics });
    const between = list.flatMap((topic): MadeBetween[] => {
      const { text = '', time = 0 } = this.values.get({ id: topic.id, aspect: ASPECT.siblingsAbove }) ?? {};
      const [parentId, ...above] = text.split(',');
      const isReplaced = whole && whole.time > time && whole.text?.includes(topic.id);
      return parentId === parent.id && !isReplaced ? [{ topic, above, time }] : [];
    });
    return between.sort((a, b) => a.time - b.time || (a.topic.id < b.topic.id ? -1 : 1));
  }

  /** The order that somebody has given to a list, with later items at the end; by age if there is none. */
  #orderOf(valueKey: ValueKey): Order {
    const text = this.values.get(valueKey)?.text;
    if (text === undefined) return this.#byAge;
    const ranks = new Map(text.split(',').map((id, rank) => [id, rank]));
    const rankOf = ({ id }: Listed) => ranks.get(id) ?? ranks.size;
    return (a, b) => rankOf(a) - rankOf(b) || this.#byAge(a, b);
  }

  /** Sorts subtopics as they stand. The shared order only counts for those side by side, and for the two sides of their topic. */
  #sortAsShown(list: Topic[]): void {
    const order = this.#orderIn(list);
    const shown = inVisualOrder(isSorted(list, order) ? list : list.toSorted(order));
    if (shown.every((topic, index) => topic === list[index])) return;
    this.map.changeNotes?.list(list);
    for (const [index, topic] of shown.entries()) list[index] = topic;
  }

  /** Sorts a list of the whole map. Checks only what has changed since the last time, as there may be thousands of items. */
  #sortWhole(list: MapItem[], aged: ReadonlySet<unknown>): void {
    const before = this.#sorted.get(list) ?? [];
    if (!isSorted(changedPart(list, before, aged), this.#byAge)) this.#sort(list);
    this.#sorted.set(list, [...list]);
  }

  /** Most lists are in order already. */
  #sort(list: Listed[], order = this.#byAge): void {
    if (isSorted(list, order)) return;
    this.map.changeNotes?.list(list);
    list.sort(order);
  }

  readonly #byAge: Order = ({ id: a }, { id: b }) => {
    const [first, second] = [this.beginning.rankOf(a), this.beginning.rankOf(b)];
    if (first !== undefined && second !== undefined) return first - second;
    if (first !== undefined || second !== undefined) return first === undefined ? 1 : -1;
    return this.#timeMade(a) - this.#timeMade(b) || (a < b ? -1 : Number(a > b));
  };

  /** Pictures were made when somebody first used them. */
  #timeMade(id: Guid): number {
    const { values } = this;
    const value =
      values.get({ id, aspect: ASPECT.record }) ??
      values.get({ id, aspect: ASPECT.icon }) ??
      values.get({ id, aspect: ASPECT.image });
    return value?.made ?? Number.MAX_SAFE_INTEGER;
  }
}

const isSorted = (list: readonly Listed[], order: Order) =>
  list.every((item, index) => index === 0 || order(list[index - 1] ?? item, item) <= 0);

/** The part of the list with everything that is new at its index or in `aged`, and one more item at either end. */
function changedPart<T>(list: readonly T[], before: readonly T[], aged: ReadonlySet<unknown>): T[] {
  const isAsBefore = (index: number, indexBefore: number) =>
    list[index] === before[indexBefore] && !aged.has(list[index]);
  let start = 0;
  while (start < list.length && isAsBefore(start, start)) start++;
  let end = list.length;
  const gone = before.length - list.length;
  while (end > start && isAsBefore(end - 1, end - 1 + gone)) end--;
  return list.slice(Math.max(0, start - 1), end + 1);
}

/** False for an empty list, which needs no sorting. */
const isOfMapItems = (list: unknown): list is MapItem[] => Array.isArray(list) && isMapItem(list[0]);

/** The topic whose subtopics these are; undefined for other lists. */
function parentOfAll(list: readonly MapItem[]): Topic | undefined {
  const [first] = list;
  const parent = isTopic(first) ? first.parent : null;
  return isTopic(parent) && parent.children === list && isAlive(parent) ? parent : undefined;
}
