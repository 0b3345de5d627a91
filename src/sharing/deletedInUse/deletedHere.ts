/**
 * Brings back items that this page has deleted without knowing what others had written on them. The pages of those writers do it
 * while they are there; when they have left, only this page still has the items' records. Items that were deleted by an undo or
 * redo come back for any other work on them, too.
 */
import type { Guid } from '../../foundation/guid.ts';
import { type EditRecord, isMethod } from '../../history/changeRecords.ts';
import { ItemType } from '../../model/properties/editEnums.ts';
import { MethodId } from '../../model/properties/edits.ts';
import { wordsOn } from '../conflicts/words.ts';
import { timesOfWork, unknownWorkOn } from '../conflicts/workOnItems.ts';
import { isDeletion, type ValueDraft } from '../readStep.ts';
import type { Participants } from '../sharingPorts.ts';
import {
  ASPECT,
  dependenciesIn,
  endsOf,
  NOT_BY_USER,
  type SharedValue,
  type SharedValues,
  type ValueKey,
} from '../values.ts';
import { endsCutOffFrom, formerDependenciesOf, isDeletedByUndo } from './needed.ts';

/** The actions that carry the record of what they delete. */
const DELETIONS: ReadonlySet<number> = new Set([
  MethodId.method_Delete_Topic,
  MethodId.method_Delete_Relation,
  MethodId.method_Delete_Boundary,
]);

export class DeletedHere {
  /** By deleted item, the record from which others can make it again. */
  readonly #records = new Map<Guid, ValueDraft['content']>();
  /** By deleted item, all items that were deleted by the same step. */
  readonly #deletedTogether = new Map<Guid, ReadonlySet<Guid>>();
  /** Items that others have brought back. */
  readonly #returned = new Set<Guid>();
  /** Items that others have worked on since. */
  readonly #touched = new Set<Guid>();

  constructor(
    private readonly values: SharedValues,
    private readonly participants: Participants,
  ) {}

  /**
   * A step of this page may bring back items. Returns the lines that were deleted with them, and whose other end somebody else
   * has deleted: others are told that such a line exists, and it shows as soon as both ends do.
   */
  waitingLines(drafts: readonly ValueDraft[]): ValueDraft[] {
    const present = drafts.filter(
      ({ aspect, content }) => aspect === ASPECT.record && content.text !== undefined,
    );
    const back = new Set(present.map(({ id }) => id));
    // Collected in a set first, as one step may have deleted thousands of items.
    const steps = new Set(Array.from(back, (id) => this.#deletedTogether.get(id)));
    const gone = Array.from(steps, (ids) => [...(ids ?? [])]).flat();
    return gone.flatMap((id) => {
      const content = this.#records.get(id);
      const ends = back.has(id) || !content ? [] : endsOf(content);
      const isWaiting =
        ends.some((end) => back.has(end)) && ends.some((end) => !back.has(end) && this.values.isDeleted(end));
      if (!content || !isWaiting) return [];
      // Words that others write on the line from now on bring back its other end.
      const knownWords = timesOfWork(this.values, id);
      return [{ id, aspect: ASPECT.record, content: { ...content, knownWords } }];
    });
  }

  /** Remembers what a step of this page deletes. Has to be called before the values of the step are written. */
  note(drafts: readonly ValueDraft[], records: readonly EditRecord[]): void {
    // Items that were restored or pasted are not deleted any more, so later work on them brings nothing back.
    for (const { id, aspect, content } of drafts) {
      if (aspect !== ASPECT.record || content.text === undefined) continue;
      this.#records.delete(id);
      this.#deletedTogether.delete(id);
    }
    const deletions = drafts.filter(isDeletion);
    if (deletions.length === 0) return;
    const actions = records.flatMap((record) => record.actions).filter(isMethod);
    const recorded = actions.filter(({ kind = 0 }) => DELETIONS.has(kind));
    const texts = new Map(recorded.map(({ itemGuid, values }) => [itemGuid, values[0]]));
    const deleted = new Set(deletions.map(({ id }) => id));
    for (const { id, content } of deletions) {
      const known = this.values.get({ id, aspect: ASPECT.record });
      // The undo of a creation has no record of the item, but the shared value has.
      const text = texts.get(id) ?? known?.text;
      if (text) this.#records.set(id, { itemType: content.itemType, text, owner: known?.owner });
      this.#deletedTogether.set(id, deleted);
    }
    for (const id of deleted) this.#touched.delete(id);
  }

  /** Remembers items that are about to be removed here because an earlier page has deleted them. */
  keep(items: Iterable<ValueDraft>): void {
    for (const { id, aspect, content } of items)
      if (aspect === ASPECT.record && content.text) this.#records.set(id, content);
  }

  /** Called for each value that others have written. */
  noteOthersValue(valueKey: ValueKey): void {
    if (this.#records.size === 0) return;
    const { id, aspect } = valueKey;
    if (aspect === ASPECT.record && !this.values.isDeleted(id) && this.#records.delete(id)) {
      // An undo by somebody who had deleted it, too, does not mean that anybody was working there.
      if (!this.values.get(valueKey)?.isBack) this.#returned.add(this.values.get(valueKey)?.owner ?? id);
    }
    // To hang a topic elsewhere is work on its whole branch.
    const branch = aspect === ASPECT.parent ? this.#deletedTogether.get(id) : undefined;
    for (const item of branch ?? []) this.#touched.add(item);
    this.noteWork(valueKey);
  }

  /** What a value concerns may have been deleted here, and have to come back for it. */
  noteWork(valueKey: ValueKey): void {
    for (const item of this.values.concernedBy(valueKey)) this.#touched.add(item);
  }

  takeReturned(): Guid[] {
    const returned = [...this.#returned];
    this.#returned.clear();
    return returned;
  }

  has(id: Guid): boolean {
    return this.#records.has(id);
  }

  /** What a relationship that was deleted here ended at, or what a boundary enclosed. Undefined for other items. */
  endsOfLine(id: Guid): readonly Guid[] | undefined {
    const content = this.#records.get(id);
    if (content?.itemType === ItemType.relation) return endsOf(content);
    return content?.itemType === ItemType.boundary ? formerDependenciesOf(content) : undefined;
  }

  /** What this page has to bring back now. If urgent, also what other pages would bring back. */
  recordsToBringBack(isUrgent = false): ValueDraft[] {
    const missed = new Map<Guid, ValueDraft>();
    for (const id of this.#touched) {
      const work = this.#missedOn(id);
      const items = work ? this.#neededFor(id) : [];
      if (!work || items.length === 0) this.#touched.delete(id);
      else if (isUrgent || !this.#isBroughtBackByWriter(work))
        for (const item of items) missed.set(item.id, item);
    }
    return [...missed.values()];
  }

  /**
   * Whether the page of the last work brings the item back. It can't if it lacks the item, and has hung a topic there by an undo,
   * or by bringing that topic back.
   */
  #isBroughtBackByWriter({ page, isBack, itemType, kind }: SharedValue): boolean {
    const lacksItem = isBack || (itemType !== undefined && kind === NOT_BY_USER);
    return !lacksItem && page !== this.participants.page && this.participants.whoIs(page) !== undefined;
  }

  /** The last work that nobody meant to delete. Also the words of a line that exists, as it may lack a deleted end. */
  #missedOn(id: Guid): SharedValue | undefined {
    const deletion = this.values.isDeleted(id) && this.values.get({ id, aspect: ASPECT.record });
    return deletion
      ? unknownWorkOn(this.values, id, deletion)[0]
      : wordsOn(this.values, id).find(({ text }) => text);
  }

  /** The records of an item and of all that it needs, such as the ends of a line, as far as this page has deleted them. */
  #neededFor(item: Guid): ValueDraft[] {
    const drafts: ValueDraft[] = [];
    const needed = new Set([item]);
    // The loop also visits what is added to the set meanwhile.
    for (const id of needed) {
      const present = this.values.get({ id, aspect: ASPECT.record });
      const isDeletedHere = present?.text === undefined && this.#records.has(id);
      const content = isDeletedHere ? this.#records.get(id) : present;
      if (content?.text === undefined) continue;
      // A line that exists is asked about only for its words.
      const isForWords = id === item && !isDeletedHere;
      for (const end of isForWords ? endsCutOffFrom(id, this.values) : endsOf(content)) needed.add(end);
      if (!isDeletedHere) continue;
      drafts.push({ id, aspect: ASPECT.record, content });
      for (const parent of this.#parentsOf(id, content))
        if (isDeletedByUndo(this.values, parent)) needed.add(parent);
    }
    return drafts;
  }

  /** What a deleted item will hang on when it is back: others may have hung it elsewhere than its record says. */
  #parentsOf(id: Guid, content: ValueDraft['content']): readonly Guid[] {
    const parentKey = { id, aspect: ASPECT.parent };
    const parent = this.values.get(parentKey);
    return parent ? dependenciesIn(parentKey, parent) : formerDependenciesOf(content);
  }
}
