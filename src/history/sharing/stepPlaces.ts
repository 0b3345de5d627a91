/**
 * Undo replays the ways that topics went in a step. These are wrong once others have turned their branch or taken it
 * elsewhere, so each step remembers the places that it has replaced.
 */
import type { GuidD } from '../../foundation/guid.ts';
import type { TRMain } from '../changeRecords.ts';
import type { Draft } from './readStep.ts';
import { keyOf, type Thing } from './values.ts';

/** A place that a step of one's own has changed. */
export interface Exchange {
  readonly place: Thing;
  /** As texts; nothing where nobody knew a place yet, or where it follows from the others. */
  readonly before: string | undefined;
  readonly after: string | undefined;
}

/** Where the undo or redo of such a step brings a topic. */
export interface WayBack {
  readonly to: Draft;
  /** Where the step had left it, as a text, if that is known. */
  readonly from: string | undefined;
}

export class StepPlaces {
  readonly #steps = new Map<GuidD | undefined, readonly Exchange[]>();
  /** Those of steps that are still open. */
  #open: Exchange[] = [];

  /** One's own step changes these places. */
  note(records: readonly TRMain[], exchanges: readonly Exchange[]): void {
    this.#open.push(...exchanges);
    // All of them are undone together.
    for (const { guid } of records) {
      this.#steps.set(guid, this.#open);
      this.#open = [];
    }
  }

  /** What undoing or redoing these steps restores; nothing when one was made before the map was shared. */
  wayBack(records: readonly TRMain[], isUndo: boolean): readonly WayBack[] | undefined {
    const back = new Map<string, WayBack>();
    for (const { guid } of records) {
      const exchanges = this.#steps.get(guid);
      if (!exchanges) return undefined;
      for (const { place, before, after } of exchanges) {
        const [text, from] = isUndo ? [before, after] : [after, before];
        const key = keyOf(place);
        if (text !== undefined)
          back.set(key, { to: { ...place, content: { text } }, from: back.get(key)?.from ?? from });
      }
    }
    return [...back.values()];
  }
}
