// People who edit a map at the same time. The room keeps the values that they share, on the disk first.
import {
  Awareness,
  applyAwarenessUpdate,
  encodeAwarenessUpdate,
  removeAwarenessStates,
} from 'y-protocols/awareness';
import { applyUpdate, Doc, encodeStateAsUpdate, encodeStateVector } from 'yjs';
import { readState, type State } from '../../src/history/sharing/knowledge.ts';
import {
  answer,
  clock,
  keeping,
  type Message,
  news,
  people,
  question,
  readMessage,
  update,
} from '../../src/history/sharing/messages.ts';
import { unseenIn, writersOf } from '../../src/history/sharing/sharedDocument.ts';
import { Gate } from './gate.ts';
import { Keeper } from './keeper.ts';
import type { RoomFile } from './roomFile.ts';
import type { StoredRoom } from './updates.ts';

/** One page in the room. */
export interface Member {
  send(message: Uint8Array): void;
  /** By what the page signs its values. */
  readonly page: string;
  /** It has sent what nobody can use. */
  expel(): void;
  /** The room is no more. */
  dismiss(): void;
  /** It only reads: what it says of the map is not taken. */
  readonly readOnly: boolean;
}

interface Change {
  readonly added: readonly number[];
  readonly updated: readonly number[];
  readonly removed: readonly number[];
}

export const OVERRULED =
  'Somebody had put an earlier copy of this map on the server. The map has all later work, and the copy is kept beside it.';

/** Bytes; a name and a colour need far less. */
const MOST_ABOUT_PEOPLE = 64 * 1024;
/**
 * Bytes. Ten tell how much one page has written, be it 20,000 topics; a thousand new pages a day would take three months to get
 * there, and a room ends when everybody has left it.
 */
const MOST_IN_QUESTION = 1024 * 1024;
/** Milliseconds after which a page that speaks by calls has gone; one in the background may do so once a minute. */
const SILENCE = 75_000;

export class Room {
  readonly id: string;
  readonly #doc = new Doc();
  readonly #gate = new Gate(this.#doc);
  readonly #people = new Awareness(this.#doc);
  /** With the pages that each has spoken for: one, unless a relay stands between. */
  readonly #members = new Map<Member, Set<number>>();
  /** Pages that speak by calls, and when they last did; by a clock that nobody sets. */
  readonly #callers = new Map<string, number>();
  readonly #keeper: Keeper;
  /** All messages are taken one after the other, so an answer tells that everything before it is on the disk. */
  #last: Promise<void> = Promise.resolve();
  /** Nothing more is taken, nor written: the file may be gone, or another room's by now. */
  isClosed = false;
  /** A page has come back that knew more than the room. */
  hasLearnt = false;

  constructor(file: RoomFile, { id, updates }: StoredRoom) {
    this.id = id;
    this.#keeper = new Keeper({
      file,
      all: () => ({ id, updates: [this.values] }),
      onChange: (isKept) => {
        for (const member of this.#members.keys()) member.send(keeping(isKept));
      },
      onOverruled: () => this.tell(OVERRULED),
      onRetry: () => void this.keep().catch(() => {}),
    });
    for (const stored of updates) this.#applyStored(stored);
    // Who has gone is known by the end of the connection. Pages in the background are silent for minutes.
    clearInterval(this.#people._checkInterval);
    this.#people.setLocalState(null);
    this.#people.on('update', (change: Change, from: unknown) => this.#tellOfPeople(change, from));
  }

  /** Updates are written before they are applied, also those that turn out to make no sense. */
  #applyStored(stored: Uint8Array): void {
    try {
      applyUpdate(this.#doc, stored);
    } catch (error) {
      console.error('A stored update of a shared map cannot be used:', error);
    }
  }

  /** How many pages have a line to the room. */
  get size(): number {
    return this.#members.size;
  }

  /** All that have the map open. */
  get pages(): string[] {
    const callers = [...this.#callers].filter(([, last]) => performance.now() - last < SILENCE);
    return [...Array.from(this.#members.keys(), ({ page }) => page), ...callers.map(([page]) => page)];
  }

  /** All values, as one update. */
  get values(): Uint8Array {
    return encodeStateAsUpdate(this.#doc);
  }

  get state(): State {
    return readState(encodeStateVector(this.#doc));
  }

  /** Words that have given way unseen. */
  get unseen(): readonly string[] {
    return unseenIn(this.#doc);
  }

  /** Some of the stored values build on others that are missing. */
  get hasGap(): boolean {
    return this.#doc.store.pendingStructs !== null;
  }

  /** Those who have written the values that hold now, as far as the state does not know these. */
  writersSince(state: State): ReadonlySet<string> {
    return writersOf(this.#doc, state);
  }

  /** Everybody who is there reads it. */
  tell(text: string): void {
    for (const member of this.#members.keys()) member.send(news(text));
  }

  /** The page has no line, and will call again. */
  noteCall(page: string): void {
    this.#callers.set(page, performance.now());
  }

  enter(member: Member): void {
    this.#members.set(member, new Set());
    member.send(question(this.#doc));
    const present = [...this.#people.states.keys()];
    if (present.length > 0) member.send(people(encodeAwarenessUpdate(this.#people, present)));
  }

  leave(member: Member): void {
    const pages = this.#members.get(member);
    this.#members.delete(member);
    // Many a page calls only until its line is open. One that goes on without will call again.
    this.#callers.delete(member.page);
    if (pages) removeAwarenessStates(this.#people, [...pages], member);
  }

  /** Takes a message; resolves when its effects are on the disk and with the others. */
  hear(member: Member, bytes: Uint8Array): Promise<void> {
    // What somebody has said just before leaving counts.
    if (!this.#members.has(member)) return this.#last;
    this.#last = this.#last.then(async () => {
      if (this.isClosed) return;
      const message = readMessage(bytes);
      const isTaken = message !== undefined && (await this.#take(member, message).catch(() => false));
      if (!isTaken) member.expel();
    });
    return this.#last;
  }

  /** When everything said so far has been taken. */
  get heard(): Promise<void> {
    return this.#last;
  }

  /** Resolves when all that was heard so far is on the disk, or throws the disk's fault. */
  keep(): Promise<void> {
    const kept = this.#last.then(() => (this.isClosed ? undefined : this.#keeper.complete()));
    this.#last = kept.catch(() => {});
    return kept;
  }

  /** Whether the message made sense. */
  async #take(member: Member, message: Message): Promise<boolean> {
    if (message.kind === 'question') {
      if (message.state.length > MOST_IN_QUESTION) return false;
      await this.#complete();
      member.send(keeping(this.#keeper.isKept));
      member.send(clock(Date.now()));
      member.send(answer(this.#doc, message.state));
      return true;
    }
    if (message.kind === 'people') {
      if (message.update.length > MOST_ABOUT_PEOPLE) return false;
      if (this.#members.has(member)) applyAwarenessUpdate(this.#people, message.update, member);
      return true;
    }
    // Only rooms say anything else.
    if (member.readOnly || (message.kind !== 'answer' && message.kind !== 'update')) return true;
    const verdict = this.#gate.judge(message.update);
    // Something before it was lost on the way: until the page tells it again, nothing that it writes would be taken.
    if (verdict === 'early' && message.kind === 'update') member.send(question(this.#doc));
    // Whoever comes in tells all that the room may lack, which is mostly nothing: that is no work on the map.
    if (verdict !== 'good') return verdict !== 'refused';
    await this.#keeper.add(message.update);
    applyUpdate(this.#doc, message.update, member);
    this.hasLearnt ||= message.kind === 'answer';
    // A full disk must not part the people.
    const told = update(message.update);
    for (const other of this.#members.keys()) if (other !== member) other.send(told);
    await this.#complete();
    await this.#keeper.shorten();
    return true;
  }

  /** The room says it when it could not be done. */
  async #complete(): Promise<void> {
    await this.#keeper.complete().catch(() => {});
  }

  #tellOfPeople({ added, updated, removed }: Change, from: unknown): void {
    // Whoever speaks for a page has it. One that lost its line may be back before the old connection is known to be dead.
    const spokenFor = this.#members.get(from as Member);
    if (spokenFor) {
      const present = [...added, ...updated];
      for (const pages of this.#members.values()) for (const page of present) pages.delete(page);
      for (const page of present) spokenFor.add(page);
    }
    const message = people(encodeAwarenessUpdate(this.#people, [...added, ...updated, ...removed]));
    for (const member of this.#members.keys()) if (member !== from) member.send(message);
  }

  close(): Promise<void> {
    for (const member of this.#members.keys()) member.dismiss();
    this.#last = this.#last.then(() => {
      this.isClosed = true;
      this.#keeper.stop();
    });
    return this.#last;
  }
}
