import type { GuidD } from '../../foundation/guid.ts';
import type { PMapDocument } from '../../model/live/map.ts';

/** What was placed here and may be unknown to the others. */
export class Untold {
  /** Each with the change that placed it last. */
  readonly #placed = new Map<GuidD, ReadonlySet<GuidD>>();

  get ids(): ReadonlySet<GuidD> {
    return new Set(this.#placed.keys());
  }

  note(placed: ReadonlySet<GuidD>): void {
    for (const id of placed) this.#placed.set(id, placed);
  }

  /**
   * To be called before everything is exchanged with the others; the result after it. What is hidden then is not
   * forgotten: nobody makes room for it before it shows.
   */
  ask(map: PMapDocument): () => void {
    const asked = [...this.#placed];
    return () => {
      for (const [id, placed] of asked) {
        const isHidden = map.getTopicByUID(id)?.isVisible === false;
        if (!isHidden && this.#placed.get(id) === placed) this.#placed.delete(id);
      }
    };
  }
}
