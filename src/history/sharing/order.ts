/**
 * Puts siblings into the order in which they were made, those of the stored map first, unless somebody has given them
 * another one. It is the order that they have when the map is opened the next time, whoever has saved it.
 */
import type { GuidD } from '../../foundation/guid.ts';
import { isAlive, isTopic, type MapItem } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { isMapItem } from '../../model/live/walks.ts';
import type { Beginning } from './beginning.ts';
import type { Draft } from './readStep.ts';
import { ASPECT, idsText, type SharedValues, type Thing } from './values.ts';

interface Listed {
  readonly guID: GuidD;
}

type Order = (a: Listed, b: Listed) => number;

export class SiblingsByAge {
  constructor(
    private readonly map: PMapDocument,
    private readonly values: SharedValues,
    private readonly beginning: Beginning,
  ) {}

  /** After items have come, or topics hang elsewhere: these lists may be in another order than everybody's. */
  settle(lists: Iterable<unknown>): void {
    for (const list of lists) if (isOfMapItems(list)) this.#sort(list, this.#orderIn(list));
  }

  settleAll(): void {
    const { topics, floats, relationships, boundaries } = this.map;
    this.settle([topics, floats, relationships, boundaries]);
    for (const item of [...topics, ...relationships, ...boundaries]) {
      this.settle([item.callouts, item.relationships]);
    }
    for (const topic of topics) this.settle([topic.children, topic.boundaries]);
  }

  /** In the libraries. */
  settlePictures(): void {
    this.#sort(this.map.mapIcons.icons);
    this.#sort(this.map.mapImages.images);
  }

  /** Custom properties stand as somebody has put them; later ones follow. */
  settleProperties({ guID, customizeProperties }: PTopic): void {
    const { customProperties } = customizeProperties;
    this.#sort(customProperties, this.#orderOf({ id: guID, aspect: ASPECT.properties }));
    if (customProperties.some(({ orderIndex }, place) => orderIndex.getValue() !== place)) {
      customizeProperties.reBuildIndex();
    }
  }

  /** Of these lists, the subtopics that stand in another order than others would give them. */
  untold(changed: Iterable<unknown>): Draft[] {
    const told: Draft[] = [];
    for (const list of changed) {
      const id = isOfMapItems(list) && parentOfAll(list)?.guID;
      if (!id || isSorted(list, this.#orderIn(list))) continue;
      const text = idsText(list);
      told.push({ id, aspect: ASPECT.subtopics, content: { text } });
    }
    return told;
  }

  #orderIn(list: readonly MapItem[]): Order {
    const parent = parentOfAll(list);
    return parent ? this.#orderOf({ id: parent.guID, aspect: ASPECT.subtopics }) : this.#byAge;
  }

  /** As somebody has put them; later ones follow. */
  #orderOf(thing: Thing): Order {
    const text = this.values.get(thing)?.text;
    if (text === undefined) return this.#byAge;
    const places = new Map(text.split(',').map((id, place) => [id, place]));
    const placeOf = ({ guID }: Listed) => places.get(guID) ?? places.size;
    return (a, b) => placeOf(a) - placeOf(b) || this.#byAge(a, b);
  }

  /** Most lists are in order already. */
  #sort(list: Listed[], order = this.#byAge): void {
    if (isSorted(list, order)) return;
    this.map.notes?.list(list);
    list.sort(order);
  }

  readonly #byAge: Order = ({ guID: a }, { guID: b }) => {
    const [first, second] = [this.beginning.placeOf(a), this.beginning.placeOf(b)];
    if (first !== undefined && second !== undefined) return first - second;
    if (first !== undefined || second !== undefined) return first === undefined ? 1 : -1;
    return this.#made(a) - this.#made(b) || (a < b ? -1 : Number(a > b));
  };

  /** Pictures were made when somebody first used them. */
  #made(id: GuidD): number {
    const { values } = this;
    const value =
      values.get({ id, aspect: ASPECT.is }) ??
      values.get({ id, aspect: ASPECT.icon }) ??
      values.get({ id, aspect: ASPECT.image });
    return value?.made ?? Number.MAX_SAFE_INTEGER;
  }
}

const isSorted = (list: readonly Listed[], order: Order) =>
  list.every((item, place) => place === 0 || order(list[place - 1] ?? item, item) <= 0);

/** An empty list is in order, whatever it is for. */
const isOfMapItems = (list: unknown): list is MapItem[] => Array.isArray(list) && isMapItem(list[0]);

/** The topic whose subtopics these are; nothing for other lists. */
function parentOfAll(list: readonly MapItem[]): PTopic | undefined {
  const [first] = list;
  const parent = isTopic(first) ? first.parent : null;
  return isTopic(parent) && parent.children === list && isAlive(parent) ? parent : undefined;
}
