/** Simulates several pages that share a map in one room, over connections that are slow and break. */

import { toBase64 } from 'lib0/buffer';
import { Guid } from '../../foundation/guid.ts';
import type { SeededRandom } from '../../history/testing/draw.ts';
import { type MapWithHistory, openWithHistory } from '../../history/testing/openWithHistory.ts';
import { isRelationship, isTopic, type MapItem, type MapObject } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import { updateOutlines } from '../../model/live/measures/boundaryOrder.ts';
import { mapRecord } from '../../model/live/storage/saveMap.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { type MapRecord, mapSchema } from '../../model/records/mapDocument.ts';
import { fromJson, toJson } from '../../model/records/schema.ts';
import { heardBefore, UnsentInMemory, type UnsentValues } from '../recovery/unsentInMemory.ts';
import { SharedMap } from '../sharedMap.ts';
import type { SavedRoom } from '../transport/knowledge.ts';
import { SharedDocument, unseenIn } from '../transport/sharedDocument.ts';

/** A map as the service stores it once it was opened: everything has its identifier and its layout. */
export const asStored = (record: MapRecord): MapRecord => storedRecord(openTestMap(record).map);

const storedRecord = (map: MindMap): MapRecord => fromJson(mapSchema, toJson(mapSchema, mapRecord(map)));

class PartyRoom extends SharedDocument {
  readonly name = Guid.create();

  /** `earlier` are the rooms whose work the stored map includes. */
  constructor(readonly earlier: readonly SavedRoom[]) {
    super();
  }

  get savedRoom(): SavedRoom {
    return { room: this.name, state: toBase64(this.state), unseen: unseenIn(this.doc) };
  }
}

interface Question {
  onAnswer(): void;
}

/** A page that has the map open. */
export class Guest {
  readonly document = new SharedDocument();
  readonly shared: SharedMap;
  isOnline = true;
  isDragging = false;
  /** The item whose text is being edited. */
  inHand: MapObject | undefined;
  /** The text of `inHand` when the editing began. */
  seenText: string | undefined;
  /** What this page sends is lost, although the connection seems to work. */
  isUnheard = false;
  readonly work = new UnsentInMemory();
  /** Texts of this page that others have replaced. */
  readonly ownTextsReplaced: string[] = [];
  /** Texts of others that this page has replaced without having seen them. */
  readonly othersTextsReplaced: string[] = [];
  /** Topics in whose notes two people have changed the same lines. */
  readonly lineConflicts: string[] = [];
  /** Texts of items that are back after somebody had deleted them. */
  readonly returned: string[] = [];
  /** Texts of items that an undo here has kept, since others have worked on them. */
  readonly kept: string[] = [];
  /** Items whose deletion was undone here. */
  readonly undeleted: Guid[] = [];
  /** Texts of the new topics that hold words of an earlier page. */
  readonly savedWords: string[] = [];
  /** Texts that were deleted just after they had been written. */
  readonly deletedUnread: string[] = [];
  /** Selected items that others have deleted. */
  readonly takenAway: Guid[] = [];
  /** Messages under way. The room sends each question back, which confirms that it has received everything before it. */
  readonly #toRoom: (Uint8Array | Question)[] = [];
  readonly #toMe: (Uint8Array | Question)[] = [];

  constructor(
    readonly opened: MapWithHistory,
    private readonly room: PartyRoom,
    readonly name: string,
    clock: () => number,
    isHere: (page: string) => boolean,
  ) {
    // Of two values written at the same time, that of the higher number holds. So a repeated game must have the same numbers.
    this.document.doc.clientID = Number.parseInt(Guid.create().slice(0, 8), 16);
    this.document.apply(room.since());
    this.shared = new SharedMap(
      this.opened.map,
      {
        page: name,
        readOnly: false,
        isOngoing: true,
        now: clock,
        send: (values, replaced) => {
          this.document.write(values);
          this.work.note(values, replaced, this.#knownRoom);
        },
        whoIs: (page) => (isHere(page) ? { name: page, color: '0x33aa55' } : undefined),
        news: {
          onOwnTextsReplaced: (texts) => this.ownTextsReplaced.push(...texts),
          onOthersTextReplaced: (text) => this.othersTextsReplaced.push(text),
          onLineConflicts: (lines) =>
            this.lineConflicts.push(...this.map.getTopics(lines.map(({ topic }) => topic)).map(nameOf)),
          onReturned: (items) => this.returned.push(...items.map(nameOf)),
          onKept: (items) => this.kept.push(...items.map(nameOf)),
          onUndeleted: (items) => this.undeleted.push(...items),
          onSavedWords: (topics) => this.savedWords.push(...topics.map(nameOf)),
          onDeletedUnread: (words) => this.deletedUnread.push(...[...words.values()].flat()),
          onSelectionDeleted: (items) => this.takenAway.push(...items.map(({ id }) => id)),
        },
      },
      {
        isBusy: () => this.isDragging,
        holds: (item) => item === this.inHand,
        seenText: (item) => (item === this.inHand ? this.seenText : undefined),
      },
    );
    opened.stack.channel = this.shared;
    // Comes before `receive`, which may write values at once to bring something back.
    this.document.onWritten((update) => this.#say(update));
    this.shared.receive(this.document.values);
    this.shared.markOpened();
    this.document.onArrival((values, rivalsOf) => {
      this.work.dropOverwritten(values);
      this.shared.receive(values, rivalsOf);
    });
  }

  get map(): MindMap {
    return this.opened.map;
  }

  /** What the page would leave behind if it closed now. */
  get unsent(): UnsentValues {
    return this.work.all;
  }

  /** Takes over what an earlier page of the same browser has left behind. */
  takeUp(left: UnsentValues): void {
    this.work.keep(this.shared.resender.resendFromClosedPage(left, this.#wasHeard));
  }

  /** Continues the work of a page that had to open the map again. */
  goOnFrom({ shared, unsent }: Guest): void {
    this.shared.resender.resendFromCopy(shared.resender, unsent, false, this.#wasHeard);
  }

  get #wasHeard() {
    return heardBefore(this.#knownRoom, this.room.earlier);
  }

  get #knownRoom() {
    return { name: this.room.name, document: this.document };
  }

  /** Ends a drag, and shows what others have changed meanwhile. */
  endDrag(): void {
    this.isDragging = false;
    this.shared.showArrived();
  }

  #say(message: Uint8Array | Question): void {
    if (this.isOnline && !this.isUnheard) this.#toRoom.push(message);
  }

  #question(): Question {
    const asked = new Map(this.unsent);
    const onAnswer = this.shared.beginExchange();
    return {
      onAnswer: () => {
        onAnswer();
        this.work.confirm(asked);
      },
    };
  }

  hear(update: Uint8Array): void {
    if (this.isOnline) this.#toMe.push(update);
  }

  /** Delivers the next messages, some of them twice. Returns what the room has to hand on to the others. */
  deliver(draw: SeededRandom): Uint8Array[] {
    if (draw.below(4) === 0) this.#say(this.#question());
    const taken: Uint8Array[] = [];
    for (const message of this.#toRoom.splice(0, draw.below(4))) {
      if ('onAnswer' in message) this.#toMe.push(message);
      else {
        this.room.apply(message);
        taken.push(message);
      }
    }
    this.#arrive(draw.below(4), () => (draw.below(5) ? 1 : 2));
    return taken;
  }

  #arrive(count: number, times = () => 1): void {
    for (const message of this.#toMe.splice(0, count)) {
      if ('onAnswer' in message) message.onAnswer();
      else for (let i = times(); i > 0; i--) this.document.apply(message);
    }
  }

  /** Breaks the connection. Messages under way are lost. */
  breakLine(): void {
    this.isOnline = false;
    this.#toRoom.length = 0;
    this.#toMe.length = 0;
  }

  /** Connects again, and exchanges what either side lacks. Returns what was missing in the room. */
  comeBack(): Uint8Array {
    // On a connection that still works, messages under way arrive first.
    this.#arrive(this.#toMe.length);
    this.isOnline = true;
    this.isUnheard = false;
    const { onAnswer } = this.#question();
    // The page takes first: the room drops the content of replaced values, which the page needs.
    this.document.apply(this.room.since(this.document.state));
    const mine = this.document.since(this.room.state);
    this.room.apply(mine);
    onAnswer();
    return mine;
  }

  /** The record that a save would store, as values by path. */
  record(): ReadonlyMap<string, unknown> {
    const { map } = this.opened;
    this.shared.prepareToStore();
    // The page does this before each frame, but not for hidden lines.
    updateOutlines(map);
    for (const relationship of map.relationships) relationship.recalculate();
    const record = mapRecord(map);
    // A map without a central topic gets a new one whenever it is stored.
    const topics = record.topics.filter(({ message }) => message !== 'hasCentral = false');
    const { hasCentral = true } = record;
    return new Map(valuesIn(toJson(mapSchema, { ...record, hasCentral, topics })));
  }
}

/**
 * Fonts, notes and labels get new identifiers whenever they are made, but nothing refers to those. Places that follow from a line
 * or boundary depend on when that was last calculated, if it is hidden.
 */
const MAY_DIFFER = /\b(font|note|textNode)\.guid$|\.(posDesired|control1|control2)$/;

function* valuesIn(json: unknown, path = 'map'): Iterable<[string, unknown]> {
  if (typeof json !== 'object' || json === null) {
    if (!MAY_DIFFER.test(path)) yield [path, json];
    return;
  }
  if (Array.isArray(json)) yield [`order of ${path}`, json.map(idOf).join(' ')];
  for (const [name, value] of Object.entries(json)) {
    yield* valuesIn(value, `${path}.${Array.isArray(json) ? idOf(value, Number(name)) : name}`);
  }
}

const nameOf = (item: MapItem): string =>
  isTopic(item) ? item.text.getValue() : isRelationship(item) ? item.textNode.text.getValue() : '';

const idOf = (item: unknown, index: number): string =>
  typeof item === 'object' && item !== null && 'guid' in item ? String(item.guid) : String(index);

const MOST_ROUNDS = 10;
let now = 1_000_000;
let guestsSoFar = 0;

export class Party {
  readonly room: PartyRoom;
  readonly guests: Guest[] = [];

  readonly #stored: MapRecord;

  /** Begins with a stored map. If there is an `author`, that page has just stored its own map, and stays as the first guest. */
  constructor(stored: MapRecord, author?: MapWithHistory, earlier: readonly SavedRoom[] = []) {
    this.room = new PartyRoom(earlier);
    const authorGuest = author && this.#addGuest(author);
    this.#stored = author ? storedRecord(author.map) : asStored(stored);
    authorGuest?.shared.adoptStored(this.#stored);
  }

  join(person?: string): Guest {
    return this.#addGuest(openWithHistory(this.#stored), person);
  }

  /** Closes the page, and opens it again with what it has left behind. */
  reload(guest: Guest): Guest {
    guest.endDrag();
    this.guests.splice(this.guests.indexOf(guest), 1);
    const next = this.join(guest.name.split(' ')[0]);
    next.takeUp(guest.unsent);
    return next;
  }

  /** One page stores the map, the room closes, and all pages open the map again with the work that the room did not get. */
  reopen(saving: Guest): Party {
    saving.comeBack();
    for (const guest of this.guests) guest.endDrag();
    saving.shared.prepareToStore();
    saving.comeBack();
    const next = this.next(saving);
    for (const guest of this.guests) next.join().goOnFrom(guest);
    return next;
  }

  /** The next room after this page has stored the map and the room has closed. Nobody is in it yet. */
  next({ opened }: Guest): Party {
    return new Party(storedRecord(opened.map), undefined, [...this.room.earlier, this.room.savedRoom]);
  }

  #addGuest(map: MapWithHistory, person = `guest${guestsSoFar}`): Guest {
    const isHere = (page: string) => this.guests.some(({ name }) => name === page);
    const guest = new Guest(map, this.room, `${person} ${++guestsSoFar}`, () => ++now, isHere);
    this.guests.push(guest);
    return guest;
  }

  /** Of the values that several guests write at the same time, those of this one hold. */
  letWin(winner: Guest): void {
    for (const [at, guest] of this.guests.entries())
      guest.document.doc.clientID = guest === winner ? this.guests.length + 1 : at + 1;
  }

  letTimePass(milliseconds: number): void {
    now += milliseconds;
  }

  handOn(updates: readonly Uint8Array[], from: Guest): void {
    for (const update of updates) for (const guest of this.guests) if (guest !== from) guest.hear(update);
  }

  /** Exchanges everything until all pages have the same values. */
  settle(): void {
    for (const guest of this.guests) {
      guest.endDrag();
      guest.breakLine();
    }
    for (let round = 0; !this.#isQuiet; round++) {
      if (round === MOST_ROUNDS) throw new Error('They answer each other for ever');
      for (const guest of this.guests) guest.comeBack();
    }
  }

  /** Whether all pages and the room have the same values. */
  get #isQuiet(): boolean {
    const states = this.guests.map(({ document }) => String(document.state));
    return states.every((state) => state === String(this.room.state));
  }
}
