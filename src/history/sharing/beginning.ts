/**
 * How a map was when it was opened. Everybody who shares it began with the same stored map, so this needs no values:
 * it holds for every item that nobody has touched.
 */
import { GuidD } from '../../foundation/guid.ts';
import type { PMapDocument } from '../../model/live/map.ts';

/** Where a topic belongs, whether or not its parent is there at the moment. */
export interface Hanging {
  /** The empty identifier for none. */
  readonly host: GuidD;
  /** The topic's type there. */
  readonly type: number;
  /** When it was hung there. */
  readonly time: number;
}

export class Beginning {
  readonly hangings = new Map<GuidD, Hanging>();
  /** The topics inside each boundary. */
  readonly enclosed = new Map<GuidD, readonly GuidD[]>();
  readonly #places = new Map<GuidD, number>();

  constructor(map: PMapDocument) {
    const { topics, relationships, boundaries, mapIcons, mapImages } = map;
    for (const { guID, parent, topicType } of topics) {
      this.hangings.set(guID, { host: parent?.guID ?? GuidD.empty, type: topicType.getValue(), time: 0 });
    }
    for (const { guID, parents } of boundaries) {
      this.enclosed.set(
        guID,
        parents.map((topic) => topic.guID),
      );
    }
    const properties = topics.flatMap(({ customProperties }) => customProperties);
    const lists = [topics, relationships, boundaries, properties, mapIcons.icons, mapImages.images];
    for (const { guID } of lists.flat()) {
      if (!this.#places.has(guID)) this.#places.set(guID, this.#places.size);
    }
  }

  /** The place of an item in the order of the stored map. */
  placeOf(id: GuidD): number | undefined {
    return this.#places.get(id);
  }

  /** The map has just been stored, and whoever opens it now finds its items in this order. */
  reorder(ids: Iterable<GuidD>): void {
    let place = 0;
    for (const id of ids) this.#places.set(id, place++);
  }
}
