/**
 * Undo replays the ways that topics went in a step. These are wrong once others have turned their branch or taken it
 * elsewhere, so each step remembers the places that it has replaced.
 */
import type { GuidD } from '../../foundation/guid.ts';
import type { TRMain } from '../changeRecords.ts';
import { shiftedPlace } from './places.ts';
import type { Draft } from './readStep.ts';
import { type Arrived, keyOf, type SharedValue, type SharedValues, type Thing } from './values.ts';

/** A place that a step of one's own has changed. */
export interface Exchange {
  readonly place: Thing;
  /** As texts; nothing where nobody knew a place yet, or where it follows from the others. */
  before: string | undefined;
  after: string | undefined;
  /** Somebody else has changed it at the same time, and only one of the two ways holds. */
  isMet?: boolean;
}

/** Where the undo or redo of such a step brings a topic. */
export interface WayBack {
  readonly to: Draft;
  /** Where the step had left it, as a text, if that is known. */
  readonly from: string | undefined;
}

interface Step {
  readonly exchanges: readonly Exchange[];
  readonly number: number;
}

/** Where a topic would stand without the room that was made there. */
const homeIn = (value: SharedValue | undefined) => value?.home ?? value?.text;

export class StepPlaces {
  readonly #steps = new Map<GuidD | undefined, Step>();
  readonly #byTopic = new Map<GuidD, Exchange[]>();
  /** By column, how many steps there were when room was last made in it. */
  readonly #rooms = new Map<string, number>();
  /** Those of steps that are still open. */
  #open: Exchange[] = [];

  constructor(private readonly values: SharedValues) {}

  /** One's own step changes these places. */
  note(records: readonly TRMain[], exchanges: readonly Exchange[]): void {
    this.#open.push(...exchanges);
    for (const exchange of exchanges) {
      const { id } = exchange.place;
      const earlier = this.#byTopic.get(id);
      if (earlier) earlier.push(exchange);
      else this.#byTopic.set(id, [exchange]);
    }
    // All of them are undone together.
    for (const { guid } of records) {
      this.#steps.set(guid, { exchanges: this.#open, number: this.#steps.size });
      this.#open = [];
    }
  }

  /**
   * Others have moved a topic: what undo and redo restore moves as far. But where they did so at the same time as the step, undo
   * brings the topic to where both had found it.
   */
  hear(place: Arrived, isMet: () => boolean): void {
    const now = this.values.get(place);
    if (now?.home !== undefined) this.noteRoom(place);
    const exchanges = this.#byTopic.get(place.id)?.filter((each) => each.place.aspect === place.aspect);
    if (!exchanges?.length) return;
    const areMet = isMet();
    const shift = (text: string | undefined) => shiftedPlace(text, homeIn(place.before), homeIn(now)) ?? text;
    for (const exchange of exchanges) {
      exchange.isMet ||= areMet;
      if (!exchange.isMet)
        Object.assign(exchange, { before: shift(exchange.before), after: shift(exchange.after) });
    }
  }

  /** A page has made room there where the work of several people came together. */
  noteRoom({ aspect }: Thing): void {
    this.#rooms.set(aspect, this.#steps.size);
  }

  /** Whether room was made in that column after one of these steps. */
  hasRoomSince(column: string, records: readonly TRMain[]): boolean {
    const rooms = this.#rooms.get(column) ?? 0;
    return records.some(({ guid }) => (this.#steps.get(guid)?.number ?? rooms) < rooms);
  }

  /** What undoing or redoing these steps restores; nothing when one was made before the map was shared. */
  wayBack(records: readonly TRMain[], isUndo: boolean): readonly WayBack[] | undefined {
    const back = new Map<string, WayBack>();
    for (const { guid } of records) {
      const step = this.#steps.get(guid);
      if (!step) return undefined;
      for (const { place, before, after } of step.exchanges) {
        const [text, from] = isUndo ? [before, after] : [after, before];
        const key = keyOf(place);
        if (text !== undefined)
          back.set(key, { to: { ...place, content: { text } }, from: back.get(key)?.from ?? from });
      }
    }
    return [...back.values()];
  }
}
