/**
 * An open map that is edited together with others: tells them of each step, and takes over what they have done. How
 * values travel is the connection's matter.
 */

import type { GuidD } from '../../foundation/guid.ts';
import { type IMapItem, isTopic } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { NotedChanges } from '../../model/live/mapJournal.ts';
import { branchWithCallouts, isMapItem } from '../../model/live/walks.ts';
import {
  isAboutPlaces,
  lastUserAction,
  TRMainNameEnum,
  takesBranches,
} from '../../model/properties/edits.ts';
import type { DMapDocument } from '../../model/records/mapDocument.ts';
import type { TRMain } from '../changeRecords.ts';
import type { SharingChannel } from '../channel.ts';
import { idsOf, type Pair, partSides, placedBy, type Sides, Untold } from './apart.ts';
import { type IsInHand, MapBringer } from './bringMap.ts';
import { DeletedHere } from './deletedHere.ts';
import { type Copy, isWork, workFrom } from './earlierCopy.ts';
import { FormerWords } from './formerWords.ts';
import { sortLeftWork } from './leftWork.ts';
import { bringWords, takeLostWords } from './lostWords.ts';
import { linesCutOff, neededFor } from './needed.ts';
import { isSame, Outgoing, type Writer } from './outgoing.ts';
import { type Draft, readItems, readPictures, readPlaces, readSteps } from './readStep.ts';
import type { Written } from './replaced.ts';
import type { Outdone } from './sharedDocument.ts';
import { placesByHand, TakenAlong, takenByOthers } from './takenAlong.ts';
import { ASPECT, GONE_ASIDE, type SharedValue, SharedValues, type Thing } from './values.ts';
import { isMissed, myTextsOf, NOTE, notesOfBoth, TEXTS, unseenText } from './words.ts';
import { isHandle } from './writeProperty.ts';

export interface Others extends Writer {
  /** The page only follows the others: nothing of it is told. */
  readonly readOnly: boolean;
  /** Others are in the map. */
  readonly isOngoing: boolean;
  /** Who works on a page; nothing for one that has left. */
  whoIs(page: string): { readonly name: string; readonly color: string } | undefined;
  /** Texts that were written here are not on the map: somebody else has changed the same ones, and theirs stay. */
  onGivenWay(texts: readonly string[]): void;
  /** The other way round: this text of somebody else came while one was writing here, and has given way. */
  onReplaced(text: string): void;
}

export interface Hand {
  /** Something is being dragged: what others do has to wait. */
  isBusy(): boolean;
  readonly holds: IsInHand;
  /** With which text somebody has begun to write on an item here; nothing when nobody does. */
  seenText?(item: IMapItem): string | undefined;
}

const NO_HAND: Hand = { isBusy: () => false, holds: () => false };

export class SharedMap implements SharingChannel {
  readonly #values = new SharedValues();
  readonly #bringer: MapBringer;
  readonly #outgoing: Outgoing;
  readonly #along: TakenAlong;
  readonly #deleted: DeletedHere;
  /** One's own steps that have not been told yet. */
  #changes: NotedChanges[] = [];
  #records: TRMain[] = [];
  readonly #ignore: () => void;
  /** What others have changed, and the map does not show yet. */
  #arrived: Thing[] = [];
  readonly #untold = new Untold();
  /** The topics that have gone aside at the word of this page. */
  readonly #aside = new Set<GuidD>();
  readonly #former = new FormerWords();
  /** What others have ever changed. One's own steps may have changed it since, but their undo does not know of that. */
  readonly #touched = new Set<GuidD>();

  constructor(
    private readonly map: PMapDocument,
    private readonly others: Others,
    private readonly hand: Hand = NO_HAND,
  ) {
    this.#bringer = new MapBringer(map, this.#values, (item) => this.hand.holds(item));
    this.#outgoing = new Outgoing(map, this.#values, others, (id) => this.#along.isNewlyTaken(id));
    this.#along = new TakenAlong(this.#values, others, this.#bringer);
    this.#deleted = new DeletedHere(this.#values, others);
    this.#ignore = map.journal.follow((changes) => this.#follow(changes));
  }

  #follow(changes: NotedChanges): void {
    this.#former.note(changes);
    if (changes.cause === 'others') return;
    this.#changes.push(changes);
    this.#untold.note(placedBy(changes));
    // Steps that are joined tell their records later.
    if (this.#records.length > 0) this.tell();
  }

  get isOngoing(): boolean {
    return this.others.isOngoing;
  }

  /** The history has closed a step, or a group of steps. */
  send(edits: TRMain | readonly TRMain[]): void {
    this.#records.push(...('actions' in edits ? [edits] : edits));
    // The journal tells of the step when it is over.
    if (!this.map.journal.notes) this.tell();
  }

  clearAfterSave(onCleared?: () => void): void {
    onCleared?.();
  }

  /** Tells the others what has changed here, and all about the items that are to come back. */
  tell(back: readonly GuidD[] = []): void {
    this.#outgoing.asOne(() => this.#tell(back));
  }

  #tell(back: readonly GuidD[]): void {
    const [changes, records] = [this.#changes, this.#records];
    this.#changes = [];
    this.#records = [];
    const drafts = this.#read(changes, records, back);
    // Of several edits in one step, the first says what it is about: the last may only make room.
    const kind = changes[0]?.kind ?? records[0]?.mainName ?? 0;
    const isWayBack = changes.some(({ cause }) => cause !== 'edit');
    const isStale = isWayBack ? this.#staleness(kind, records) : () => false;
    const stale = drafts.filter(isStale);
    const lists = new Set(changes.flatMap(({ notes }) => [...notes.lists.keys()]));
    const fresh = drafts
      .filter((draft) => !isStale(draft))
      .map((draft) => (takesBranches(kind) ? this.#yielding(draft, isWayBack) : this.#overUnseen(draft)));
    // Topics that have only got another size stand where everybody knows them to be.
    const isPlaced = (draft: Draft) => {
      const known = draft.aspect === ASPECT.at && this.#values.get(draft);
      return known && isSame(known, draft);
    };
    const others = drafts.filter((draft) => !isFinalOnce(draft.aspect) && !isPlaced(draft));
    if (takesBranches(kind) && !isWayBack) this.#along.note(fresh, kind);
    this.#deleted.note(fresh, records);
    this.#outgoing.write(this.#withOrders(fresh, stale, lists), kind, changes);
    // Also here: an item that has come back gets all its values.
    const items = drafts.filter(({ aspect }) => aspect === ASPECT.is).map(({ id }) => id);
    const things = [...stale, ...others, ...items.flatMap((id) => this.#values.aspectsOf(id))];
    this.#bring(
      things,
      kind,
      changes.flatMap(({ parents }) => [...parents.keys()]),
      lists,
    );
    if (!isWayBack) return;
    this.#bringAlong(() => this.#along.followBack(changes, stale, fresh));
    // Where one's own items stood, others may have put theirs since.
    this.#part({
      mine: new Set(changes.flatMap((each) => [...placedBy(each)])),
      theirs: this.#changedByOthers(),
    });
  }

  #read(changes: readonly NotedChanges[], records: readonly TRMain[], back: readonly GuidD[]): Draft[] {
    const { map } = this;
    const hung = idsOf(
      changes.flatMap(({ created, parents }) => [...created, ...parents.keys()]).filter(isTopic),
    );
    // What only floats because its parent is gone still belongs there.
    const isNews = ({ id, aspect }: Draft) => aspect !== ASPECT.parent || hung.has(id);
    const hasStayed = (topic: PTopic) => this.#bringer.hasStayed(topic);
    const drafts = readSteps(map, { changes, records }, hasStayed).filter(isNews);
    drafts.push(...this.#bringer.views.read(records));
    drafts.push(...readPictures(map, (id) => this.#bringer.isKnown(id)));
    const returning = this.#revivedBy(drafts, back);
    // Others may have closed the gap.
    this.#untold.note(new Set(returning));
    return [...drafts, ...readItems(map, returning).filter(isNews)];
  }

  /** An undo or redo leaves to others what they have changed since. */
  #staleness(kind: number, records: readonly TRMain[]): (draft: Draft) => boolean {
    const named = new Set(records.flatMap(({ actions }) => actions.map(({ itemGuid }) => itemGuid)));
    // What a hand has moved goes back, although it may have made room since: that is made there anew.
    const isBroughtBack = (draft: Draft) =>
      draft.aspect === ASPECT.at &&
      takesBranches(kind) &&
      named.has(draft.id) &&
      !takesBranches(this.#values.get(draft)?.kind ?? GONE_ASIDE);
    // Recorded views come and go beside those of others.
    return (draft) => draft.aspect !== ASPECT.view && this.#isKept(draft) && !isBroughtBack(draft);
  }

  /** What has only made room for a hand may go aside again, and so may what an undo has put there. */
  #yielding(draft: Draft, isWayBack: boolean): Draft {
    const { inHand } = this.map.overlays;
    const topic = this.map.getTopicByUID(draft.id);
    const isInHand = inHand.size === 0 || (topic !== null && inHand.has(topic));
    const isChosen = draft.aspect !== ASPECT.at || (!isWayBack && isInHand);
    return isChosen ? draft : { ...draft, content: { ...draft.content, yields: true } };
  }

  /** Whoever has written takes the place of words that came meanwhile: both writers are told. */
  #overUnseen(draft: Draft): Draft {
    const item = TEXTS.has(draft.aspect) && this.#bringer.find(draft.id);
    const unseen = item && unseenText(this.#values, this.others.page, draft, this.hand.seenText?.(item));
    if (!unseen) return draft;
    this.others.onReplaced(unseen);
    return { ...draft, content: { ...draft.content, isBlind: true } };
  }

  /** What others have changed or brought to light, and what has gone aside for them. */
  #changedByOthers(): ReadonlySet<GuidD> {
    const touched = Array.from(this.#touched, (id) => this.map.getTopicByUID(id)).filter(isTopic);
    const unfolded = touched.filter(
      ({ guID: id, collapsed }) =>
        !collapsed.getValue() && this.#isKept({ id, aspect: String(collapsed.field.id) }),
    );
    return new Set([...this.#touched, ...this.#aside, ...idsOf(unfolded.flatMap(branchWithCallouts))]);
  }

  /** Nobody can undo this, and everybody gets it. */
  #part(sides: Sides, isMine?: (pair: Pair) => boolean): void {
    const { map, others } = this;
    if (others.readOnly || sides.mine.size === 0 || sides.theirs.size === 0) return;
    const moved = map.journal.during(GONE_ASIDE, 'others', () =>
      partSides(map, sides, { isGiven: (topic) => this.#isGiven(topic), ...(isMine && { isMine }) }),
    );
    this.#tellPlaces(moved);
  }

  #tellPlaces(moved: ReadonlySet<PTopic>): void {
    if (moved.size === 0) return;
    const places = readPlaces(this.map, moved);
    // Others are about to tell where the rest of them goes. Until then it stays.
    const told = idsOf([...moved].filter((topic) => !this.#along.isComing(topic)));
    this.#untold.note(told);
    for (const id of told) this.#aside.add(id);
    this.#outgoing.write(
      places.filter(({ id }) => told.has(id)),
      GONE_ASIDE,
    );
    this.#bring(places, GONE_ASIDE);
  }

  /** Somebody has put the topic there by hand, or works on it here. */
  #isGiven(topic: PTopic): boolean {
    return this.#isByHand(topic.guID) || this.hand.holds(topic);
  }

  #isByHand(id: GuidD): boolean {
    const { kind = GONE_ASIDE, yields = false } = this.#values.get({ id, aspect: ASPECT.at }) ?? {};
    return isAboutPlaces(kind) && !yields;
  }

  /** What somebody else has changed since one's own step stays theirs, and what has gone aside for others stays there. */
  #isKept(thing: Thing): boolean {
    const value = this.#values.get(thing);
    return value !== undefined && (value.page !== this.others.page || value.kind === GONE_ASIDE);
  }

  /** New items have their age only when they are written, and the orders that differ from it follow them. */
  *#withOrders(
    fresh: readonly Draft[],
    stale: readonly Draft[],
    lists: ReadonlySet<readonly unknown[]>,
  ): Iterable<Draft> {
    yield* fresh;
    const movedSince = stale.filter(({ aspect }) => aspect === ASPECT.at);
    // The order goes with the places: where those of somebody else stay, theirs does, too.
    for (const draft of this.#bringer.untoldOrders(lists))
      if (!movedSince.some(({ id }) => draft.content.text?.includes(id))) yield draft;
  }

  /** Somebody has deleted an item while one worked on it here: that brings it back, as `back` does. */
  #revivedBy(drafts: readonly Draft[], back: readonly GuidD[]): GuidD[] {
    const worked = new Set(drafts.filter(isWork).map(({ id }) => id));
    // What comes back by the step itself has just been read.
    for (const { id, aspect } of drafts) if (aspect === ASPECT.is) worked.delete(id);
    const items = [...worked, ...back].map((id) => this.map.getMapItemByUID(id)).filter(isMapItem);
    return Array.from(neededFor(items), ({ guID }) => guID).filter((id) => this.#values.isDeleted(id));
  }

  /** Takes over values of others, as texts by key. What cannot be read changes nothing. */
  receive(values: Iterable<readonly [string, unknown]>, outdone: Outdone = () => []): void {
    const { page } = this.others;
    const notes: Draft[] = [];
    const givenWay: string[] = [];
    const byHand: Draft[] = [];
    for (const [key, text] of values) {
      const thing = this.#values.read(key, text);
      if (!thing) continue;
      this.#arrived.push(thing);
      if (thing.aspect === NOTE) notes.push(...notesOfBoth(this.#values, page, thing, outdone(key)));
      if (TEXTS.has(thing.aspect)) givenWay.push(...myTextsOf(this.#values, page, thing, outdone(key)));
      if (thing.aspect === ASPECT.at) byHand.push(...placesByHand(this.#values, page, thing, outdone(key)));
      this.#deleted.hear(thing, () => outdone(key));
      this.#touched.add(thing.id);
    }
    // Until others have these, they see the topics elsewhere, and hang things on them there.
    this.#along.note(byHand, TRMainNameEnum.method_Switch_Topic_Position);
    if (!this.others.readOnly) this.#outgoing.write(byHand, TRMainNameEnum.method_Switch_Topic_Position);
    this.#untold.note(new Set(byHand.map(({ id }) => id)));
    // First, since they are words of this page now: others may have deleted the topic without knowing them.
    if (!this.others.readOnly) this.#outgoing.write(notes, GONE_ASIDE);
    this.showArrived();
    if (givenWay.length > 0) this.others.onGivenWay(givenWay);
  }

  #keepBoth(notes: readonly Draft[]): void {
    if (notes.length === 0 || this.others.readOnly) return;
    this.#outgoing.write(notes, GONE_ASIDE);
    this.#bring(notes, GONE_ASIDE);
  }

  /** Something that others have changed does not show yet, since one works on it here. */
  get isWaiting(): boolean {
    return this.#arrived.length > 0 || this.#bringer.late.length > 0 || this.#deleted.missed.length > 0;
  }

  /** Something is being dragged, or the rings ask where a branch is to hang that others have changed, too. */
  get #hasToWait(): boolean {
    if (this.hand.isBusy()) return true;
    const inHand = idsOf(this.map.overlays.inHand);
    const isInHand = ({ id }: Thing) => inHand.has(id) || inHand.has(this.#bringer.hostOf(id));
    return inHand.size > 0 && this.#arrived.some(isInHand);
  }

  /** Shows what others have changed. To be called again later as long as something waits. */
  showArrived(): void {
    if (this.#hasToWait || !this.isWaiting) return;
    this.#outgoing.asOne(() => this.#showArrived());
  }

  #showArrived(): void {
    const back = this.#deleted.missed;
    this.#outgoing.write(back, GONE_ASIDE);
    const arrived = [...this.#arrived, ...back];
    this.#arrived = [];
    const missed = arrived
      .filter((thing) => isMissed(this.#values, this.others.page, thing))
      .map(({ id }) => id);
    missed.push(...linesCutOff(this.map, this.#values, this.others.page).map(({ guID }) => guID));
    if (missed.length > 0) this.tell(missed);
    const kinds = arrived.map((thing) => this.#values.get(thing)?.kind ?? 0);
    const taken = takenByOthers(this.map, this.#values, arrived);
    const theirs = this.#bring(arrived, kinds[0] ?? 0);
    this.#stamp(arrived);
    this.#untold.note(this.#leftToMe(theirs));
    const { coming, forsaken } = this.#along.hungBy(arrived);
    this.#bringAlong(() => this.#along.followOthers(taken, arrived, this.#untold.ids));
    this.#bringAlong(() => this.#along.followMe(forsaken));
    // Others may have closed the gap.
    this.#bringAlong(() => new Set(back.map(({ id }) => this.map.getTopicByUID(id)).filter(isTopic)));
    this.#outgoing.see(arrived);
    const { ids } = this.#untold;
    const onTheirWay = idsOf(coming.flatMap(branchWithCallouts));
    const placed = new Set([...theirs].filter((id) => !onTheirWay.has(id)));
    this.#part({ mine: new Set([...ids, ...this.#aside]), theirs: placed }, (pair) => {
      // Where these come from, they may still lie on others.
      if (pair.some(({ guID }) => onTheirWay.has(guID))) return false;
      const page = this.#pageThatParts(pair);
      if (page === undefined) return pair.some(({ guID }) => ids.has(guID));
      return page === this.others.page || !this.others.whoIs(page);
    });
  }

  /** Anything may stand where these come. */
  #bringAlong(follow: () => ReadonlySet<PTopic>): void {
    const moved = this.map.journal.during(GONE_ASIDE, 'others', follow);
    if (moved.size === 0) return;
    this.#tellPlaces(moved);
    this.#part({ mine: idsOf(moved), theirs: idsOf(this.map.topics) });
  }

  /**
   * Two pages may send two topics aside at the same time, to the same place. If both looked again, they could answer each
   * other for ever. So one of them does, and it must not depend on who was last: each may think so of itself.
   */
  #pageThatParts(pair: Pair): string | undefined {
    const ids = pair.map(({ guID }) => guID).sort();
    const [first, second] = ids.map((id) => this.#values.get({ id, aspect: ASPECT.at }));
    const haveBothGone = first?.kind === GONE_ASIDE && second?.kind === GONE_ASIDE;
    // What one page has moved together, perhaps for something else, is nobody's answer to anybody.
    return haveBothGone && first.page !== second.page ? first.page : undefined;
  }

  /** Of what others have just placed, the topics for which this page has to find room. */
  #leftToMe(placed: ReadonlySet<GuidD>): ReadonlySet<GuidD> {
    // What others were just hanging on a topic that was deleted here floats now, and is larger.
    const isForsaken = (id: GuidD) => {
      const host = this.#values.get({ id: this.#bringer.hostOf(id), aspect: ASPECT.is });
      return host?.text === undefined && host?.page === this.others.page;
    };
    // Others have changed it without knowing that it has gone aside.
    const isAside = (id: GuidD) => this.#aside.has(id) && !this.#isByHand(id);
    return new Set([...placed].filter((id) => isForsaken(id) || isAside(id)));
  }

  /** Everything is about to be exchanged with the others. The result is to be called when that is done. */
  ask(): () => void {
    const forget = this.#untold.ask(this.map);
    const forgetTaken = this.#along.ask();
    // What waits here was done without knowing of it.
    return () => {
      if (this.#arrived.length > 0) return;
      forget();
      forgetTaken();
    };
  }

  /** What others have changed cannot show yet. */
  get isHeldUp(): boolean {
    return this.#arrived.length > 0 && this.#hasToWait;
  }

  /** To be called before the map is stored: it then is as everybody else would store it. */
  settle(): void {
    this.showArrived();
    // What others have deleted while one works on it here stays for everybody.
    this.tell(this.#bringer.late);
    this.map.journal.during(0, 'others', () => this.#bringer.placeTopics());
  }

  /** The map is not shared any more. */
  close(): void {
    this.#ignore();
  }

  /** Others start from this record, which the map has just been stored as. */
  takeOver(stored: DMapDocument): void {
    this.map.journal.during(0, 'others', () => this.#bringer.takeOver(stored));
  }

  /**
   * Says once more what may not have reached the others, as if it were changed now. That may be days later: whatever has
   * been changed since stays.
   */
  repeat(written: ReadonlyMap<string, Written>): void {
    const { others } = this;
    const { again, replaced, things, inTheWay, arrived, notes, givenWay } = sortLeftWork(
      written,
      this.#values,
      this.#bringer,
      others,
    );
    if (again.size > 0) others.send(again, replaced);
    // On a page that has just opened, nothing was measured before it grew.
    const brought = new Set([...things.map(({ id }) => id), ...this.#bring(things, 0), ...inTheWay]);
    const mine = new Set([...brought, ...arrived.keys()]);
    this.#untold.note(mine);
    // Whoever wrote this knew nothing of what the map holds by now.
    const pages = new Set([...arrived.values()].map(({ page }) => page));
    const theirs = arrived.size > 0 ? this.#changedByOthersThan(pages) : [];
    this.#part({ mine, theirs: new Set([...brought, ...theirs]) });
    this.#keepBoth(notes);
    if (givenWay.length > 0) others.onGivenWay(givenWay);
  }

  /** Topics that others than these pages have changed. */
  #changedByOthersThan(pages: ReadonlySet<string>): ReadonlySet<GuidD> {
    const isTheirs = (thing: Thing) => !pages.has(this.#values.get(thing)?.page ?? '');
    return idsOf(this.map.topics.filter(({ guID }) => this.#values.aspectsOf(guID).some(isTheirs)));
  }

  /** Says again what a page has left behind that is gone. */
  takeUp(left: ReadonlyMap<string, Written>): void {
    const written = new Map(left);
    const lost = takeLostWords(written, this.#values, (id) => this.#bringer.find(id) !== null);
    this.repeat(written);
    bringWords(this.map, lost);
  }

  get #copy(): Copy {
    return { map: this.map, values: this.#values, bringer: this.#bringer, former: this.#former };
  }

  /** Brings along what one has written in an earlier copy of the map; all of that copy when the stored map is older. */
  repeatFrom(earlier: SharedMap, written: ReadonlyMap<string, Written>, isOlder = false): void {
    this.repeat(workFrom(earlier.#copy, this.#copy, written, isOlder, this.others));
  }

  /** Gives the topics that stand elsewhere now, or are larger. */
  #bring(
    things: readonly Thing[],
    kind: number,
    moved?: readonly PTopic[],
    lists?: ReadonlySet<unknown>,
  ): ReadonlySet<GuidD> {
    const { journal } = this.map;
    return journal.during(kind, 'others', () => {
      this.#bringer.bring(things, moved, lists);
      const changes = journal.open;
      return changes ? placedBy(changes) : new Set();
    });
  }

  /** Lets each item show who has just changed it, and how. */
  #stamp(things: readonly Thing[]): void {
    const last = new Map<GuidD, SharedValue>();
    for (const thing of things) {
      const value = this.#values.get(thing);
      if (value && thing.aspect === ASPECT.at && !this.#isByHand(thing.id)) continue;
      // That tells of the subtopics, not of the topic itself.
      if (thing.aspect === ASPECT.subtopics) continue;
      if (value && value.time >= (last.get(thing.id)?.time ?? 0)) last.set(thing.id, value);
    }
    for (const [id, { page, kind }] of last) {
      const user = this.others.whoIs(page);
      const item = this.#bringer.find(id);
      if (!user || !item) continue;
      item.lastUser = user.name;
      item.lastUserColor = user.color;
      item.lastUserAction = lastUserAction(kind);
    }
  }
}

/** Most properties are as everybody will have them; of handles others only know the rounded place. */
const isFinalOnce = (aspect: string) => Number(aspect) > 0 && !isHandle(Number(aspect));
