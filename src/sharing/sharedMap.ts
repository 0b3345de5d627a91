/**
 * An open map that several people edit together: sends each own step as shared values, and applies the values of others.
 * The connection that carries them is in `shell/maps/sharing`.
 */

import type { Guid } from '../foundation/guid.ts';
import { later } from '../foundation/timers.ts';
import type { EditAction, EditRecord } from '../history/changeRecords.ts';
import type { Deletions, SharingChannel } from '../history/channel.ts';
import { isAlive, isMapItem, isTopic, type MapObject } from '../model/live/item.ts';
import type { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import type { MapChange } from '../model/live/mapJournal.ts';
import { ancestorsOf, branchWithCallouts } from '../model/live/walks.ts';
import { movesTopics } from '../model/properties/edits.ts';
import type { MapRecord } from '../model/records/mapDocument.ts';
import { type ConflictOutcome, resolveConflict } from './conflicts/conflicts.ts';
import { isList } from './conflicts/lists.ts';
import { LABEL, mergeWords, TEXT, unreadWords, unseenText } from './conflicts/words.ts';
import { DeletedHere } from './deletedInUse/deletedHere.ts';
import { itemsToBringBack, recordsForLostItems } from './deletedInUse/itemsToBringBack.ts';
import { MapUpdater } from './incoming/mapUpdater.ts';
import { noteLastUsers } from './incoming/noteLastUsers.ts';
import { Outgoing } from './outgoing/outgoing.ts';
import { type OwnStep, OwnSteps } from './outgoing/ownSteps.ts';
import { readPresent } from './outgoing/replaced.ts';
import { type SendingParts, sendStep } from './outgoing/sendStep.ts';
import { OverlapResolver } from './overlaps/overlapResolver.ts';
import { idsOf, placedBy } from './overlaps/placed.ts';
import type { ValueDraft } from './readStep.ts';
import { FormerWords } from './recovery/formerWords.ts';
import { Resender } from './recovery/resender.ts';
import type { UnsentValues } from './recovery/unsentInMemory.ts';
import { NO_ACTIVITY, type Session, type UserActivity } from './sharingPorts.ts';
import type { RivalsOf } from './transport/sharedDocument.ts';
import { PlaceHistory } from './undo/placeHistory.ts';
import {
  ASPECT,
  isPlace,
  NOT_BY_USER,
  readValue,
  type SharedValue,
  SharedValues,
  textOfKey,
  textOfValue,
  type ValueKey,
} from './values.ts';

/** In milliseconds. When others are there, the rings that ask where a dropped topic belongs close after this time. */
const TIME_TO_ANSWER = 30_000;

export class SharedMap implements SharingChannel {
  readonly #values = new SharedValues();
  readonly #placeHistory = new PlaceHistory(this.#values);
  readonly #updater: MapUpdater;
  readonly #outgoing: Outgoing;
  readonly #ownSteps: OwnSteps;
  readonly #overlapResolver: OverlapResolver;
  readonly #deletedHere: DeletedHere;
  readonly #former = new FormerWords();
  readonly #sending: SendingParts;
  readonly resender: Resender;
  /** Values of others that the map does not show yet. */
  #arrived: ValueKey[] = [];
  /** Topics whose picture has loaded, until they are placed again. */
  #grown: Topic[] = [];
  /** By key, notes and lists of which somebody has replaced these versions without knowing them. */
  readonly #replacedLists = new Map<string, { valueKey: ValueKey; versions: readonly SharedValue[] }>();
  readonly #stopListening: () => void;
  readonly #onGrown = (topic: Topic) => {
    this.#grown.push(topic);
    this.#placeGrown();
  };

  constructor(
    private readonly map: MindMap,
    private readonly session: Session,
    private readonly activity: UserActivity = NO_ACTIVITY,
  ) {
    const values = this.#values;
    const placeHistory = this.#placeHistory;
    const isInHand = (item: MapObject) => this.activity.holds(item);
    const updater = new MapUpdater(map, values, isInHand);
    const outgoing = new Outgoing(map, values, session);
    const overlapResolver = new OverlapResolver({ map, values, updater, outgoing, session, isInHand });
    const deletedHere = new DeletedHere(values, session);
    this.#updater = updater;
    this.#outgoing = outgoing;
    this.#overlapResolver = overlapResolver;
    this.#deletedHere = deletedHere;
    this.#ownSteps = new OwnSteps(map, values, updater, session, placeHistory);
    const shared = { session, values, updater, outgoing, overlapResolver, deletedHere, placeHistory };
    this.#sending = { ...shared, activity };
    this.resender = new Resender({ ...shared, map, former: this.#former });
    this.#stopListening = map.journal.onChangeLast((changes) => this.#follow(changes));
    map.growthListeners.add(this.#onGrown);
  }

  #follow(changes: MapChange): void {
    this.#former.note(changes);
    if (changes.cause === 'sync') {
      this.#placeHistory.siblingOrders.noteOthers(changes);
      return;
    }
    this.#overlapResolver.notePlaced(placedBy(changes));
    this.#ownSteps.addChanges(changes);
    if (this.#ownSteps.isComplete) this.#sendStep();
  }

  get isOngoing(): boolean {
    return this.session.isOngoing;
  }

  leavesToOthers(item: MapObject, action: EditAction, deletions: Deletions): boolean {
    return this.#ownSteps.leavesToOthers(item, action, deletions);
  }

  /** The history has closed a step, or a group of steps. */
  send(edits: readonly EditRecord[]): void {
    this.#ownSteps.addRecords(edits);
    if (this.#ownSteps.isComplete) this.#sendStep();
  }

  /** Sends what has changed here, and everything about the items in `back`, which brings them back for the others. */
  #sendStep(back: readonly Guid[] = []): OwnStep {
    const step = this.#ownSteps.takeStep(back);
    this.#outgoing.asOne(() => sendStep(step, this.#sending));
    // Items that others deleted while the user worked on them are removed at the end of the step.
    this.#reportSelectionDeleted();
    return step;
  }

  /** The text that is being typed on an item, as a value to send. Empty when the map has this text already. */
  readTyped(item: MapObject, text: string): UnsentValues {
    const valueKey = { id: item.id, aspect: isTopic(item) ? TEXT : LABEL };
    const [seen, present] = [this.activity.seenText?.(item), readPresent(item, valueKey.aspect)];
    if (seen === undefined || text === present) return new Map();
    const { page } = this.session;
    const value = {
      time: this.#values.nextTime(this.session.now()),
      page,
      kind: Number(valueKey.aspect),
      text,
    };
    // Names the text that the user saw as the replaced one, so that a newer text of somebody else isn't overwritten unread.
    const unseen = unseenText(this.#values, page, { ...valueKey, content: { text } }, seen);
    const replaced = unseen === undefined ? present : seen;
    return new Map([[textOfKey(valueKey), { text: textOfValue(value), replaced }]]);
  }

  /** Applies values of others, as texts by key. Unreadable ones are skipped. */
  receive(values: Iterable<readonly [string, unknown]>, rivalsOf: RivalsOf = () => []): void {
    const conflicts: ConflictOutcome[] = [];
    const reordered = new Set<Guid>();
    for (const [key, text] of values) {
      const valueKey = this.#values.receive(key, text);
      if (!valueKey) continue;
      if (valueKey.aspect === ASPECT.subtopics) reordered.add(valueKey.id);
      this.#arrived.push(valueKey);
      this.#overlapResolver.noteTouched(valueKey);
      this.#deletedHere.noteOthersValue(valueKey);
      this.#noteForUndo(valueKey, rivalsOf(key).length > 0);
      const rivals = () => rivalsOf(key).map(readValue);
      const versions = isList(valueKey) ? rivals().filter((value) => value !== undefined) : [];
      if (versions.length > 0) this.#replacedLists.set(key, { valueKey, versions });
      const isArranged = (place: SharedValue) => this.#placeHistory.isArranged(valueKey, place.text);
      conflicts.push(resolveConflict(this.#values, this.session, valueKey, rivals, isArranged));
    }
    if (!this.session.readOnly) {
      this.#resendPreferred(
        conflicts.flatMap(({ preferred = [] }) => preferred),
        reordered,
      );
      // This page signs the joined words, so it also brings their topic back if others have deleted it without knowing them.
      const joined = conflicts.flatMap((conflict) => conflict.joined ?? []);
      this.#outgoing.write(joined, NOT_BY_USER);
    }
    this.showArrived();
    const ownTexts = conflicts.flatMap((conflict) => conflict.ownTextsReplaced ?? []);
    if (ownTexts.length > 0) this.session.news.onOwnTextsReplaced(ownTexts);
    for (const { othersTextsReplaced = [] } of conflicts)
      for (const text of othersTextsReplaced) this.session.news.onOthersTextReplaced(text);
    const lineConflicts = conflicts.flatMap((conflict) => conflict.lineConflicts ?? []);
    if (lineConflicts.length > 0) this.session.news.onLineConflicts(lineConflicts);
  }

  /** What others do with topics matters for the undo of steps on this page. */
  #noteForUndo(valueKey: ValueKey, hasRivals: boolean): void {
    const value = this.#values.get(valueKey);
    const isMoved = isPlace(valueKey) && value !== undefined;
    if (isMoved && movesTopics(value.kind) && !value.isBack)
      this.#placeHistory.noteMovedByOthers(valueKey.id);
    // Where others have only moved topics, and added none, an undo can restore the places from before both.
    if (isMoved && value.kind === NOT_BY_USER && hasRivals) this.#placeHistory.noteContested(valueKey);
    if (valueKey.aspect === ASPECT.siblingsAbove && value?.isBack)
      this.#placeHistory.notePutBack(valueKey.id, value.text);
  }

  /** Called when the map is open: an undo has to make room only for topics that others change from now on. */
  markOpened(): void {
    this.#overlapResolver.forgetTouched();
  }

  /** `reordered` are topics whose subtopics others have given another order. */
  #resendPreferred(all: readonly ValueDraft[], reordered: ReadonlySet<Guid>): void {
    // A new value on an item that was deleted here meanwhile would bring the item back.
    const isGone = (draft: ValueDraft) =>
      this.#values.concernedBy(draft, draft.content).some((id) => this.#deletedHere.has(id));
    // The topic has only made room here for an order that does not hold.
    const isOutdated = (draft: ValueDraft) =>
      isPlace(draft) && draft.kind === NOT_BY_USER && reordered.has(this.#updater.parentOf(draft.id));
    const toSend = all.filter((draft) => !isGone(draft) && !isOutdated(draft));
    this.#outgoing.write(toSend, NOT_BY_USER);
    // Another parent moves a topic, and a text or picture enlarges it.
    const placed = toSend.map(({ id }) => this.map.getTopic(id));
    this.#overlapResolver.notePlaced(idsOf(placed.filter(isTopic).flatMap(branchWithCallouts)));
  }

  /** Whether changes of others are still to be shown, as somebody here works on the same items. */
  get #hasUnshownChanges(): boolean {
    return (
      this.#arrived.length > 0 ||
      this.#updater.pendingDeletions.length > 0 ||
      this.#deletedHere.recordsToBringBack().length > 0
    );
  }

  /** Whether changes of others have arrived that cannot be shown yet. */
  get hasBlockedChanges(): boolean {
    return this.#arrived.length > 0 && this.#hasToWait;
  }

  /**
   * Whether changes of others have to wait: something is being pressed or dragged, or the rings ask where a dropped branch
   * belongs, and others have changed this branch or a topic above it.
   */
  get #hasToWait(): boolean {
    if (this.activity.isBusy()) return true;
    const topics = this.map.overlays.draggedTopics;
    const roots = [...topics].filter(({ parentTopic }) => !parentTopic || !topics.has(parentTopic));
    const [inHand, above] = [idsOf(topics), idsOf(roots.flatMap(ancestorsOf))];
    const isConcerned = ({ id }: ValueKey) =>
      inHand.has(id) || above.has(id) || inHand.has(this.#updater.parentOf(id));
    return inHand.size > 0 && this.#arrived.some(isConcerned);
  }

  /**
   * Shows what others have changed, unless that has to wait. To be called whenever the user may have finished something, or
   * somebody has left.
   */
  showArrived(): void {
    if (this.session.isOngoing) this.#limitQuestion();
    this.#placeGrown();
    if (!this.#hasToWait && this.#hasUnshownChanges) this.#outgoing.asOne(() => this.#showNow());
  }

  /** Closes the rings after a while: until then the drop is not sent, and changes of others may have to wait. */
  #limitQuestion(): void {
    const { userState } = this.map;
    const { commitDrag } = userState;
    // A drag needs no limit: it ends when the pointer is released.
    if (!commitDrag || this.activity.isBusy()) return;
    later(TIME_TO_ANSWER, () => {
      if (userState.commitDrag === commitDrag) commitDrag();
    });
  }

  #showNow(isUrgent = false): void {
    // Deleted items that have to come back go first: otherwise the map would remove them, and what hangs on them, for a moment.
    const back = this.#bringBackGone(this.#arrived, isUrgent);
    const arrived = [...this.#arrived, ...back];
    // Others have placed these topics, too, but a step here has replaced their places before they could be shown.
    const isReplaced = (key: ValueKey) => isPlace(key) && this.#values.get(key)?.page === this.session.page;
    const replaced = this.#arrived.filter(isReplaced).map(({ id }) => id);
    this.#arrived = [];
    // Another page was to bring these items back, but it may have left since.
    const late = this.#updater.pendingDeletions.map((id) => ({ id, aspect: ASPECT.record }));
    const missed = itemsToBringBack(this.map, this.#values, this.session, [...arrived, ...late]);
    if (missed.length > 0) {
      // What these items hang on may have to come back, too.
      const revived = this.#sendStep(missed).revived.map((id) => ({ id, aspect: ASPECT.record }));
      const above = this.#bringBackGone(revived, isUrgent);
      back.push(...above);
      arrived.push(...above);
    }
    const broughtBack = back.map(({ id, content }) => content.owner ?? id);
    const returned = new Set([...broughtBack, ...this.#deletedHere.takeReturned()]);
    // Others may have put something there meanwhile.
    this.#overlapResolver.notePlaced(new Set(broughtBack));

    const present = arrived.filter(({ id }) => this.#updater.find(id)).map(({ id }) => id);
    const [first] = arrived;
    const before = this.#overlapResolver.columnsBefore(arrived);
    const placed = this.#updater.update((first && this.#values.get(first)?.kind) ?? NOT_BY_USER, arrived);
    const userChanges = arrived.filter(
      (valueKey) => !isPlace(valueKey) || this.#overlapResolver.isPlacedByHand(valueKey.id),
    );
    noteLastUsers(userChanges, this.#values, (id) => this.#updater.find(id), this.session);
    // Making room comes last, when all topics stand where the other pages show them.
    this.#overlapResolver.afterArrival(new Set([...placed, ...replaced]), before);
    this.#overlapResolver.followLines(arrived);
    const items = [...returned].map((id) => this.map.getItem(id)).filter(isMapItem);
    if (items.length > 0) this.session.news.onReturned(items);
    this.#reportDeleted(present.filter((id) => !this.#updater.find(id)));
  }

  #reportDeleted(gone: readonly Guid[]): void {
    const unread = unreadWords(this.#values, this.session, gone);
    if (unread.size > 0) this.session.news.onDeletedUnread(unread, true);
    this.#reportSelectionDeleted(unread);
  }

  /** Reports selected items that others have deleted. `reported` are items that were reported already, with their words. */
  #reportSelectionDeleted(reported: ReadonlyMap<Guid, unknown> = new Map()): void {
    const selected = this.#updater.selection.takeDeleted().filter(({ id }) => !reported.has(id));
    if (selected.length > 0) this.session.news.onSelectionDeleted(selected);
  }

  /** Brings back items that are not on this map any more, as far as the changed values need them. Returns their values. */
  #bringBackGone(changed: readonly ValueKey[], isUrgent: boolean): ValueDraft[] {
    const back = [
      ...this.#deletedHere.recordsToBringBack(isUrgent),
      ...this.#recordsForLostItems(changed, isUrgent),
    ];
    this.#outgoing.write(back, NOT_BY_USER);
    return back;
  }

  /** Values that bring back deleted items which no page has any more. If urgent, doesn't wait for other pages to do it. */
  #recordsForLostItems(changed: readonly ValueKey[], isUrgent: boolean): ValueDraft[] {
    const { page } = this.session;
    const participants = isUrgent ? { page, whoIs: () => undefined } : this.session;
    const all = () => Array.from(this.#values.all(ASPECT.record), ([id]) => ({ id, aspect: ASPECT.record }));
    return recordsForLostItems(this.#values, participants, isUrgent ? all() : changed, {
      isKnown: (id) => this.#updater.find(id) !== null || this.#deletedHere.has(id),
      parentOf: (id) => this.#updater.parentOf(id),
      recordOf: (id) => this.#former.recordOf(id),
    });
  }

  /** Called when everything is about to be exchanged with the others. Returns a function to call when that is done. */
  beginExchange(): () => void {
    const forget = this.#overlapResolver.beginExchange();
    // Changes that still wait here were made without knowing what was placed on this page, so that is not forgotten yet.
    return () => {
      if (this.#arrived.length === 0) forget();
    };
  }

  /** Topics grow to the right when their picture has loaded. One on the left of its parent must keep its right edge instead. */
  #placeGrown(): void {
    if (this.#grown.length === 0 || this.#hasToWait) return;
    // When several pictures load at once, topics further down may have been placed before this one had its size.
    const branches = this.#grown.filter(isAlive).flatMap(branchWithCallouts);
    this.#grown = [];
    this.map.journal.record(NOT_BY_USER, 'sync', () => this.#updater.placeGrown(branches));
  }

  /** Joins notes and lists as the pages of their writers do: the room may end before those hear of each other. */
  #joinReplacedLists(): void {
    const joined = [...this.#replacedLists.values()].flatMap(
      ({ valueKey, versions }) => mergeWords(valueKey, this.#values.get(valueKey) ?? {}, versions).joined,
    );
    this.#replacedLists.clear();
    this.#outgoing.write(joined, NOT_BY_USER);
    this.#arrived.push(...joined);
  }

  /** Called before the map is stored, so that every page would store the same map. */
  prepareToStore(): void {
    this.#joinReplacedLists();
    if (!this.#hasToWait) this.#outgoing.asOne(() => this.#showNow(true));
    // Items that others have deleted while somebody works on them here are kept, for everybody.
    this.#sendStep(this.#updater.pendingDeletions);
    this.map.journal.record(NOT_BY_USER, 'sync', () => this.#updater.placeTopics());
  }

  /** The map is not shared any more. */
  close(): void {
    this.#stopListening();
    this.map.growthListeners.delete(this.#onGrown);
  }

  /** Called when the map was stored for the first time: whoever opens it from now on starts from this record. */
  adoptStored(stored: MapRecord): void {
    this.map.journal.record(NOT_BY_USER, 'sync', () => this.#updater.adoptStored(stored));
  }
}
