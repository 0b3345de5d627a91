/** What a page writes: signed, and handed on in whole pieces. */
import type { GuidD } from '../../foundation/guid.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { NotedChanges } from '../../model/live/mapJournal.ts';
import { takesBranches } from '../../model/properties/edits.ts';
import type { Draft } from './readStep.ts';
import { type Replaced, readReplaced } from './replaced.ts';
import { ASPECT, keyOf, type SharedValue, type SharedValues, type Thing, textOfValue } from './values.ts';
import { lastWordsOn } from './words.ts';

export interface Writer {
  /** Names this page among all that have the map open. */
  readonly page: string;
  /** Milliseconds since 1970. */
  now(): number;
  /** Hands on what has changed here, as texts by key, in one piece; and what stood there before. */
  send(values: ReadonlyMap<string, string>, replaced: ReadonlyMap<string, Replaced>): void;
}

export class Outgoing {
  #piece: { values: Map<string, string>; replaced: Map<string, Replaced> } | undefined;
  /** The time of the last of others that the map shows. */
  #seen = 0;

  constructor(
    private readonly map: PMapDocument,
    private readonly values: SharedValues,
    private readonly writer: Writer,
    /** A hand has taken the topic elsewhere, and others may not have heard of it. */
    private readonly isNewlyTaken: (id: GuidD) => boolean,
  ) {}

  /** The map shows these now. */
  see(arrived: readonly Thing[]): void {
    for (const thing of arrived) {
      const value = this.values.get(thing);
      if (value && value.page !== this.writer.page) this.#seen = Math.max(this.#seen, value.time);
    }
  }

  /** Others get all that the work writes at once: they would make room for the first half of it. */
  asOne(work: () => void): void {
    if (this.#piece) {
      work();
      return;
    }
    const piece = { values: new Map<string, string>(), replaced: new Map<string, Replaced>() };
    this.#piece = piece;
    try {
      work();
    } finally {
      this.#piece = undefined;
      if (piece.values.size > 0) this.writer.send(piece.values, piece.replaced);
    }
  }

  write(drafts: Iterable<Draft>, kind: number, changes: readonly NotedChanges[] = []): void {
    this.asOne(() => this.#add(drafts, kind, changes));
  }

  #add(drafts: Iterable<Draft>, kind: number, changes: readonly NotedChanges[]): void {
    const things: Thing[] = [];
    for (const draft of drafts) {
      const before = this.values.get(draft);
      if (before && isSame(before, draft)) continue;
      const value = this.#sign(draft, kind);
      this.values.put(draft, value);
      this.#piece?.values.set(keyOf(draft), textOfValue(value));
      things.push(draft);
    }
    for (const [key, text] of readReplaced(this.map, changes, things))
      if (!this.#piece?.replaced.has(key)) this.#piece?.replaced.set(key, text);
  }

  #sign(draft: Draft, kind: number): SharedValue {
    const time = this.values.nextTime(this.writer.now());
    const hand = takesBranches(kind) ? undefined : this.#untoldHand(draft);
    if (hand) return { ...hand, ...draft.content, time, yields: true };
    const made = HAS_AGE.has(draft.aspect) ? (this.values.get(draft)?.made ?? time) : undefined;
    return { time, page: this.writer.page, kind, made, known: this.#knownFor(draft, kind), ...draft.content };
  }

  /**
   * A hand has taken the topic elsewhere, and now it only makes room there. Others get the last place alone, but have to hear
   * of the hand: they bring along what they have hung on the topic.
   */
  #untoldHand(draft: Draft): SharedValue | undefined {
    const before = draft.aspect === ASPECT.at ? this.values.get(draft) : undefined;
    const isByHand = before?.page === this.writer.page && takesBranches(before.kind);
    return isByHand && this.isNewlyTaken(draft.id) ? before : undefined;
  }

  #knownFor({ id, aspect, content }: Draft, kind: number): number | undefined {
    if (aspect === ASPECT.is && content.text === undefined) return lastWordsOn(this.values, id)?.time ?? 0;
    return aspect === ASPECT.at && takesBranches(kind) ? this.#seen : undefined;
  }
}

/** Items, pictures and recorded views stand in the order in which they were made. */
const HAS_AGE: ReadonlySet<string> = new Set([ASPECT.is, ASPECT.icon, ASPECT.image, ASPECT.view]);

export const isSame = ({ text, isAuto = false }: SharedValue, { content }: Draft): boolean =>
  text === content.text && isAuto === (content.isAuto ?? false);
