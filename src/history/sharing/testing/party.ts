/** Several pages on one map, with lines between them that are slow and break. */

import { toBase64 } from 'lib0/buffer';
import { GuidD } from '../../../foundation/guid.ts';
import { type IMapItem, isRelationship, isTopic, type MapItem } from '../../../model/live/item.ts';
import type { PMapDocument } from '../../../model/live/map.ts';
import { calcBoundaries } from '../../../model/live/measures/boundaryOrder.ts';
import { getDB } from '../../../model/live/storage/saveMap.ts';
import { openTestMap } from '../../../model/live/testing/openTestMap.ts';
import { type DMapDocument, mapSchema } from '../../../model/records/mapDocument.ts';
import { fromJson, toJson } from '../../../model/records/schema.ts';
import type { Draw } from '../../testing/draw.ts';
import { type MapWithHistory, openWithHistory } from '../../testing/openWithHistory.ts';
import type { SavedRoom } from '../knowledge.ts';
import type { Written } from '../replaced.ts';
import { SharedDocument, unseenIn } from '../sharedDocument.ts';
import { SharedMap } from '../sharedMap.ts';
import { heardBefore, Unsent } from '../unsent.ts';

/** As the service keeps it when it was opened once: everything has its identifier and its layout. */
export const asStored = (record: DMapDocument): DMapDocument => storedRecord(openTestMap(record).map);

const storedRecord = (map: PMapDocument): DMapDocument => fromJson(mapSchema, toJson(mapSchema, getDB(map)));

class PartyRoom extends SharedDocument {
  readonly name = GuidD.create();

  /** The stored map holds all of these. */
  constructor(readonly earlier: readonly SavedRoom[]) {
    super();
  }

  get held(): SavedRoom {
    return { room: this.name, state: toBase64(this.state), unseen: unseenIn(this.doc) };
  }
}

interface Question {
  onAnswer(): void;
}

export class Guest {
  readonly document = new SharedDocument();
  readonly shared: SharedMap;
  isOnline = true;
  isDragging = false;
  /** One writes on it. */
  inHand: IMapItem | undefined;
  /** What stood there then. */
  seenText: string | undefined;
  /** What one sends arrives nowhere, and nobody knows it yet. */
  isUnheard = false;
  readonly work = new Unsent();
  /** One's own texts that those of others have replaced. */
  readonly givenWay: string[] = [];
  /** Texts of others that one's own have replaced unseen. */
  readonly replaced: string[] = [];
  /** Topics in whose notes two people have changed the same lines. */
  readonly twice: string[] = [];
  /** Texts of items that are back after somebody had deleted them. */
  readonly returned: string[] = [];
  /** Texts of items that one's own undo has left to others. */
  readonly kept: string[] = [];
  /** Items whose deletion one has undone. */
  readonly undeleted: GuidD[] = [];
  /** Those of topics on which one's own words from an earlier page stand. */
  readonly savedWords: string[] = [];
  /** One's own texts that others have deleted at once. */
  readonly deletedUnread: string[] = [];
  /** Selected items that others have taken away. */
  readonly takenAway: GuidD[] = [];
  /** On their way. Who gets a question answers it, or knows that everything before it has arrived. */
  readonly #toRoom: (Uint8Array | Question)[] = [];
  readonly #toMe: (Uint8Array | Question)[] = [];

  constructor(
    readonly opened: MapWithHistory,
    private readonly room: PartyRoom,
    readonly name: string,
    clock: () => number,
    isHere: (page: string) => boolean,
  ) {
    // It decides between two who write at the same time.
    this.document.doc.clientID = Number.parseInt(GuidD.create().slice(0, 8), 16);
    this.document.take(room.since());
    this.shared = new SharedMap(
      this.opened.map,
      {
        page: name,
        readOnly: false,
        isOngoing: true,
        now: clock,
        send: (values, replaced) => {
          this.document.write(values);
          this.work.note(values, replaced, this.#place);
        },
        whoIs: (page) => (isHere(page) ? { name: page, color: '0x33aa55' } : undefined),
        news: {
          onGivenWay: (texts) => this.givenWay.push(...texts),
          onReplaced: (text) => this.replaced.push(text),
          onTwice: (lines) =>
            this.twice.push(...this.map.getTopicsByUID(lines.map(({ topic }) => topic)).map(nameOf)),
          onReturned: (items) => this.returned.push(...items.map(nameOf)),
          onKept: (items) => this.kept.push(...items.map(nameOf)),
          onUndeleted: (items) => this.undeleted.push(...items),
          onSavedWords: (topics) => this.savedWords.push(...topics.map(nameOf)),
          onDeletedUnread: (words) => this.deletedUnread.push(...[...words.values()].flat()),
          onTakenAway: (items) => this.takenAway.push(...items.map(({ guID }) => guID)),
        },
      },
      {
        isBusy: () => this.isDragging,
        holds: (item) => item === this.inHand,
        seenText: (item) => (item === this.inHand ? this.seenText : undefined),
      },
    );
    opened.stack.channel = this.shared;
    // It may have to bring something back at once.
    this.document.onWritten((update) => this.#say(update));
    this.shared.receive(this.document.values);
    this.shared.hasOpened();
    this.document.onArrival((values, outdone) => {
      this.work.giveWay(values);
      this.shared.receive(values, outdone);
    });
  }

  get map(): PMapDocument {
    return this.opened.map;
  }

  /** What would be left behind if the page closed now. */
  get unsent(): ReadonlyMap<string, Written> {
    return this.work.all;
  }

  /** The browser gives it what an earlier page has left behind. */
  takeUp(left: ReadonlyMap<string, Written>): void {
    this.work.keep(this.shared.earlierWork.takeUp(left, this.#wasHeard));
  }

  /** The map was opened anew under one's hands. */
  goOnFrom({ shared, unsent }: Guest): void {
    this.shared.earlierWork.repeatFrom(shared.earlierWork, unsent, false, this.#wasHeard);
  }

  get #wasHeard() {
    return heardBefore(this.#place, this.room.earlier);
  }

  get #place() {
    return { name: this.room.name, document: this.document };
  }

  /** What has waited for the hand shows now. */
  letGo(): void {
    this.isDragging = false;
    this.shared.showArrived();
  }

  #say(message: Uint8Array | Question): void {
    if (this.isOnline && !this.isUnheard) this.#toRoom.push(message);
  }

  #question(): Question {
    const asked = new Map(this.unsent);
    const onAnswer = this.shared.ask();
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

  /** Lets the next messages arrive, some of them twice. Answers what the room has to hand on. */
  deliver(draw: Draw): Uint8Array[] {
    if (draw.below(4) === 0) this.#say(this.#question());
    const taken: Uint8Array[] = [];
    for (const message of this.#toRoom.splice(0, draw.below(4))) {
      if ('onAnswer' in message) this.#toMe.push(message);
      else {
        this.room.take(message);
        taken.push(message);
      }
    }
    this.#arrive(draw.below(4), () => (draw.below(5) ? 1 : 2));
    return taken;
  }

  #arrive(count: number, times = () => 1): void {
    for (const message of this.#toMe.splice(0, count)) {
      if ('onAnswer' in message) message.onAnswer();
      else for (let i = times(); i > 0; i--) this.document.take(message);
    }
  }

  /** What is on its way is lost. */
  breakLine(): void {
    this.isOnline = false;
    this.#toRoom.length = 0;
    this.#toMe.length = 0;
  }

  /** Both sides get what they lack. */
  comeBack(): Uint8Array {
    // Nothing overtakes what is on its way on an unbroken line.
    this.#arrive(this.#toMe.length);
    this.isOnline = true;
    this.isUnheard = false;
    const { onAnswer } = this.#question();
    // The room forgets what has given way, so a page asks first.
    this.document.take(this.room.since(this.document.state));
    const mine = this.document.since(this.room.state);
    this.room.take(mine);
    onAnswer();
    return mine;
  }

  /** What a save would store, each value under its path. */
  record(): ReadonlyMap<string, unknown> {
    const { map } = this.opened;
    this.shared.settle();
    // Before each frame, but for the hidden ones.
    calcBoundaries(map);
    for (const relationship of map.relationships) relationship.reCalc();
    const record = getDB(map);
    // A map without a central topic gets another one for each file.
    const topics = record.topics.filter(({ message }) => message !== 'hasCentral = false');
    const { hasCentral = true } = record;
    return new Map(valuesIn(toJson(mapSchema, { ...record, hasCentral, topics })));
  }
}

/**
 * Fonts, notes and labels get new identifiers whenever they are made; nothing refers to them. And places that are also told
 * from a line or boundary depend on when a hidden one was calculated last.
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

const idOf = (item: unknown, place: number): string =>
  typeof item === 'object' && item !== null && 'guid' in item ? String(item.guid) : String(place);

const MOST_ROUNDS = 10;
let now = 1_000_000;
let guestsSoFar = 0;

export class Party {
  readonly room: PartyRoom;
  readonly guests: Guest[] = [];

  private readonly stored: DMapDocument;

  /** The map is stored first, by a page that goes on with it when an author is given. */
  constructor(stored: DMapDocument, author?: MapWithHistory, earlier: readonly SavedRoom[] = []) {
    this.room = new PartyRoom(earlier);
    const host = author && this.#let(author);
    this.stored = author ? storedRecord(author.map) : asStored(stored);
    host?.shared.takeOver(this.stored);
  }

  join(person?: string): Guest {
    return this.#let(openWithHistory(this.stored), person);
  }

  /** The page closes, and is opened again with what it has left behind. */
  reload(guest: Guest): Guest {
    guest.letGo();
    this.guests.splice(this.guests.indexOf(guest), 1);
    const next = this.join(guest.name.split(' ')[0]);
    next.takeUp(guest.unsent);
    return next;
  }

  /** Somebody stores the map, the room closes, and everybody opens the map anew with what the room does not know. */
  reopen(saving: Guest): Party {
    saving.comeBack();
    for (const guest of this.guests) guest.letGo();
    saving.shared.settle();
    saving.comeBack();
    const next = this.next(saving);
    for (const guest of this.guests) next.join().goOnFrom(guest);
    return next;
  }

  /** Somebody has stored the map, and the room has closed. */
  next({ opened }: Guest): Party {
    return new Party(storedRecord(opened.map), undefined, [...this.room.earlier, this.room.held]);
  }

  #let(map: MapWithHistory, person = `guest${guestsSoFar}`): Guest {
    const isHere = (page: string) => this.guests.some(({ name }) => name === page);
    const guest = new Guest(map, this.room, `${person} ${++guestsSoFar}`, () => ++now, isHere);
    this.guests.push(guest);
    return guest;
  }

  letTimePass(milliseconds: number): void {
    now += milliseconds;
  }

  handOn(updates: readonly Uint8Array[], from: Guest): void {
    for (const update of updates) for (const guest of this.guests) if (guest !== from) guest.hear(update);
  }

  /** Everybody gets everything. */
  settle(): void {
    for (const guest of this.guests) {
      guest.letGo();
      guest.breakLine();
    }
    for (let round = 0; !this.#isQuiet; round++) {
      if (round === MOST_ROUNDS) throw new Error('They answer each other for ever');
      for (const guest of this.guests) guest.comeBack();
    }
  }

  /** Everybody knows everything. */
  get #isQuiet(): boolean {
    const states = this.guests.map(({ document }) => String(document.state));
    return states.every((state) => state === String(this.room.state));
  }
}
