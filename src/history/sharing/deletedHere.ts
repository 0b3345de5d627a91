/**
 * What this page has deleted comes back when others had written on it and this page had not heard of that. As long as they
 * are there, their own pages do it; after that, this one alone knows the item and that nobody meant to delete the words.
 */
import type { GuidD } from '../../foundation/guid.ts';
import { TRItemTypeEnum } from '../../model/properties/editEnums.ts';
import { TRMethodAliasEnum as Methods } from '../../model/properties/edits.ts';
import { isMethod, type TRMain } from '../changeRecords.ts';
import { endsOf } from './needed.ts';
import { type Draft, isDeletion } from './readStep.ts';
import type { Company } from './thisPage.ts';
import { ASPECT, readValue, type SharedValue, type SharedValues, type Thing, wereKnown } from './values.ts';
import { isWords, lastWordsOn, TEXTS } from './words.ts';

interface Words {
  /** What they were written on. */
  readonly id: GuidD;
  readonly value: SharedValue;
}

/** The actions that carry the record of what they delete. */
const DELETIONS: ReadonlySet<number> = new Set([
  Methods.method_Delete_Topic,
  Methods.method_Delete_Relation,
  Methods.method_Delete_Boundary,
]);

export class DeletedHere {
  /** The items' records. */
  readonly #records = new Map<GuidD, string>();
  /** For each of them, all that have gone by the same step. */
  readonly #together = new Map<GuidD, ReadonlySet<GuidD>>();
  /** Others have brought these back. */
  readonly #returned = new Set<GuidD>();
  /** Words of others that have come since. */
  readonly #words = new Set<Words>();

  constructor(
    private readonly values: SharedValues,
    private readonly company: Company,
  ) {}

  /**
   * A step of one's own brings these back. The lines that had gone with them come, too, but somebody else may have cut the other
   * end: so others are told that such a line is there, and it shows as soon as both ends do.
   */
  waitingLines(drafts: readonly Draft[]): Draft[] {
    const present = drafts.filter(
      ({ aspect, content }) => aspect === ASPECT.is && content.text !== undefined,
    );
    const back = new Set(present.map(({ id }) => id));
    // Thousands may have gone in one step.
    const steps = new Set(Array.from(back, (id) => this.#together.get(id)));
    const gone = Array.from(steps, (ids) => [...(ids ?? [])]).flat();
    return gone.flatMap((id) => {
      const content = { itemType: TRItemTypeEnum.relation, text: this.#records.get(id) };
      const ends = back.has(id) ? [] : endsOf(content);
      const isWaiting =
        ends.some((end) => back.has(end)) && ends.some((end) => !back.has(end) && this.values.isDeleted(end));
      return isWaiting ? [{ id, aspect: ASPECT.is, content }] : [];
    });
  }

  /** A step of one's own. To be called before its values are written. */
  note(drafts: readonly Draft[], records: readonly TRMain[]): void {
    // What has been taken back or pasted is not missing any more: whoever moves it later brings nothing back.
    for (const { id, aspect, content } of drafts) {
      if (aspect !== ASPECT.is || content.text === undefined) continue;
      this.#records.delete(id);
      this.#together.delete(id);
    }
    const deleted = new Set(drafts.filter(isDeletion).map(({ id }) => id));
    if (deleted.size === 0) return;
    const actions = records.flatMap((record) => record.actions).filter(isMethod);
    const deletions = actions.filter(({ alias = 0 }) => DELETIONS.has(alias));
    const texts = new Map(deletions.map(({ itemGuid, values }) => [itemGuid, values[0]]));
    for (const id of deleted) {
      // The undo of a creation names no record, but others know one.
      const text = texts.get(id) ?? this.values.get({ id, aspect: ASPECT.is })?.text;
      if (text) this.#records.set(id, text);
      this.#together.set(id, deleted);
    }
    for (const words of this.#words) if (deleted.has(words.id)) this.#words.delete(words);
  }

  /** These are about to go, since an earlier page has deleted them. */
  keep(items: Iterable<Draft>): void {
    for (const { id, aspect, content } of items)
      if (aspect === ASPECT.is && content.text) this.#records.set(id, content.text);
  }

  /** Others have written this. `outdone` tells what two people have written there without knowing of each other. */
  hear(thing: Thing, outdone: () => readonly unknown[]): void {
    if (this.#records.size === 0) return;
    const { id, aspect } = thing;
    if (aspect === ASPECT.is && !this.values.isDeleted(id) && this.#records.delete(id)) {
      // Nobody was working there when it comes back by an undo of somebody who had deleted it, too.
      if (!this.values.get(thing)?.isBack) this.#returned.add(id);
    }
    if (!isWords(thing)) return;
    // Of two notes or lists of links both stay.
    const values = [this.values.get(thing), ...(TEXTS.has(aspect) ? [] : outdone().map(readValue))];
    // Nobody misses an empty text.
    for (const value of values)
      if (value?.text && value.page !== this.company.page) this.#words.add({ id, value });
  }

  takeReturned(): GuidD[] {
    const returned = [...this.#returned];
    this.#returned.clear();
    return returned;
  }

  has(id: GuidD): boolean {
    return this.#records.has(id);
  }

  /** What this page has to bring back now; also what others would, when there is no time for that. */
  missed(isUrgent = false): Draft[] {
    const missed = new Map<GuidD, Draft>();
    for (const words of this.#words) {
      const items = this.#neededFor(words.id);
      const isKnown = wereKnown(this.values.get({ id: words.id, aspect: ASPECT.is }) ?? {}, words.value.time);
      if (items.length === 0) this.#words.delete(words);
      else if (!isKnown && (isUrgent || this.#isLeftToMe(words)))
        for (const item of items) missed.set(item.id, item);
    }
    return [...missed.values()];
  }

  /** The page of whoever wrote the last words there does it while it is there. */
  #isLeftToMe({ id, value: { page } }: Words): boolean {
    return lastWordsOn(this.values, id)?.page !== page || !this.company.whoIs(page);
  }

  /** What is deleted at the word of this page, of an item and of what a line cannot be without. */
  #neededFor(item: GuidD): Draft[] {
    const drafts: Draft[] = [];
    const needed = new Set([item]);
    // A set goes on to what is added while it is gone through.
    for (const id of needed) {
      const { itemType, text } = this.values.get({ id, aspect: ASPECT.is }) ?? {};
      const isDeletedHere = text === undefined && this.#records.has(id);
      const content = { itemType, text: isDeletedHere ? this.#records.get(id) : text };
      if (content.text === undefined) continue;
      if (isDeletedHere) drafts.push({ id, aspect: ASPECT.is, content });
      for (const end of endsOf(content)) needed.add(end);
    }
    return drafts;
  }
}
