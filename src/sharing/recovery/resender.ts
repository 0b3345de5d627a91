/**
 * Sends work again that the others may not have, since it was done while the connection was broken, on a page that has closed
 * since, or in a room that has ended.
 */
import type { Guid } from '../../foundation/guid.ts';
import type { DeletedHere } from '../deletedInUse/deletedHere.ts';
import { needsItem } from '../deletedInUse/needed.ts';
import { putOnNewTopics, takeLostWords } from '../deletedInUse/rescuedWords.ts';
import type { Outgoing } from '../outgoing/outgoing.ts';
import type { OverlapResolver } from '../overlaps/overlapResolver.ts';
import { idsOf } from '../overlaps/placed.ts';
import { readItems } from '../readStep.ts';
import type { Session } from '../sharingPorts.ts';
import { ASPECT, NOT_BY_USER, readKey, readValue, textOfKey, type ValueKey } from '../values.ts';
import { type Copy, workFrom } from './earlierCopy.ts';
import { withOffsets } from './oldPlaceFormat.ts';
import { isWrittenDeletion, sortUnsent } from './sortUnsent.ts';
import type { UnsentValue, UnsentValues } from './unsentInMemory.ts';

interface Parts extends Copy {
  readonly session: Session;
  readonly outgoing: Outgoing;
  readonly deletedHere: DeletedHere;
  readonly overlapResolver: OverlapResolver;
}

/** Whether others had received a value before they changed anything there: then they have replaced or deleted it knowingly. */
type WasHeard = (key: string, written: UnsentValue) => boolean;

export class Resender {
  constructor(private readonly parts: Parts) {}

  /**
   * Sends values that may not have reached the others, as if they were written now. That may be days later: whatever has been
   * changed since stays.
   */
  resend(written: UnsentValues): void {
    const missed = new Map([...written].filter(([key]) => !this.#isGivenUp(key, written)));
    const entries = [...withOffsets(missed, this.parts.values, this.parts.updater)];
    // Deletions follow, since they name the page's own words on the item by their new times. `formerPlace` has to be later than
    // those.
    const turnOf = ([key, { text }]: readonly [string, UnsentValue]) =>
      readKey(key)?.aspect === ASPECT.formerPlace ? 2 : Number(isWrittenDeletion(key, text));
    for (const turn of [0, 1, 2]) {
      const part = entries.filter((entry) => turnOf(entry) === turn);
      if (part.length > 0) this.#resendTurn(new Map(part));
    }
  }

  /** Whether a value is work on an item that both this page and somebody else have deleted: it is not sent again. */
  #isGivenUp(key: string, written: UnsentValues): boolean {
    const valueKey = readKey(key);
    const value = readValue(written.get(key)?.text);
    if (!valueKey || !value || !(needsItem(valueKey) || value.owner)) return false;
    return this.parts.values.concernedBy(valueKey, value).some((id) => {
      const item = textOfKey({ id, aspect: ASPECT.record });
      const mine = written.get(item);
      return mine !== undefined && isWrittenDeletion(item, mine.text) && this.parts.values.isDeleted(id);
    });
  }

  #resendTurn(written: UnsentValues): void {
    const { deletedHere, map, session, values, updater, overlapResolver, outgoing } = this.parts;
    const work = sortUnsent(written, this.parts, session);
    if (work.unsent.size > 0) session.send(work.unsent, work.replaced);
    const items = work.valueKeys.filter(({ aspect }) => aspect === ASPECT.record).map(({ id }) => id);
    const going = items.filter((id) => values.isDeleted(id));
    deletedHere.keep(readItems(map, going));
    // On a page that has just opened, topics were not measured before, so `placed` lacks those that have grown.
    const placed = updater.update(NOT_BY_USER, work.valueKeys);
    // The stored map may lack the parents on which these topics hang again, so others can't find their places by it.
    const again = map.getTopics([...new Set(work.valueKeys.map(({ id }) => id))]);
    const unknown = again.filter((topic) => !updater.places.isKnownToOthers(topic));
    outgoing.write(updater.places.readShown(unknown), NOT_BY_USER);
    const brought = new Set([...work.valueKeys.map(({ id }) => id), ...placed, ...work.blocking]);
    const mine = new Set([...brought, ...work.arrived.keys()]);
    overlapResolver.notePlaced(mine);
    // The pages that wrote the values in `arrived` did not know what others have changed since.
    const pages = new Set([...work.arrived.values()].map(({ page }) => page));
    const theirs = work.arrived.size > 0 ? this.#changedByOthersThan(pages) : [];
    overlapResolver.separate({ mine, theirs: new Set([...brought, ...theirs]) });
    if (work.joined.length > 0 && !session.readOnly) {
      outgoing.write(work.joined, NOT_BY_USER);
      updater.update(NOT_BY_USER, work.joined);
    }
    if (work.ownTextsReplaced.length > 0) session.news.onOwnTextsReplaced(work.ownTextsReplaced);
    if (work.lineConflicts.length > 0) session.news.onLineConflicts(work.lineConflicts);
  }

  /** Topics that others than these pages have changed. */
  #changedByOthersThan(pages: ReadonlySet<string>): ReadonlySet<Guid> {
    const isTheirs = (valueKey: ValueKey) => !pages.has(this.parts.values.get(valueKey)?.page ?? '');
    return idsOf(this.parts.map.topics.filter(({ id }) => this.parts.values.aspectsOf(id).some(isTheirs)));
  }

  /**
   * Sends again what a closed page has left behind. Returns the values that had arrived. All others were sent anew, were saved on
   * new topics, or have given way, and must not be sent again.
   */
  resendFromClosedPage(left: UnsentValues, wasHeard: WasHeard = () => false): UnsentValues {
    const { session, map, values, updater, former } = this.parts;
    const holds = ([key, { text }]: readonly [string, UnsentValue]) => values.isCurrent(key, text);
    const written = new Map([...left].filter((entry) => holds(entry) || !wasHeard(...entry)));
    const isThere = (id: Guid) => updater.find(id) !== null;
    const lost = takeLostWords(written, values, isThere, (valueKey) => former.lastOf(valueKey));
    this.resend(written);
    if (lost.length > 0) session.news.onSavedWords(putOnNewTopics(map, lost));
    return new Map([...left].filter(holds));
  }

  /** Sends what was written in an earlier copy of the map; everything in that copy when the stored map is older. */
  resendFromCopy(
    { parts: earlier }: Resender,
    written: UnsentValues,
    isOlder = false,
    wasHeard: WasHeard = () => false,
  ): void {
    const unheard = new Map([...written].filter((entry) => !wasHeard(...entry)));
    this.resend(workFrom(earlier, this.parts, unheard, isOlder, this.parts.session));
  }
}
