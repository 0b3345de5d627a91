/**
 * An open map that several people edit together: sends each own step as shared values, and applies the values of others.
 * The connection that carries them is in `shell/maps/sharing`.
 */

import type { GuidD } from '../../foundation/guid.ts';
import { TimeStuff } from '../../foundation/timers.ts';
import { type IMapItem, isTopic } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { NotedChanges } from '../../model/live/mapJournal.ts';
import { branchWithCallouts, isMapItem, topicsAbove } from '../../model/live/walks.ts';
import type { DMapDocument } from '../../model/records/mapDocument.ts';
import type { TRAction, TRMain } from '../changeRecords.ts';
import type { Deletions, SharingChannel } from '../channel.ts';
import { MapBringer } from './bringMap.ts';
import { DeletedHere } from './deletedHere.ts';
import { EarlierWork } from './earlierWork.ts';
import { FormerWords } from './formerWords.ts';
import { type Meeting, meetingAt } from './meetings.ts';
import { missedEverywhere, missedHere } from './missed.ts';
import { Outgoing } from './outgoing.ts';
import { OwnSteps } from './ownSteps.ts';
import { Parting } from './parting.ts';
import { idsOf, placedBy } from './placed.ts';
import type { Draft } from './readStep.ts';
import { readPresent, type Written } from './replaced.ts';
import type { Outdone } from './sharedDocument.ts';
import { stamp } from './stamp.ts';
import { StepPlaces } from './stepPlaces.ts';
import { type TellingParts, tellStep } from './tellStep.ts';
import { type Hand, NO_HAND, type Session } from './thisPage.ts';
import {
  ASPECT,
  isPlace,
  keyOf,
  readValue,
  SharedValues,
  type Thing,
  textOfValue,
  UNCHOSEN,
} from './values.ts';
import { LABEL, TEXT, unreadWords, unseenText } from './words.ts';

/** In milliseconds. When others are there, the rings that ask where a dropped topic belongs close after this time. */
const TIME_TO_ANSWER = 30_000;

export class SharedMap implements SharingChannel {
  readonly #values = new SharedValues();
  readonly #stepPlaces = new StepPlaces(this.#values);
  readonly #bringer: MapBringer;
  readonly #outgoing: Outgoing;
  readonly #steps: OwnSteps;
  readonly #parting: Parting;
  readonly #deleted: DeletedHere;
  readonly #former = new FormerWords();
  readonly #telling: TellingParts;
  readonly earlierWork: EarlierWork;
  /** Values of others that the map does not show yet. */
  #arrived: Thing[] = [];
  readonly #ignore: () => void;
  readonly #onGrown = (topic: PTopic) => this.#placeGrown(topic);

  constructor(
    private readonly map: PMapDocument,
    private readonly session: Session,
    private readonly hand: Hand = NO_HAND,
  ) {
    const [values, steps] = [this.#values, this.#stepPlaces];
    const isInHand = (item: IMapItem) => this.hand.holds(item);
    this.#bringer = new MapBringer(map, values, isInHand);
    this.#outgoing = new Outgoing(map, values, session);
    this.#steps = new OwnSteps(map, values, this.#bringer, session, steps);
    this.#parting = new Parting(map, values, this.#bringer, this.#outgoing, session, isInHand, steps);
    this.#deleted = new DeletedHere(values, session);
    const shared = {
      session,
      values,
      bringer: this.#bringer,
      outgoing: this.#outgoing,
      parting: this.#parting,
      deleted: this.#deleted,
    };
    this.#telling = { ...shared, hand };
    this.earlierWork = new EarlierWork({ ...shared, map, former: this.#former });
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

  leavesToOthers(item: IMapItem, action: TRAction, deletions: Deletions): boolean {
    return this.#steps.leavesToOthers(item, action, deletions);
  }

  /** The history has closed a step, or a group of steps. */
  send(edits: TRMain | readonly TRMain[]): void {
    if (this.#steps.addRecords('actions' in edits ? [edits] : edits)) this.tell();
  }

  clearAfterSave(onCleared?: () => void): void {
    onCleared?.();
  }

  /** Sends what has changed here, and everything about the items in `back`, which brings them back for the others. */
  tell(back: readonly GuidD[] = []): void {
    this.#outgoing.asOne(() => tellStep(this.#steps.take(back), this.#telling));
    // Items that others deleted while the user worked on them are removed at the end of the step.
    this.#tellTakenAway();
  }

  /** The text that is being typed on an item, as a value to send. Empty when the map has this text already. */
  readTyped(item: IMapItem, text: string): ReadonlyMap<string, Written> {
    const thing = { id: item.guID, aspect: isTopic(item) ? TEXT : LABEL };
    const [seen, present] = [this.hand.seenText?.(item), readPresent(item, thing.aspect)];
    if (seen === undefined || text === present) return new Map();
    const { page } = this.session;
    const value = { time: this.#values.nextTime(this.session.now()), page, kind: Number(thing.aspect), text };
    // Names the text that the user saw as the replaced one, so that a newer text of somebody else isn't overwritten unread.
    const unseen = unseenText(this.#values, page, { ...thing, content: { text } }, seen);
    const replaced = unseen === undefined ? present : seen;
    return new Map([[keyOf(thing), { text: textOfValue(value), replaced }]]);
  }

  /** Applies values of others, as texts by key. Unreadable ones are skipped. */
  receive(values: Iterable<readonly [string, unknown]>, outdone: Outdone = () => []): void {
    const meetings: Meeting[] = [];
    for (const [key, text] of values) {
      const thing = this.#values.read(key, text);
      if (!thing) continue;
      this.#arrived.push(thing);
      this.#parting.noteTouched(thing.id);
      this.#deleted.hear(thing);
      if (isPlace(thing)) this.#stepPlaces.hear(thing, () => outdone(key).length > 0);
      meetings.push(meetingAt(this.#values, this.session, thing, () => outdone(key).map(readValue)));
    }
    if (!this.session.readOnly) {
      this.#tellChosen(meetings.flatMap(({ chosen = [] }) => chosen));
      // This page signs the joined words, so it also brings their topic back if others have deleted it without knowing them.
      const joined = meetings.flatMap((meeting) => meeting.joined ?? []);
      this.#outgoing.write(joined, UNCHOSEN);
    }
    this.showArrived();
    const givenWay = meetings.flatMap((meeting) => meeting.givenWay ?? []);
    if (givenWay.length > 0) this.session.news.onGivenWay(givenWay);
    for (const { replaced = [] } of meetings) for (const text of replaced) this.session.news.onReplaced(text);
    const twice = meetings.flatMap((meeting) => meeting.twice ?? []);
    if (twice.length > 0) this.session.news.onTwice(twice);
  }

  /** Called when the map is open: an undo has to make room only for topics that others change from now on. */
  hasOpened(): void {
    this.#parting.forgetTouched();
  }

  #tellChosen(all: readonly Draft[]): void {
    // A new value on an item that was deleted here meanwhile would bring the item back.
    const isGone = (draft: Draft) =>
      this.#values.concernedBy(draft, draft.content).some((id) => this.#deleted.has(id));
    const chosen = all.filter((draft) => !isGone(draft));
    this.#outgoing.write(chosen, UNCHOSEN);
    const placed = chosen.filter(isPlace).map(({ id }) => this.map.getTopicByUID(id));
    this.#parting.notePlaced(idsOf(placed.filter(isTopic).flatMap(branchWithCallouts)));
  }

  /** Whether changes of others are still to be shown, as somebody here works on the same items. */
  get isWaiting(): boolean {
    return this.#arrived.length > 0 || this.#bringer.late.length > 0 || this.#deleted.missed().length > 0;
  }

  /** Whether changes of others have arrived that cannot be shown yet. */
  get isHeldUp(): boolean {
    return this.#arrived.length > 0 && this.#hasToWait;
  }

  /**
   * Whether changes of others have to wait: something is being dragged, or the rings ask where a dropped branch belongs, and
   * others have changed this branch or a topic above it.
   */
  get #hasToWait(): boolean {
    if (this.hand.isBusy()) return true;
    const topics = this.map.overlays.inHand;
    const roots = [...topics].filter(({ pTarent }) => !pTarent || !topics.has(pTarent));
    const [inHand, above] = [idsOf(topics), idsOf(roots.flatMap(topicsAbove))];
    const isConcerned = ({ id }: Thing) =>
      inHand.has(id) || above.has(id) || inHand.has(this.#bringer.hostOf(id));
    return inHand.size > 0 && this.#arrived.some(isConcerned);
  }

  /** Shows what others have changed. Has to be called again later while `isWaiting` is true. */
  showArrived(): void {
    if (this.session.isOngoing) this.#limitQuestion();
    if (!this.#hasToWait && this.isWaiting) this.#outgoing.asOne(() => this.#showArrived());
  }

  /** Closes the rings after a while: until then the drop is not sent, and changes of others may have to wait. */
  #limitQuestion(): void {
    const { settleHand } = this.map;
    // A drag needs no limit: it ends when the pointer is released.
    if (!settleHand || this.hand.isBusy()) return;
    TimeStuff.later(TIME_TO_ANSWER, () => {
      if (this.map.settleHand === settleHand) settleHand();
    });
  }

  #showArrived(isUrgent = false): void {
    // Deleted items that have to come back go first: otherwise the map would remove them, and what hangs on them, for a moment.
    const back = [...this.#deleted.missed(isUrgent), ...this.#missedEverywhere(isUrgent)];
    this.#outgoing.write(back, UNCHOSEN);
    const arrived = [...this.#arrived, ...back];
    this.#arrived = [];
    // Another page was to bring these items back, but it may have left since.
    const late = this.#bringer.late.map((id) => ({ id, aspect: ASPECT.is }));
    const missed = missedHere(this.map, this.#values, this.session, [...arrived, ...late]);
    if (missed.length > 0) this.tell(missed);
    const shown = back.map(({ id, content }) => content.owner ?? id);
    const returned = new Set([...shown, ...this.#deleted.takeReturned()]);

    const present = arrived.filter(({ id }) => this.#bringer.find(id)).map(({ id }) => id);
    const [first] = arrived;
    const before = this.#parting.before(arrived);
    const placed = this.#bringer.bring((first && this.#values.get(first)?.kind) ?? 0, arrived);
    const seen = arrived.filter((thing) => !isPlace(thing) || this.#parting.isByHand(thing.id));
    stamp(seen, this.#values, (id) => this.#bringer.find(id), this.session);
    // Making room comes last, when all topics stand where the other pages show them.
    this.#parting.afterArrival(placed, before);
    const items = [...returned].map((id) => this.map.getMapItemByUID(id)).filter(isMapItem);
    if (items.length > 0) this.session.news.onReturned(items);
    this.#tellGone(present.filter((id) => !this.#bringer.find(id)));
  }

  #tellGone(gone: readonly GuidD[]): void {
    const unread = unreadWords(this.#values, this.session, gone);
    if (unread.size > 0) this.session.news.onDeletedUnread(unread, true);
    this.#tellTakenAway(unread);
  }

  /** Reports selected items that others have deleted. `told` are items that were reported already, with their words. */
  #tellTakenAway(told: ReadonlyMap<GuidD, unknown> = new Map()): void {
    const selected = this.#bringer.selection.takeGone().filter(({ guID }) => !told.has(guID));
    if (selected.length > 0) this.session.news.onTakenAway(selected);
  }

  /** Values that bring back deleted topics which no page has any more. If urgent, doesn't wait for other pages to do it. */
  #missedEverywhere(isUrgent: boolean): Draft[] {
    const { page } = this.session;
    const company = isUrgent ? { page, whoIs: () => undefined } : this.session;
    const all = () => Array.from(this.#values.all(ASPECT.is), ([id]) => ({ id, aspect: ASPECT.is }));
    return missedEverywhere(this.#values, company, isUrgent ? all() : this.#arrived, {
      isKnown: (id) => this.#bringer.find(id) !== null || this.#deleted.has(id),
      hostOf: (id) => this.#bringer.hostOf(id),
      lastOf: (thing) => this.#former.lastOf(thing),
    });
  }

  /** Called when everything is about to be exchanged with the others. Returns a function to call when that is done. */
  ask(): () => void {
    const forget = this.#parting.ask();
    // Changes that still wait here were made without knowing what was placed on this page, so that is not forgotten yet.
    return () => {
      if (this.#arrived.length === 0) forget();
    };
  }

  /** Topics grow to the right when their picture has loaded. One on the left of its parent must keep its right edge instead. */
  #placeGrown(topic: PTopic): void {
    const { places } = this.#bringer;
    // When several pictures load at once, topics further down may have been placed before this one had its size.
    const branch = branchWithCallouts(topic);
    if (!this.#hasToWait) this.map.journal.during(0, 'others', () => places.place([], branch));
  }

  /** Called before the map is stored, so that every page would store the same map. */
  settle(): void {
    if (!this.#hasToWait) this.#outgoing.asOne(() => this.#showArrived(true));
    // Items that others have deleted while somebody works on them here are kept, for everybody.
    this.tell(this.#bringer.late);
    this.map.journal.during(0, 'others', () => this.#bringer.placeTopics());
  }

  /** The map is not shared any more. */
  close(): void {
    this.#ignore();
    this.map.eventTopicGrew.delete(this.#onGrown);
  }

  /** Called when the map was stored for the first time: whoever opens it from now on starts from this record. */
  takeOver(stored: DMapDocument): void {
    this.map.journal.during(0, 'others', () => this.#bringer.takeOver(stored));
  }
}
