/**
 * Puts siblings into the order in which they were made, those of the stored map first, unless somebody has given them
 * another one. It is the order that they have when the map is opened the next time, whoever has saved it.
 */
import type { GuidD } from '../../foundation/guid.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { Beginning } from './beginning.ts';
import type { Draft } from './readStep.ts';
import { ASPECT, type SharedValues, type Thing } from './values.ts';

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

  /** After items have come, or topics hang elsewhere. */
  settle(): void {
    const { topics, floats, relationships, boundaries } = this.map;
    for (const list of [topics, floats, relationships, boundaries]) this.#sort(list);
    for (const item of [...topics, ...relationships, ...boundaries]) {
      this.#sort(item.callouts);
      this.#sort(item.relationships);
    }
    for (const topic of topics) {
      this.#sort(topic.children, this.#orderOf({ id: topic.guID, aspect: ASPECT.subtopics }));
      this.#sort(topic.boundaries);
    }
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
  untold(changed: ReadonlySet<unknown>): Draft[] {
    return this.map.topics.flatMap(({ guID: id, children }) => {
      const thing = { id, aspect: ASPECT.subtopics };
      if (!changed.has(children) || isSorted(children, this.#orderOf(thing))) return [];
      return [{ ...thing, content: { text: children.map(({ guID }) => guID).join(',') } }];
    });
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
