/**
 * An open map that is edited together with others: tells them of each step, and takes over what they have done. How
 * values travel is the connection's matter.
 */

import type { GuidD } from '../../foundation/guid.ts';
import { type IMapItem, isTopic } from '../../model/live/item.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { NotedChanges } from '../../model/live/mapJournal.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { TRItemTypeEnum } from '../../model/properties/editEnums.ts';
import { TRMainNameEnum } from '../../model/properties/edits.ts';
import { ELayoutType } from '../../model/properties/enums.ts';
import type { DMapDocument } from '../../model/records/mapDocument.ts';
import { newRecord, toJsonText } from '../../model/records/schema.ts';
import { topicSchema } from '../../model/records/topicRecord.ts';
import type { TRMain } from '../changeRecords.ts';
import type { SharingChannel } from '../channel.ts';
import { idsOf, placedBy } from './apart.ts';
import { type IsInHand, MapBringer } from './bringMap.ts';
import { placesByHand } from './byHand.ts';
import { DeletedHere } from './deletedHere.ts';
import { type Copy, workFrom } from './earlierCopy.ts';
import { FormerWords } from './formerWords.ts';
import { isDeletion, sortLeftWork } from './leftWork.ts';
import { bringWords, takeLostWords } from './lostWords.ts';
import { linesCutOff } from './needed.ts';
import { Outgoing, type Writer } from './outgoing.ts';
import { type OwnStep, OwnSteps } from './ownSteps.ts';
import { Parting } from './parting.ts';
import type { Draft } from './readStep.ts';
import type { Written } from './replaced.ts';
import type { Outdone } from './sharedDocument.ts';
import { stamp } from './stamp.ts';
import { ASPECT, GONE_ASIDE, isPlace, readValue, SharedValues, type Thing } from './values.ts';
import { bothDeleted, isMissed, isWords, TEXTS, unseenText, whenTwoWrote } from './words.ts';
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
  /** These topics were deleted by somebody who did not know what was written there, and are back. */
  onReturned(texts: readonly string[]): void;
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

  constructor(
    private readonly map: PMapDocument,
    private readonly others: Others,
    private readonly hand: Hand = NO_HAND,
  ) {
    const [values, isInHand] = [this.#values, (item: IMapItem) => this.hand.holds(item)];
    this.#bringer = new MapBringer(map, values, isInHand);
    this.#outgoing = new Outgoing(map, values, others);
    this.#steps = new OwnSteps(map, values, this.#bringer, others.page);
    this.#parting = new Parting(map, values, this.#bringer, this.#outgoing, others, isInHand);
    this.#deleted = new DeletedHere(values, others);
    this.#ignore = map.journal.follow((changes) => this.#follow(changes));
  }

  #follow(changes: NotedChanges): void {
    this.#former.note(changes);
    if (changes.cause === 'others') return;
    this.#parting.notePlaced(placedBy(changes));
    if (this.#steps.addChanges(changes)) this.tell();
  }

  get isOngoing(): boolean {
    return this.others.isOngoing;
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
    const fresh = step.fresh.map((draft) => this.#overUnseen(draft));
    const lists = new Set(changes.flatMap(({ notes }) => [...notes.lists.keys()]));
    // Others may have closed the gap that these have left.
    this.#parting.notePlaced(new Set(step.returning));
    // It asks what was known of the items before they were deleted.
    this.#deleted.note(fresh, step.records);

    this.#outgoing.write(fresh, kind, changes);
    // New items have their age only now, and an order is told only where it differs from that.
    this.#outgoing.write(this.#ordersOf(lists, step.stale), kind);
    // These places count from the deletion on, so they come after it.
    this.#outgoing.write(this.#whereDeletedStood(changes), GONE_ASIDE);

    // Others will have the map as the values say: so does this page, where its step has left it otherwise.
    const made = new Set(fresh.filter(({ aspect }) => aspect === ASPECT.is).map(({ id }) => id));
    const items = [...made].flatMap((id) => this.#values.aspectsOf(id));
    const rounded = fresh.filter(({ aspect }) => !isFinalOnce(aspect));
    this.#bringer.bring(kind, [...step.stale, ...rounded, ...items], { moved: hung, lists, shifted: moved });
    // Only now it is known where these have come to hang. In a circle, one of them will float.
    const rehung = fresh.filter(({ id, aspect }) => aspect === ASPECT.parent && !made.has(id));
    this.#outgoing.write(this.#bringer.places.tellOnMap(rehung.map(({ id }) => id)), GONE_ASIDE);

    if (step.isWayBack) this.#parting.afterWayBack(new Set(changes.flatMap((each) => [...placedBy(each)])));
  }

  /** Whoever has written takes the place of words that came meanwhile: both writers are told. */
  #overUnseen(draft: Draft): Draft {
    const item = TEXTS.has(draft.aspect) && this.#bringer.find(draft.id);
    const unseen = item && unseenText(this.#values, this.others.page, draft, this.hand.seenText?.(item));
    if (!unseen) return draft;
    this.others.onReplaced(unseen);
    return { ...draft, content: { ...draft.content, isBlind: true } };
  }

  /** The order goes with the places: where those of somebody else stay, theirs does, too. */
  #ordersOf(lists: ReadonlySet<unknown>, stale: readonly Draft[]): Draft[] {
    const staying = stale.filter(isPlace);
    const orders = this.#bringer.untoldOrders(lists);
    return orders.filter(({ content }) => !staying.some(({ id }) => content.text?.includes(id)));
  }

  /** What others are just hanging on them will float there. */
  #whereDeletedStood(changes: readonly NotedChanges[]): Draft[] {
    const deleted = idsOf(changes.flatMap((each) => [...each.deleted]).filter(isTopic));
    const topmost = [...deleted].filter((id) => !deleted.has(this.#bringer.hostOf(id)));
    return this.#bringer.places.tellOnMap(topmost);
  }

  /** Takes over values of others, as texts by key. What cannot be read changes nothing. */
  receive(values: Iterable<readonly [string, unknown]>, outdone: Outdone = () => []): void {
    const { page, readOnly } = this.others;
    const notes: Draft[] = [];
    const givenWay: string[] = [];
    const byHand: Draft[] = [];
    for (const [key, text] of values) {
      const thing = this.#values.read(key, text);
      if (!thing) continue;
      this.#arrived.push(thing);
      this.#parting.noteTouched(thing.id);
      this.#deleted.hear(thing, () => outdone(key));
      const rivals = isWords(thing) || isPlace(thing) ? outdone(key).map(readValue) : [];
      const agreed =
        thing.aspect === ASPECT.is &&
        this.#values.isDeleted(thing.id) &&
        bothDeleted(this.#values, page, thing, outdone(key).map(readValue));
      if (agreed) notes.push(agreed);
      if (isPlace(thing)) byHand.push(...placesByHand(this.#values, page, thing, rivals));
      else if (rivals.length > 0) {
        const words = whenTwoWrote(this.#values, page, thing, rivals);
        notes.push(...words.notes);
        givenWay.push(...words.givenWay);
      }
    }
    if (!readOnly) {
      this.#outgoing.write(byHand, TRMainNameEnum.method_Switch_Topic_Position);
      const back = byHand.map(({ id }) => this.map.getTopicByUID(id)).filter(isTopic);
      this.#parting.notePlaced(idsOf(back.flatMap(branchWithCallouts)));
      // They are words of this page now, which bring a topic back that others have deleted without knowing them.
      this.#outgoing.write(notes, GONE_ASIDE);
    }
    this.showArrived();
    if (givenWay.length > 0) this.others.onGivenWay(givenWay);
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
    const back = [...this.#deleted.missed(isUrgent), ...this.#leftAlone];
    this.#outgoing.write(back, GONE_ASIDE);
    const arrived = [...this.#arrived, ...back];
    this.#arrived = [];
    const missed = this.#missedIn(arrived);
    if (missed.length > 0) this.tell(missed);
    const returned = new Set([...back.map(({ id }) => id), ...missed, ...this.#deleted.takeReturned()]);

    const [first] = arrived;
    const placed = this.#bringer.bring((first && this.#values.get(first)?.kind) ?? 0, arrived);
    const seen = arrived.filter((thing) => !isPlace(thing) || this.#parting.isByHand(thing.id));
    stamp(seen, this.#values, (id) => this.#bringer.find(id), this.others);
    // Last, when everything stands where the others see it.
    this.#parting.afterArrival(placed);
    this.#tellReturned(this.map.getTopicsByUID([...returned]).map(({ text }) => text.getValue()));
  }

  #tellReturned(texts: readonly string[]): void {
    const words = texts.filter((text) => text !== '');
    if (words.length > 0) this.others.onReturned(words);
  }

  /** Topics with words that nobody has agreed to delete, and nobody else has any more. */
  get #leftAlone(): Draft[] {
    const alone = this.#arrived.filter((thing) => isMissed(this.#values, this.others, thing));
    return alone.flatMap(({ id, aspect }) => {
      const { itemType } = this.#values.get({ id, aspect }) ?? {};
      const isKnown = itemType !== TRItemTypeEnum.topic || this.#bringer.find(id) || this.#deleted.has(id);
      // All that was ever told of it comes with it.
      return isKnown ? [] : [{ id, aspect, content: { itemType, text: BARE } }];
    });
  }

  /** Others have deleted these without knowing what was written there on this page, or by somebody who has left. */
  #missedIn(arrived: readonly Thing[]): GuidD[] {
    const { page } = this.others;
    const missed = arrived.filter((thing) => isMissed(this.#values, this.others, thing)).map(({ id }) => id);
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
    const { others } = this;
    const work = sortLeftWork(written, this.#values, this.#bringer, others);
    if (work.again.size > 0) others.send(work.again, work.replaced);
    // On a page that has just opened, nothing was measured before it grew.
    const placed = this.#bringer.bring(0, work.things);
    const brought = new Set([...work.things.map(({ id }) => id), ...placed, ...work.inTheWay]);
    const mine = new Set([...brought, ...work.arrived.keys()]);
    this.#parting.notePlaced(mine);
    // Whoever wrote this knew nothing of what the map holds by now.
    const pages = new Set([...work.arrived.values()].map(({ page }) => page));
    const theirs = work.arrived.size > 0 ? this.#changedByOthersThan(pages) : [];
    this.#parting.part({ mine, theirs: new Set([...brought, ...theirs]) });
    if (work.notes.length > 0 && !others.readOnly) {
      this.#outgoing.write(work.notes, GONE_ASIDE);
      this.#bringer.bring(GONE_ASIDE, work.notes);
    }
    if (work.givenWay.length > 0) others.onGivenWay(work.givenWay);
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
    this.repeat(workFrom(earlier.#copy, this.#copy, written, isOlder, this.others));
  }
}

/** Most properties are as everybody will have them; of handles others only know the rounded place. */
const isFinalOnce = (aspect: string) => Number(aspect) > 0 && !isHandle(Number(aspect));
