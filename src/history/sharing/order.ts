/**
 * Puts siblings into the order in which they were made, those of the stored map first. It is the order that they have
 * when the map is opened the next time, whoever has saved it.
 */
import type { GuidD } from '../../foundation/guid.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { Beginning } from './beginning.ts';
import { ASPECT, type SharedValues } from './values.ts';

interface Listed {
  readonly guID: GuidD;
}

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
      this.#sort(topic.children);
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
    const wish = this.values.get({ id: guID, aspect: ASPECT.properties })?.text?.split(',') ?? [];
    const placeOf = ({ guID: id }: Listed) => {
      const place = wish.indexOf(id);
      return place < 0 ? wish.length : place;
    };
    const { customProperties } = customizeProperties;
    customProperties.sort((a, b) => placeOf(a) - placeOf(b) || this.#compare(a.guID, b.guID));
    if (customProperties.some(({ orderIndex }, place) => orderIndex.getValue() !== place)) {
      customizeProperties.reBuildIndex();
    }
  }

  /** Most lists are in order already. */
  #sort(list: Listed[]): void {
    for (let i = 1; i < list.length; i++) {
      const [a, b] = [list[i - 1], list[i]];
      if (a && b && this.#compare(a.guID, b.guID) > 0) {
        list.sort((first, second) => this.#compare(first.guID, second.guID));
        return;
      }
    }
  }

  #compare(a: GuidD, b: GuidD): number {
    const [first, second] = [this.beginning.placeOf(a), this.beginning.placeOf(b)];
    if (first !== undefined && second !== undefined) return first - second;
    if (first !== undefined || second !== undefined) return first === undefined ? 1 : -1;
    return this.#made(a) - this.#made(b) || (a < b ? -1 : Number(a > b));
  }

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
