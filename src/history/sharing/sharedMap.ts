/**
 * An open map that is edited together with others: tells them of each step, and takes over what they have done. How
 * values travel is the connection's matter.
 */

import type { GuidD } from '../../foundation/guid.ts';
import { type IMapItem, isTopic, type MapItem } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { NotedChanges } from '../../model/live/mapJournal.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { TRItemTypeEnum } from '../../model/properties/editEnums.ts';
import { ELayoutType } from '../../model/properties/enums.ts';
import type { DMapDocument } from '../../model/records/mapDocument.ts';
import { newRecord, toJsonText } from '../../model/records/schema.ts';
import { topicSchema } from '../../model/records/topicRecord.ts';
import type { TRMain } from '../changeRecords.ts';
import type { SharingChannel } from '../channel.ts';
import { idsOf, placedBy } from './apart.ts';
import { type IsInHand, MapBringer } from './bringMap.ts';
import { chosenHere } from './chosen.ts';
import { DeletedHere } from './deletedHere.ts';
import { type Copy, workFrom } from './earlierCopy.ts';
import { FormerWords } from './formerWords.ts';
import { isDeletion, sortLeftWork } from './leftWork.ts';
import { afterStep, isList } from './lists.ts';
import { bringWords, takeLostWords } from './lostWords.ts';
import { linesCutOff } from './needed.ts';
import { Outgoing, type Writer } from './outgoing.ts';
import { type OwnStep, OwnSteps } from './ownSteps.ts';
import { Parting } from './parting.ts';
import type { Draft } from './readStep.ts';
import { listOfReplaced, readReplaced, type Written } from './replaced.ts';
import type { Outdone } from './sharedDocument.ts';
import { stamp } from './stamp.ts';
import { ASPECT, isPlace, keyOf, readValue, SharedValues, type Thing, UNCHOSEN } from './values.ts';
import { bothDeleted, isMissed, isWritten, TEXTS, unseenText, whenTwoWrote } from './words.ts';
import { isHandle } from './writeProperty.ts';

export interface Session extends Writer {
  /** The page only follows the others: nothing of it is told. */
  readonly readOnly: boolean;
  /** Others are in the map. */
  readonly isOngoing: boolean;
  /** Who works on a page; nothing for one that has left. */
  whoIs(page: string): { readonly name: string; readonly color: string } | undefined;
  /** Texts that were written here are not on the map: somebody else has changed the same ones, and theirs stay. */
  onGivenWay(texts: readonly string[]): void;
  /** The other way round: somebody else wrote this text at the same time, and it has given way. */
  onReplaced(text: string): void;
  /** These topics were deleted by somebody who did not know what was written there, and are back. */
  onReturned(texts: readonly string[]): void;
  /** Others have deleted or cut what was selected here. */
  onTakenAway(items: readonly MapItem[]): void;
}

export interface Hand {
  /** Something is being dragged: what others do has to wait. */
  isBusy(): boolean;
  readonly holds: IsInHand;
  /** With which text somebody has begun to write on an item here; nothing when nobody does. */
  seenText?(item: IMapItem): string | undefined;
}

/** A topic of which only the values are known. */
const BARE = toJsonText(topicSchema, newRecord(topicSchema, { layout: ELayoutType.freeLayoutType }));

const NO_HAND: Hand = { isBusy: () => false, holds: () => false };

export class SharedMap implements SharingChannel {
  readonly #values = new SharedValues();
  readonly #bringer: MapBringer;
  readonly #outgoing: Outgoing;
  readonly #steps: OwnSteps;
  readonly #parting: Parting;
  readonly #deleted: DeletedHere;
  readonly #former = new FormerWords();
  /** What others have changed, and the map does not show yet. */
  #arrived: Thing[] = [];
  readonly #ignore: () => void;
  readonly #onGrown = (topic: PTopic) => this.#placeGrown(topic);

  constructor(
    private readonly map: PMapDocument,
    private readonly session: Session,
    private readonly hand: Hand = NO_HAND,
  ) {
    const [values, isInHand] = [this.#values, (item: IMapItem) => this.hand.holds(item)];
    this.#bringer = new MapBringer(map, values, isInHand);
    this.#outgoing = new Outgoing(map, values, session);
    this.#steps = new OwnSteps(map, values, this.#bringer, session.page);
    this.#parting = new Parting(map, values, this.#bringer, this.#outgoing, session, isInHand);
    this.#deleted = new DeletedHere(values, session);
    this.#ignore = map.journal.follow((changes) => this.#follow(changes));
    map.eventTopicGrew.add(this.#onGrown);
  }

  #follow(changes: NotedChanges): void {
    this.#former.note(changes);
    if (changes.cause === 'others') return;
    this.#parting.notePlaced(placedBy(changes));
    if (this.#steps.addChanges(changes)) this.tell();
  }

  get isOngoing(): boolean {
    return this.session.isOngoing;
  }

  /** The history has closed a step, or a group of steps. */
  send(edits: TRMain | readonly TRMain[]): void {
    if (this.#steps.addRecords('actions' in edits ? [edits] : edits)) this.tell();
  }

  clearAfterSave(onCleared?: () => void): void {
    onCleared?.();
  }

  /** Tells the others what has changed here, and all about the items that are to come back. */
  tell(back: readonly GuidD[] = []): void {
    this.#outgoing.asOne(() => this.#tell(this.#steps.take(back)));
  }

  #tell(step: OwnStep): void {
    const { kind, changes, hung, moved } = step;
    const fresh = this.#onLists(step).map((draft) => this.#overUnseen(draft));
    const lists = new Set(changes.flatMap(({ changeNotes }) => [...changeNotes.lists.keys()]));
    // A hand has moved its topics before its step began. And others may have closed the gap that returning ones have left.
    this.#parting.notePlaced(new Set([...idsOf(moved), ...step.returning]));
    // It asks what was known of the items before they were deleted.
    this.#deleted.note(fresh, step.records);

    this.#outgoing.write(fresh, kind, changes);
    // New items have their age only now, and an order is told only where it differs from that.
    this.#outgoing.write(this.#ordersOf(lists, step.stale), kind);
    // These places count from the deletion on, so they come after it.
    this.#outgoing.write(this.#whereDeletedStood(changes), UNCHOSEN);

    // Others will have the map as the values say: so does this page, where its step has left it otherwise.
    const made = new Set(fresh.filter(({ aspect }) => aspect === ASPECT.is).map(({ id }) => id));
    // What others have never changed is new here as they will have it, or back as they have known it.
    const isSettled = (id: GuidD) => {
      const item = made.has(id) && !this.#parting.isTouched(id) && this.#bringer.find(id);
      // There may be a central topic of somebody else by now.
      return item && isTopic(item) && !item.isCentral;
    };
    const rounded = fresh.filter((draft) => !isFinalOnce(draft) && !isSettled(draft.id));
    const changed = [...made].filter((id) => !isSettled(id)).flatMap((id) => this.#values.aspectsOf(id));
    this.#bringer.bring(kind, [...step.stale, ...rounded, ...changed], { hung, lists, moved });
    // Only now it is known where these have come to hang. In a circle, one of them will float.
    const rehung = fresh.filter(({ id, aspect }) => aspect === ASPECT.parent && !made.has(id));
    this.#outgoing.write(this.#bringer.places.tellWhereStood(rehung.map(({ id }) => id)), UNCHOSEN);

    const placed = step.isWayBack ? changes.flatMap((each) => [...placedBy(each)]) : [];
    this.#parting.afterWayBack(new Set([...placed, ...step.returning]));
  }

  /** A step changes lists as they are for everybody. */
  #onLists({ fresh, changes }: OwnStep): readonly Draft[] {
    const lists = fresh.filter(isList);
    if (lists.length === 0) return fresh;
    const before = readReplaced(this.map, changes, lists);
    const time = this.#values.nextTime(this.session.now());
    const stoodThere = (draft: Draft) => listOfReplaced(before.get(keyOf(draft)));
    return fresh.map((draft) => afterStep(draft, this.#values.get(draft), stoodThere(draft), time));
  }

  /** Whoever has written takes the place of words that came meanwhile: both writers are told. */
  #overUnseen(draft: Draft): Draft {
    const item = TEXTS.has(draft.aspect) && this.#bringer.find(draft.id);
    const unseen = item && unseenText(this.#values, this.session.page, draft, this.hand.seenText?.(item));
    if (!unseen) return draft;
    this.session.onReplaced(unseen);
    return { ...draft, content: { ...draft.content, isBlind: true } };
  }

  /** The order goes with the places: where those of somebody else stay, theirs does, too. */
  #ordersOf(lists: ReadonlySet<unknown>, stale: readonly Draft[]): Draft[] {
    const staying = new Set<string>(stale.filter(isPlace).map(({ id }) => id));
    const orders = this.#bringer.untoldOrders(lists);
    return orders.filter(({ content }) => !content.text?.split(',').some((id) => staying.has(id)));
  }

  /** What others are just hanging on them will float there. */
  #whereDeletedStood(changes: readonly NotedChanges[]): Draft[] {
    const deleted = idsOf(changes.flatMap((each) => [...each.deleted]).filter(isTopic));
    const topmost = [...deleted].filter((id) => !deleted.has(this.#bringer.hostOf(id)));
    return this.#bringer.places.tellWhereStood(topmost);
  }

  /** Takes over values of others, as texts by key. What cannot be read changes nothing. */
  receive(values: Iterable<readonly [string, unknown]>, outdone: Outdone = () => []): void {
    const { page, readOnly } = this.session;
    const joined: Draft[] = [];
    const givenWay: string[] = [];
    const replaced: string[] = [];
    const chosen: Draft[] = [];
    for (const [key, text] of values) {
      const thing = this.#values.read(key, text);
      if (!thing) continue;
      this.#arrived.push(thing);
      this.#parting.noteTouched(thing.id);
      this.#deleted.hear(thing, () => outdone(key));
      const rivals = () => outdone(key).map(readValue);
      const agreed = bothDeleted(this.#values, page, thing, rivals);
      const mine = chosenHere(this.#values, page, thing, rivals);
      if (agreed) joined.push(agreed);
      else if (mine) chosen.push(mine);
      else if (isWritten(thing)) {
        const words = whenTwoWrote(this.#values, this.session, thing, rivals());
        joined.push(...words.joined);
        givenWay.push(...words.givenWay);
        replaced.push(...words.replaced);
      }
    }
    if (!readOnly) {
      this.#outgoing.write(chosen, UNCHOSEN);
      const back = chosen
        .filter(isPlace)
        .map(({ id }) => this.map.getTopicByUID(id))
        .filter(isTopic);
      this.#parting.notePlaced(idsOf(back.flatMap(branchWithCallouts)));
      // They are words of this page now, which bring a topic back that others have deleted without knowing them.
      this.#outgoing.write(joined, UNCHOSEN);
    }
    this.showArrived();
    if (givenWay.length > 0) this.session.onGivenWay(givenWay);
    for (const text of replaced) this.session.onReplaced(text);
  }

  /** Something that others have changed does not show yet, since one works on it here. */
  get isWaiting(): boolean {
    return this.#arrived.length > 0 || this.#bringer.late.length > 0 || this.#deleted.missed().length > 0;
  }

  /** What others have changed cannot show yet. */
  get isHeldUp(): boolean {
    return this.#arrived.length > 0 && this.#hasToWait;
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
    if (!this.#hasToWait && this.isWaiting) this.#outgoing.asOne(() => this.#showArrived());
  }

  #showArrived(isUrgent = false): void {
    // First what is not to go after all, or the map would lose it for a moment, and all that hangs on it.
    const back = [...this.#deleted.missed(isUrgent), ...this.#leftAlone(isUrgent)];
    this.#outgoing.write(back, UNCHOSEN);
    const arrived = [...this.#arrived, ...back];
    this.#arrived = [];
    // Whoever was to bring these back may have left since.
    const late = this.#bringer.late.map((id) => ({ id, aspect: ASPECT.is }));
    const missed = this.#missedIn([...arrived, ...late]);
    if (missed.length > 0) this.tell(missed);
    const returned = new Set([...back.map(({ id }) => id), ...missed, ...this.#deleted.takeReturned()]);

    const [first] = arrived;
    const placed = this.#bringer.bring((first && this.#values.get(first)?.kind) ?? 0, arrived);
    const seen = arrived.filter((thing) => !isPlace(thing) || this.#parting.isByHand(thing.id));
    stamp(seen, this.#values, (id) => this.#bringer.find(id), this.session);
    // Last, when everything stands where the others see it.
    this.#parting.afterArrival(placed);
    this.#tellReturned(this.map.getTopicsByUID([...returned]).map(({ text }) => text.getValue()));
    const gone = this.#bringer.selection.takeGone();
    if (gone.length > 0) this.session.onTakenAway(gone);
  }

  #tellReturned(texts: readonly string[]): void {
    const words = texts.filter((text) => text !== '');
    if (words.length > 0) this.session.onReturned(words);
  }

  /** Topics with words that nobody has agreed to delete, and nobody else has any more, or there is no time to wait for them. */
  #leftAlone(isUrgent: boolean): Draft[] {
    const { page } = this.session;
    const company = isUrgent ? { page, whoIs: () => undefined } : this.session;
    const all = () => Array.from(this.#values.all(ASPECT.is), ([id]) => ({ id, aspect: ASPECT.is }));
    const alone = (isUrgent ? all() : this.#arrived).filter((thing) =>
      isMissed(this.#values, company, thing),
    );
    return alone.flatMap(({ id, aspect }) => {
      const { itemType } = this.#values.get({ id, aspect }) ?? {};
      const isKnown = itemType !== TRItemTypeEnum.topic || this.#bringer.find(id) || this.#deleted.has(id);
      // All that was ever told of it comes with it.
      return isKnown ? [] : [{ id, aspect, content: { itemType, text: BARE } }];
    });
  }

  /** Others have deleted these without knowing what was written there on this page, or by somebody who has left. */
  #missedIn(arrived: readonly Thing[]): GuidD[] {
    const { page } = this.session;
    const missed = arrived.filter((thing) => isMissed(this.#values, this.session, thing)).map(({ id }) => id);
    return [...missed, ...linesCutOff(this.map, this.#values, page).map(({ guID }) => guID)];
  }

  /** Everything is about to be exchanged with the others. The result is to be called when that is done. */
  ask(): () => void {
    const forget = this.#parting.ask();
    // What waits here was done without knowing of it.
    return () => {
      if (this.#arrived.length === 0) forget();
    };
  }

  /** Topics grow to the right, but others may have turned this one so that its right edge stays. */
  #placeGrown(topic: PTopic): void {
    const { places } = this.#bringer;
    if (!this.#hasToWait) this.map.journal.during(0, 'others', () => places.place([], [topic]));
  }

  /** To be called before the map is stored: it then is as everybody else would store it. */
  settle(): void {
    if (!this.#hasToWait) this.#outgoing.asOne(() => this.#showArrived(true));
    // What others have deleted while one works on it here stays for everybody.
    this.tell(this.#bringer.late);
    this.map.journal.during(0, 'others', () => this.#bringer.placeTopics());
  }

  /** The map is not shared any more. */
  close(): void {
    this.#ignore();
    this.map.eventTopicGrew.delete(this.#onGrown);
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
    const entries = [...written];
    // Whoever has deleted something knew the own words on it.
    for (const isLast of [false, true]) {
      const part = entries.filter(([key, { text }]) => isDeletion(key, text) === isLast);
      if (part.length > 0) this.#repeat(new Map(part));
    }
  }

  #repeat(written: ReadonlyMap<string, Written>): void {
    const { session } = this;
    const work = sortLeftWork(written, this.#values, this.#bringer, session);
    if (work.again.size > 0) session.send(work.again, work.replaced);
    // On a page that has just opened, nothing was measured before it grew.
    const placed = this.#bringer.bring(0, work.things);
    const brought = new Set([...work.things.map(({ id }) => id), ...placed, ...work.inTheWay]);
    const mine = new Set([...brought, ...work.arrived.keys()]);
    this.#parting.notePlaced(mine);
    // Whoever wrote this knew nothing of what the map holds by now.
    const pages = new Set([...work.arrived.values()].map(({ page }) => page));
    const theirs = work.arrived.size > 0 ? this.#changedByOthersThan(pages) : [];
    this.#parting.part({ mine, theirs: new Set([...brought, ...theirs]) });
    if (work.joined.length > 0 && !session.readOnly) {
      this.#outgoing.write(work.joined, UNCHOSEN);
      this.#bringer.bring(UNCHOSEN, work.joined);
    }
    if (work.givenWay.length > 0) session.onGivenWay(work.givenWay);
  }

  /** Topics that others than these pages have changed. */
  #changedByOthersThan(pages: ReadonlySet<string>): ReadonlySet<GuidD> {
    const isTheirs = (thing: Thing) => !pages.has(this.#values.get(thing)?.page ?? '');
    return idsOf(this.map.topics.filter(({ guID }) => this.#values.aspectsOf(guID).some(isTheirs)));
  }

  /**
   * Says again what a page has left behind that is gone. Answers what of it had arrived: all else has been said anew, stands
   * on a topic of its own, or has given way, and must not come again.
   */
  takeUp(
    left: ReadonlyMap<string, Written>,
    wasHeard: (key: string, written: Written) => boolean = () => false,
  ): ReadonlyMap<string, Written> {
    const holds = ([key, { text }]: readonly [string, Written]) => this.#values.has(key, text);
    // What others had before them, they have replaced or deleted knowingly.
    const written = new Map([...left].filter((entry) => holds(entry) || !wasHeard(...entry)));
    const lost = takeLostWords(written, this.#values, (id) => this.#bringer.find(id) !== null);
    this.repeat(written);
    bringWords(this.map, lost);
    this.#tellReturned(lost.map(({ text }) => text));
    return new Map([...left].filter(holds));
  }

  get #copy(): Copy {
    return { map: this.map, values: this.#values, bringer: this.#bringer, former: this.#former };
  }

  /** Brings along what one has written in an earlier copy of the map; all of that copy when the stored map is older. */
  repeatFrom(earlier: SharedMap, written: ReadonlyMap<string, Written>, isOlder = false): void {
    this.repeat(workFrom(earlier.#copy, this.#copy, written, isOlder, this.session));
  }
}

/**
 * Most properties are as everybody will have them; of handles others only know the rounded place, and lists may hold what others
 * have added.
 */
const isFinalOnce = (thing: Thing) =>
  Number(thing.aspect) > 0 && !isHandle(Number(thing.aspect)) && !isList(thing);
