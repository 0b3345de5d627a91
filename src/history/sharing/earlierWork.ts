/**
 * What was written on a page, and the others may not have: it was done while the line was broken, on a page that has closed
 * since, or in a room that has ended.
 */
import type { GuidD } from '../../foundation/guid.ts';
import type { DeletedHere } from './deletedHere.ts';
import { type Copy, isWork, workFrom } from './earlierCopy.ts';
import { withWays } from './formerPlaces.ts';
import { isDeletion, sortLeftWork } from './leftWork.ts';
import { bringWords, takeLostWords } from './lostWords.ts';
import type { Outgoing } from './outgoing.ts';
import type { Parting } from './parting.ts';
import { idsOf } from './placed.ts';
import { readItems } from './readStep.ts';
import type { Written } from './replaced.ts';
import type { Session } from './thisPage.ts';
import { ASPECT, keyOf, readKey, readValue, type Thing, UNCHOSEN } from './values.ts';

interface Parts extends Copy {
  readonly session: Session;
  readonly outgoing: Outgoing;
  readonly deleted: DeletedHere;
  readonly parting: Parting;
}

/** Whatever others had before them, they have replaced or deleted knowingly. */
type WasHeard = (key: string, written: Written) => boolean;

export class EarlierWork {
  constructor(private readonly parts: Parts) {}

  /**
   * Says once more what may not have reached the others, as if it were changed now. That may be days later: whatever has
   * been changed since stays.
   */
  repeat(written: ReadonlyMap<string, Written>): void {
    const missed = new Map([...written].filter(([key]) => !this.#isGivenUp(key, written)));
    const entries = [...withWays(missed, this.parts.values, this.parts.bringer)];
    // Whoever has deleted something knew the own words on it, and told after it where that had stood.
    const turnOf = ([key, { text }]: readonly [string, Written]) =>
      readKey(key)?.aspect === ASPECT.stood ? 2 : Number(isDeletion(key, text));
    for (const turn of [0, 1, 2]) {
      const part = entries.filter((entry) => turnOf(entry) === turn);
      if (part.length > 0) this.#repeat(new Map(part));
    }
  }

  /** Nobody misses work on something that one has deleted, and somebody else as well. */
  #isGivenUp(key: string, written: ReadonlyMap<string, Written>): boolean {
    const thing = readKey(key);
    const value = readValue(written.get(key)?.text);
    if (!thing || !value || !(isWork(thing) || value.owner)) return false;
    return this.parts.values.concernedBy(thing, value).some((id) => {
      const item = keyOf({ id, aspect: ASPECT.is });
      const mine = written.get(item);
      return mine !== undefined && isDeletion(item, mine.text) && this.parts.values.isDeleted(id);
    });
  }

  #repeat(written: ReadonlyMap<string, Written>): void {
    const { deleted, map, session, values, bringer, parting, outgoing } = this.parts;
    const work = sortLeftWork(written, values, bringer, session);
    if (work.again.size > 0) session.send(work.again, work.replaced);
    const items = work.things.filter(({ aspect }) => aspect === ASPECT.is).map(({ id }) => id);
    const going = items.filter((id) => values.isDeleted(id));
    deleted.keep(readItems(map, going));
    // On a page that has just opened, nothing was measured before it grew.
    const placed = bringer.bring(0, work.things);
    // The stored map may not have had what they hang on again, so it cannot tell others where they stand there.
    const again = map.getTopicsByUID([...new Set(work.things.map(({ id }) => id))]);
    const unknown = again.filter((topic) => !bringer.places.isKnown(topic));
    outgoing.write(bringer.places.tell(unknown), UNCHOSEN);
    const brought = new Set([...work.things.map(({ id }) => id), ...placed, ...work.inTheWay]);
    const mine = new Set([...brought, ...work.arrived.keys()]);
    parting.notePlaced(mine);
    // Whoever wrote this knew nothing of what the map holds by now.
    const pages = new Set([...work.arrived.values()].map(({ page }) => page));
    const theirs = work.arrived.size > 0 ? this.#changedByOthersThan(pages) : [];
    parting.part({ mine, theirs: new Set([...brought, ...theirs]) });
    if (work.joined.length > 0 && !session.readOnly) {
      outgoing.write(work.joined, UNCHOSEN);
      bringer.bring(UNCHOSEN, work.joined);
    }
    if (work.givenWay.length > 0) session.news.onGivenWay(work.givenWay);
    if (work.twice.length > 0) session.news.onTwice(work.twice);
  }

  /** Topics that others than these pages have changed. */
  #changedByOthersThan(pages: ReadonlySet<string>): ReadonlySet<GuidD> {
    const isTheirs = (thing: Thing) => !pages.has(this.parts.values.get(thing)?.page ?? '');
    return idsOf(
      this.parts.map.topics.filter(({ guID }) => this.parts.values.aspectsOf(guID).some(isTheirs)),
    );
  }

  /**
   * Says again what a page has left behind that is gone. Answers what of it had arrived: all else has been said anew, stands
   * on a topic of its own, or has given way, and must not come again.
   */
  takeUp(left: ReadonlyMap<string, Written>, wasHeard: WasHeard = () => false): ReadonlyMap<string, Written> {
    const { session, map, values, bringer, former } = this.parts;
    const holds = ([key, { text }]: readonly [string, Written]) => values.has(key, text);
    const written = new Map([...left].filter((entry) => holds(entry) || !wasHeard(...entry)));
    const isThere = (id: GuidD) => bringer.find(id) !== null;
    const lost = takeLostWords(written, values, isThere, (thing) => former.lastOf(thing));
    this.repeat(written);
    if (lost.length > 0) session.news.onSavedWords(bringWords(map, lost));
    return new Map([...left].filter(holds));
  }

  /** Brings along what one has written in an earlier copy of the map; all of that copy when the stored map is older. */
  repeatFrom(
    { parts: earlier }: EarlierWork,
    written: ReadonlyMap<string, Written>,
    isOlder = false,
    wasHeard: WasHeard = () => false,
  ): void {
    const unheard = new Map([...written].filter((entry) => !wasHeard(...entry)));
    this.repeat(workFrom(earlier, this.parts, unheard, isOlder, this.parts.session));
  }
}
