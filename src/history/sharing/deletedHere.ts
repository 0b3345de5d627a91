/**
 * What this page has deleted comes back when others had written on it and this page had not heard of that. As long as they
 * are there, their own pages do it; after that, this one alone knows the item and that nobody meant to delete the words. What it
 * has only taken back comes again for any other work, too.
 */
import type { GuidD } from '../../foundation/guid.ts';
import { TRMethodAliasEnum as Methods } from '../../model/properties/edits.ts';
import { isMethod, type TRMain } from '../changeRecords.ts';
import { formerHostsOf, isTakenBack } from './needed.ts';
import { type Draft, isDeletion } from './readStep.ts';
import type { Company } from './thisPage.ts';
import { ASPECT, endsOf, type SharedValue, type SharedValues, type Thing } from './values.ts';
import { wordsOn } from './words.ts';
import { missedOn } from './work.ts';

/** The actions that carry the record of what they delete. */
const DELETIONS: ReadonlySet<number> = new Set([
  Methods.method_Delete_Topic,
  Methods.method_Delete_Relation,
  Methods.method_Delete_Boundary,
]);

export class DeletedHere {
  /** The items, as others would have to make them. */
  readonly #records = new Map<GuidD, Draft['content']>();
  /** For each of them, all that have gone by the same step. */
  readonly #together = new Map<GuidD, ReadonlySet<GuidD>>();
  /** Others have brought these back. */
  readonly #returned = new Set<GuidD>();
  /** Others have worked on these since. */
  readonly #touched = new Set<GuidD>();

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
      const content = this.#records.get(id);
      const ends = back.has(id) || !content ? [] : endsOf(content);
      const isWaiting =
        ends.some((end) => back.has(end)) && ends.some((end) => !back.has(end) && this.values.isDeleted(end));
      return content && isWaiting ? [{ id, aspect: ASPECT.is, content }] : [];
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
    const deletions = drafts.filter(isDeletion);
    if (deletions.length === 0) return;
    const actions = records.flatMap((record) => record.actions).filter(isMethod);
    const recorded = actions.filter(({ alias = 0 }) => DELETIONS.has(alias));
    const texts = new Map(recorded.map(({ itemGuid, values }) => [itemGuid, values[0]]));
    const deleted = new Set(deletions.map(({ id }) => id));
    for (const { id, content } of deletions) {
      const known = this.values.get({ id, aspect: ASPECT.is });
      // The undo of a creation names no record, but others know one.
      const text = texts.get(id) ?? known?.text;
      if (text) this.#records.set(id, { itemType: content.itemType, text, owner: known?.owner });
      this.#together.set(id, deleted);
    }
    for (const id of deleted) this.#touched.delete(id);
  }

  /** These are about to go, since an earlier page has deleted them. */
  keep(items: Iterable<Draft>): void {
    for (const { id, aspect, content } of items)
      if (aspect === ASPECT.is && content.text) this.#records.set(id, content);
  }

  /** Others have written this. */
  hear(thing: Thing): void {
    if (this.#records.size === 0) return;
    const { id, aspect } = thing;
    if (aspect === ASPECT.is && !this.values.isDeleted(id) && this.#records.delete(id)) {
      // Nobody was working there when it comes back by an undo of somebody who had deleted it, too.
      if (!this.values.get(thing)?.isBack) this.#returned.add(this.values.get(thing)?.owner ?? id);
    }
    // Whoever hangs a topic elsewhere means its branch, too.
    const branch = aspect === ASPECT.parent ? this.#together.get(id) : undefined;
    for (const item of [...this.values.concernedBy(thing), ...(branch ?? [])]) this.#touched.add(item);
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
    for (const id of this.#touched) {
      const work = this.#missedOn(id);
      const items = work ? this.#neededFor(id) : [];
      if (!work || items.length === 0) this.#touched.delete(id);
      else if (isUrgent || !this.#isLeftTo(work)) for (const item of items) missed.set(item.id, item);
    }
    return [...missed.values()];
  }

  /** The page where the last of it was done does it while it is there. But an undo also hangs topics on what is gone there. */
  #isLeftTo({ page, isBack }: SharedValue): boolean {
    return !isBack && page !== this.company.page && this.company.whoIs(page) !== undefined;
  }

  /** The last work that nobody meant to delete. A line that is there may lack an end: that is missed when the line has words. */
  #missedOn(id: GuidD): SharedValue | undefined {
    const deletion = this.values.isDeleted(id) && this.values.get({ id, aspect: ASPECT.is });
    return deletion
      ? missedOn(this.values, id, deletion)[0]
      : wordsOn(this.values, id).find(({ text }) => text);
  }

  /** What is deleted at the word of this page, of an item and of what a line cannot be without. */
  #neededFor(item: GuidD): Draft[] {
    const drafts: Draft[] = [];
    const needed = new Set([item]);
    // A set goes on to what is added while it is gone through.
    for (const id of needed) {
      const present = this.values.get({ id, aspect: ASPECT.is });
      const isDeletedHere = present?.text === undefined && this.#records.has(id);
      const content = isDeletedHere ? this.#records.get(id) : present;
      if (content?.text === undefined) continue;
      for (const end of endsOf(content)) needed.add(end);
      if (!isDeletedHere) continue;
      drafts.push({ id, aspect: ASPECT.is, content });
      for (const host of formerHostsOf(content)) if (isTakenBack(this.values, host)) needed.add(host);
    }
    return drafts;
  }
}
