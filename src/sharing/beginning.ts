/**
 * How a map was when it was opened. Everybody who shares it began with the same stored map, so this needs no values:
 * it holds for every item that nobody has touched.
 */
import { Guid } from '../foundation/guid.ts';
import type { MindMap } from '../model/live/map.ts';

/** Where a topic belongs, whether or not its parent is there at the moment. */
export interface ParentLink {
  /** The empty identifier for none. */
  readonly parent: Guid;
  /** The topic's type there. */
  readonly type: number;
  /** When it was hung there. */
  readonly time: number;
}

export class Beginning {
  readonly parentLinks = new Map<Guid, ParentLink>();
  /** The topics inside each boundary. */
  readonly enclosed = new Map<Guid, readonly Guid[]>();
  readonly #ranks = new Map<Guid, number>();

  constructor(map: MindMap) {
    const { topics, relationships, boundaries, mapIcons, mapImages } = map;
    for (const { id, parent, topicType } of topics) {
      this.parentLinks.set(id, { parent: parent?.id ?? Guid.empty, type: topicType.getValue(), time: 0 });
    }
    for (const { id, enclosed } of boundaries) {
      this.enclosed.set(
        id,
        enclosed.map((topic) => topic.id),
      );
    }
    const properties = topics.flatMap(({ customProperties }) => customProperties);
    const lists = [topics, relationships, boundaries, properties, mapIcons.icons, mapImages.images];
    for (const { id } of lists.flat()) {
      if (!this.#ranks.has(id)) this.#ranks.set(id, this.#ranks.size);
    }
  }

  /** Where an item comes in the order of the stored map. */
  rankOf(id: Guid): number | undefined {
    return this.#ranks.get(id);
  }

  /** The map has just been stored, and whoever opens it now finds its items in this order. */
  reorder(ids: Iterable<Guid>): void {
    let rank = 0;
    for (const id of ids) this.#ranks.set(id, rank++);
  }
}
