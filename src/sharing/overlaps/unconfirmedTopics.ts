import type { Guid } from '../../foundation/guid.ts';
import type { MindMap } from '../../model/live/map.ts';

/** Remembers the topics that were placed on this page, until the others know of it. */
export class UnconfirmedTopics {
  /** Each with the change that placed it last. */
  readonly #placed = new Map<Guid, ReadonlySet<Guid>>();

  get ids(): ReadonlySet<Guid> {
    return new Set(this.#placed.keys());
  }

  note(placed: ReadonlySet<Guid>): void {
    for (const id of placed) this.#placed.set(id, placed);
  }

  /**
   * Called before everything is exchanged with the others. Returns a function to call after it, which forgets the topics that the
   * others know by then. Hidden ones are kept, as nobody makes room for them before they show.
   */
  beginExchange(map: MindMap): () => void {
    const asked = [...this.#placed];
    return () => {
      for (const [id, placed] of asked) {
        const isHidden = map.getTopic(id)?.isVisible === false;
        if (!isHidden && this.#placed.get(id) === placed) this.#placed.delete(id);
      }
    };
  }
}
