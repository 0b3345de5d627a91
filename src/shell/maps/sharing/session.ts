/**
 * Shares one open map with all others who have it open, until the page leaves it. This file loads with the first map that the
 * page opens from the service or stores there.
 */
import { fromBase64, toBase64 } from 'lib0/buffer';
import { personColors } from '../../../foundation/colors/personColor.ts';
import { afterThisEvent } from '../../../foundation/timers.ts';
import { notShared } from '../../../history/channel.ts';
import type { MindMap } from '../../../model/live/map.ts';
import { mapSchema } from '../../../model/records/mapDocument.ts';
import { fromJsonText } from '../../../model/records/schema.ts';
import type { Replaced } from '../../../sharing/outgoing/replaced.ts';
import { newPageOf, personOn } from '../../../sharing/pageName.ts';
import {
  type KnownRoom,
  UnsentInMemory,
  type UnsentValues,
} from '../../../sharing/recovery/unsentInMemory.ts';
import { SharedMap } from '../../../sharing/sharedMap.ts';
import type { Session } from '../../../sharing/sharingPorts.ts';
import {
  EMPTY_STATE,
  knows,
  readState,
  type SavedRoom,
  type State,
} from '../../../sharing/transport/knowledge.ts';
import { SharedDocument, writersOf } from '../../../sharing/transport/sharedDocument.ts';
import type { Handover } from '../handover.ts';
import { reuploadLostPictures } from '../service/lostPictures.ts';
import { MapNews } from './mapNews.ts';
import { namesOf } from './names.ts';
import { People } from './people.ts';
import { Recovery } from './recovery.ts';
import { RoomExchange } from './roomExchange.ts';
import type { SharingParts } from './sharing.ts';
import { SharingState } from './sharingState.ts';
import { UnsentChanges } from './unsentChanges.ts';

/** More values of others than this are shown in a later turn, since reading them takes as long as several frames. */
const MANY = 1000;

interface SessionParts extends SharingParts {
  /** Something was written, and there is no room yet that could take it. */
  onChangeWithoutRoom(): void;
}

/** What the service tells of a room when it opens a map. */
interface RoomInfo {
  readonly id: string;
  /** All values, and what of them the stored map holds; both in Base64. */
  readonly values: string;
  readonly saved: string;
  /** The service's clock, in milliseconds since 1970. */
  readonly now: number;
  /** Which changes of earlier rooms the stored map contains: see `readRooms`. */
  readonly rooms: unknown;
  /** A message for the user, for instance that some work may be missing. */
  readonly told?: string;
}

export class SharingSession implements Session {
  /** The id with which this page signs its changes: the person, a space, and a random word. */
  readonly page: string;
  /** Follows the others, and tells them nothing. */
  readonly readOnly: boolean;
  readonly #document = new SharedDocument();
  readonly #people: People;
  readonly #shared: SharedMap;
  #exchange: RoomExchange | undefined;
  /** Others have just changed much, and the map shows it in the next turn. */
  #hasMuchToShow = false;
  #unsentChanges: UnsentChanges | undefined;
  /** Changes made while a new map was being stored at the service. */
  readonly #early = new UnsentInMemory();
  /** Undefined as long as there is no room, and on pages that are only for reading. */
  recovery: Recovery | undefined;
  readonly news: MapNews;
  readonly sharingState = new SharingState((current, previous) => this.#applyPolicy(current, previous));
  #roomName = '';
  /** The service's time when the page was loaded, in milliseconds; 0 until there is a room. */
  #loadedAt = 0;
  readonly #stopListening: () => void;
  /** Others have changed the map since it was saved. */
  #isChangedByOthers = false;
  /** How much of the values the stored map holds. */
  #saved = EMPTY_STATE;

  constructor(
    readonly map: MindMap,
    private readonly parts: SessionParts,
  ) {
    this.page = newPageOf(parts.person);
    this.readOnly = parts.isReading();
    this.#people = new People(
      this.#document.doc,
      { page: this.page, name: '' },
      {
        onMe: (states) => this.#exchange?.sendOwnState(states),
        onOthers: () => {
          for (const { saved } of this.#people.others) if (saved) this.#noteSavedByOthers(readState(saved));
          // When other users have left, this page may have to restore items that their pages would have restored.
          this.#shared.showArrived();
          this.#showPeople();
          this.news.announcePeople(this.names);
        },
      },
    );
    const isBusy = () => this.#hasMuchToShow || parts.activity.isBusy();
    this.#shared = new SharedMap(map, this, { ...parts.activity, isBusy });
    // Created after `SharedMap`, and so told of changes after it: a redo may restore for a moment what others have deleted.
    this.news = new MapNews(parts.ui, map);
    map.stack.channel = this.#shared;
    // Changes of others wait for the end of a press, and deletions for that of typing.
    this.#stopListening = parts.activitySignal.subscribe(() => {
      this.#hasMuchToShow = false;
      this.#shared.showArrived();
    });
    // Debug output. It runs later, so that an error there cannot stop the change.
    const { settings } = map.ports;
    this.#document.onGrowth((bytes) => {
      settings.debugs[2] = String(bytes);
      afterThisEvent(() => settings.debugOnTitle());
    });
    this.#document.onArrival((values, rivalsOf) => {
      this.#isChangedByOthers = true;
      parts.identity.isFresh = false;
      this.#unsentChanges?.dropOverwritten(values);
      // While the map is being opened there is no exchange yet, and all values are shown at once.
      this.#hasMuchToShow = values.length > MANY && this.#exchange !== undefined;
      this.#shared.receive(values, rivalsOf);
      if (this.#hasMuchToShow) parts.activitySignal.notifySoon();
      this.#showPeople();
    });
  }

  /** The service's time. It goes on by `performance.now()`, which doesn't jump when somebody sets this computer's clock. */
  now(): number {
    return Math.round(this.#loadedAt + performance.now());
  }

  /** Others have the map open. */
  get isOngoing(): boolean {
    return this.#people.others.length > 0;
  }

  /** The names of all who have the map open, by person. */
  get #namesByPerson(): ReadonlyMap<string, string> {
    return namesOf([{ page: this.page, name: this.parts.identity.userName }, ...this.#people.others]);
  }

  /** The names of all who have the map open, in alphabetical order; null when there is nobody else. */
  get names(): string[] | null {
    return this.isOngoing ? [...this.#namesByPerson.values()] : null;
  }

  /** Tells the page who is there, and whether others are in the map or have changed it since it was saved. */
  #showPeople(): void {
    // Another map may be open by now.
    if (this.sharingState.hasLeft) return;
    const { flags, ui, identity } = this.parts;
    flags.global_CollaborationOngoing = this.#isChangedByOthers || this.isOngoing;
    identity.user = { ...identity.user, ...this.#seenAs(this.page) };
    ui.onCollaborators(this.names, identity.user.name);
  }

  #seenAs(page: string): { readonly name: string; readonly color: string } {
    const names = this.#namesByPerson;
    const name = names.get(personOn(page)) ?? '';
    return { name, color: personColors(names.values()).get(name) ?? 'gray' };
  }

  whoIs(page: string): { readonly name: string; readonly color: string } | undefined {
    return this.#people.others.some((other) => other.page === page) ? this.#seenAs(page) : undefined;
  }

  /**
   * Enters the room that the service has named, and applies all changes made there since it began with this record. Without a
   * room, the map is not shared.
   */
  enter(info: unknown, record: string): void {
    if (!info) return;
    const { id, values, saved, now, rooms: opened, told } = info as RoomInfo;
    if (told) this.news.tell(told);
    const { mapKey } = this.parts.identity;
    this.#roomName = id;
    this.#adjustClock(now);
    // Needed before the room's values are taken over, which may make this page restore something at once.
    if (!this.readOnly)
      this.#unsentChanges = new UnsentChanges(this.parts.browser, mapKey, this.page, (isKept) => {
        if (!this.sharingState.hasLeft) this.sharingState.handle(isKept ? 'fit' : 'overflow');
      });
    this.#noteEarly();
    this.#document.apply(fromBase64(values));
    this.#shared.markOpened();
    this.#noteSavedState(readState(saved));
    this.#exchange = new RoomExchange({
      ...this.parts,
      room: { mapKey, room: id, page: this.page },
      sharingState: this.sharingState,
      document: this.#document,
      unsentChanges: this.#unsentChanges,
      onAsk: () => this.#shared.beginExchange(),
      onPeople: (states) => this.#people.receive(states),
      onClock: (time) => this.#adjustClock(time),
      onNews: (text) => this.news.tell(text),
    });
    if (this.#unsentChanges)
      this.recovery = new Recovery({
        ...this.parts,
        room: this.#room,
        beginning: { record: new Blob([record]), opened },
        unsentChanges: this.#unsentChanges,
        resender: this.#shared.resender,
        exchange: this.#exchange,
        news: this.news,
        roomState: () => this.roomState,
        onSaved: (state) => this.#noteSavedState(state),
      });
    this.sharingState.handle('enter');
  }

  /** Counts the changes made before there was a room as unsent. */
  #noteEarly(): void {
    const replaced = new Map<string, Replaced>();
    for (const [key, written] of this.#early.all)
      if (written.replaced !== undefined) replaced.set(key, written.replaced);
    const texts = Array.from(this.#early.all, ([key, { text }]) => [key, text] as const);
    this.#unsentChanges?.note(new Map(texts), replaced, this.#room);
    this.#early.clear();
  }

  #adjustClock(serviceTime: number): void {
    this.#loadedAt = serviceTime - performance.now();
  }

  /** Applies the policy of the new state. */
  #applyPolicy(current: SharingState['policy'], previous: SharingState['policy']): void {
    const { browser, ui } = this.parts;
    this.#exchange?.applyPolicy();
    if (current.sending !== 'bySocket') this.#people.forgetOthers();
    else if (previous.sending !== 'bySocket') {
      this.#people.announce({ name: this.parts.identity.userName });
      if (!this.readOnly) void reuploadLostPictures(this.map, this.parts.service);
      // At once: as soon as the room gets what was written here, it forgets the words of others that this replaces unseen.
      const caughtUp = this.#exchange?.catchUp();
      // Another window of this browser may have been closed meanwhile, with unsent changes on topics that this page does not know
      // yet. Only locks tell which windows are still open.
      if (browser.locks)
        void caughtUp?.then((isDone) => (isDone ? this.recovery?.recoverUnsent() : undefined));
    }
    if (current.problem !== previous.problem) ui.onBackendEvent('onWorkingAlone', current.problem);
    this.#showPeople();
    if (current.saving === 'wait' && previous.saving !== 'wait') this.parts.onRoomGone(this);
  }

  get #room(): KnownRoom {
    return { name: this.#roomName, document: this.#document };
  }

  /** Takes over the map that was just stored for the first time, from which others start. */
  takeOver(stored: string): void {
    this.#shared.adoptStored(fromJsonText(mapSchema, stored));
  }

  /** Forgets the unsent changes: they were saved in another map, or discarded. */
  async forgetUnsent(): Promise<void> {
    await this.#unsentChanges?.forget();
  }

  /** Sends changes made on this page. */
  send(values: ReadonlyMap<string, string>, replaced: ReadonlyMap<string, Replaced>): void {
    if (this.readOnly) return;
    this.#document.write(values);
    if (this.#unsentChanges) {
      this.#unsentChanges.note(values, replaced, this.#room);
      return;
    }
    this.#early.note(values, replaced);
    this.parts.onChangeWithoutRoom();
  }

  /** Keeps text that is still being typed, since the browser may be closed before the text is on the map. */
  keepTyped(typed: Handover['typed']): void {
    this.#unsentChanges?.keepTyped(typed ? this.#shared.readTyped(typed.item, typed.text) : new Map());
  }

  /** Takes note of how much of the values the stored map contains. */
  #noteSavedState(state: State): void {
    this.#saved = state;
    this.#isChangedByOthers = this.#isUnsaved('others');
  }

  /** Somebody else has saved the map, perhaps with all that was written here. */
  #noteSavedByOthers(state: State): void {
    // Pages go on telling of their own last save, also when others have saved since.
    if (knows(this.#saved, state)) return;
    const hadOwnWork = this.hasOwnWork;
    this.#noteSavedState(state);
    if (hadOwnWork && !this.hasOwnWork) this.parts.onAllSaved(this.map);
  }

  /** Whether the stored map lacks changes of this person, on any page, or of others. */
  #isUnsaved(by: 'me' | 'others'): boolean {
    const writers = [...writersOf(this.#document.doc, this.#saved)];
    return writers.some((writer) => (personOn(writer) === this.parts.person) === (by === 'me'));
  }

  /** Whether this person has made changes, perhaps on an earlier page, that nobody has saved. */
  get hasOwnWork(): boolean {
    return !this.readOnly && this.#isUnsaved('me');
  }

  /** Brings the map to what everybody has, so that it can be stored. False when the service cannot be reached. */
  async prepareSave(): Promise<boolean> {
    const isReached = (await this.#exchange?.catchUp()) ?? true;
    // The save tells the service that the map contains everything received so far, so nothing of that may still be waiting.
    await this.parts.activitySignal.waitUntil(() => !this.#shared.hasBlockedChanges);
    if (isReached) this.#shared.prepareToStore();
    return isReached;
  }

  /** What the map holds now, as a save names it to the service. */
  get roomState(): SavedRoom {
    return { room: this.#roomName, state: toBase64(this.#document.state) };
  }

  /** To call when the map has been stored with this state of the values. */
  noteSaved(state: string): void {
    this.#people.announce({ saved: state });
    this.#noteSavedState(readState(state));
    this.#showPeople();
  }

  /** Keeps unsent changes in the browser. Resolves to false when some would be lost with the page. */
  async keepUnsent(): Promise<boolean> {
    return (await this.#unsentChanges?.write()) ?? this.readOnly;
  }

  /** The room has confirmed all changes of this page, and keeps them when everybody leaves. */
  get areChangesInRoom(): boolean {
    return this.sharingState.policy.sending !== 'later' && this.#unsentChanges?.all.size === 0;
  }

  /**
   * Called when the page may be closing. Returns whether it can go: the room has all its changes, or they are on their way there and
   * this browser keeps them from now on, in case they don't arrive.
   */
  makeChangesSafe(): boolean {
    if (this.areChangesInRoom) return true;
    return this.#exchange?.hasSentAll === true && this.#unsentChanges?.writeAtOnce() === true;
  }

  /** Changes made here that may not have arrived in the room. */
  get unsent(): UnsentValues {
    return this.#unsentChanges?.all ?? new Map();
  }

  /** Another map takes the place of this one, or the page goes. */
  leave(): void {
    const { flags, ui } = this.parts;
    this.#stopListening();
    this.#shared.close();
    this.news.close();
    this.sharingState.handle('leave');
    void this.#unsentChanges?.close();
    this.map.stack.channel = notShared;
    flags.global_CollaborationOngoing = false;
    ui.onCollaborators(null);
  }
}
