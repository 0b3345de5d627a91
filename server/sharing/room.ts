/** The pages that edit one map at the same time. A room stores each change on the disk, then sends it to the other pages. */
import { setImmediate } from 'node:timers/promises';
import {
  Awareness,
  applyAwarenessUpdate,
  encodeAwarenessUpdate,
  removeAwarenessStates,
} from 'y-protocols/awareness';
import { applyUpdate, Doc, encodeStateAsUpdate, encodeStateVector } from 'yjs';
import { readState, type State } from '../../src/sharing/transport/knowledge.ts';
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
} from '../../src/sharing/transport/messages.ts';
import { unseenIn, writersOf } from '../../src/sharing/transport/sharedDocument.ts';
import type { StoredRoom } from '../store/roomUpdates.ts';
import type { RoomFile } from './roomFile.ts';
import { RoomSaver } from './roomSaver.ts';
import { UpdateChecker } from './updateChecker.ts';

/** One page in the room. */
export interface RoomMember {
  send(message: Uint8Array): void;
  /** The id with which the page signs its values. */
  readonly page: string;
  /** Called when the page has sent something invalid. */
  expel(): void;
  /** Called when the room closes. */
  dismiss(): void;
  /** The page only shows the map: changes that it sends are ignored. */
  readonly readOnly: boolean;
}

/** The ids, as in `Awareness`, of pages that have come, told something new, or gone. */
interface PeopleChange {
  readonly added: readonly number[];
  readonly updated: readonly number[];
  readonly removed: readonly number[];
}

export const COPY_SET_ASIDE =
  'Somebody had put an earlier copy of this map on the server. The map has all later work, and the copy is kept beside it.';

/** Bytes; a name and a colour need far less. */
const MAX_PEOPLE_BYTES = 64 * 1024;
/**
 * Bytes. A question holds about ten for each page that has ever written in the room, however much it wrote. A thousand new pages
 * a day would take three months to reach this, and a room ends when everybody has left it.
 */
const MAX_QUESTION_BYTES = 1024 * 1024;
/** Milliseconds of silence after which a page without WebSocket counts as gone. In the background, it may speak once a minute. */
const SILENCE = 75_000;

type Change = Extract<Message, { kind: 'answer' | 'update' }>;

const isChange = (message: Message | undefined): message is Change =>
  message?.kind === 'answer' || message?.kind === 'update';

export class Room {
  readonly id: string;
  readonly #doc = new Doc();
  readonly #checker = new UpdateChecker(this.#doc);
  readonly #people = new Awareness(this.#doc);
  /** For each member the ids, as in `Awareness`, that it has sent: one, unless a relay connects several pages. */
  readonly #members = new Map<RoomMember, Set<number>>();
  /** Members that have not answered the room's last question yet. */
  readonly #asked = new WeakSet<RoomMember>();
  /** Pages without WebSocket, and when each has sent its last request, by the monotonic clock. */
  readonly #callers = new Map<string, number>();
  readonly #saver: RoomSaver;
  readonly #waiting: { readonly member: RoomMember; readonly message: Message | undefined }[] = [];
  /** Resolves when the last message is handled. They take turns, so an answer tells that all before it is on the disk. */
  #last: Promise<void> = Promise.resolve();
  /** No more messages are handled, and nothing is written: the file may be gone, or another room's by now. */
  isClosed = false;
  /** Whether a page has come back with changes that the room lacked. */
  hasRecoveredWork = false;

  constructor(file: RoomFile, { id, updates }: StoredRoom) {
    this.id = id;
    this.#saver = new RoomSaver({
      file,
      all: () => ({ id, updates: [this.values] }),
      onChange: (isKept) => {
        for (const member of this.#members.keys()) member.send(keeping(isKept));
      },
      onCopySetAside: () => this.tell(COPY_SET_ASIDE),
      onRetry: () => void this.flush().catch(() => {}),
    });
    for (const stored of updates) this.#applyStored(stored);
    // Silent pages are not removed, since those in the background send nothing for minutes: the end of the connection counts.
    clearInterval(this.#people._checkInterval);
    this.#people.setLocalState(null);
    this.#people.on('update', (change: PeopleChange, from: unknown) => this.#tellOfPeople(change, from));
  }

  /** Earlier versions have stored updates before they applied them, so the file may hold some that can't be used. */
  #applyStored(stored: Uint8Array): void {
    try {
      applyUpdate(this.#doc, stored);
    } catch (error) {
      console.error('A stored update of a shared map cannot be used:', error);
    }
  }

  /** How many pages are connected. */
  get size(): number {
    return this.#members.size;
  }

  /** The ids of all pages that have the map open, also of those without WebSocket. */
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

  /** Texts that others have replaced or deleted without having seen them. */
  get unseen(): readonly string[] {
    return unseenIn(this.#doc);
  }

  /** Some of the stored values build on others that are missing. */
  get hasGap(): boolean {
    return this.#doc.store.pendingStructs !== null;
  }

  /** The pages that have written the current values, except for values that `state` includes. */
  writersSince(state: State): ReadonlySet<string> {
    return writersOf(this.#doc, state);
  }

  /** Shows a message to everybody in the room. */
  tell(text: string): void {
    for (const member of this.#members.keys()) member.send(news(text));
  }

  /** The page has no WebSocket, but will send more requests. */
  noteCall(page: string): void {
    this.#callers.set(page, performance.now());
  }

  enter(member: RoomMember): void {
    this.#members.set(member, new Set());
    this.#ask(member);
    const present = [...this.#people.states.keys()];
    if (present.length > 0) member.send(people(encodeAwarenessUpdate(this.#people, present)));
  }

  /** Asks for all that the room lacks. That may be megabytes, so a page is not asked again before it has answered. */
  #ask(member: RoomMember): void {
    if (this.#asked.has(member)) return;
    this.#asked.add(member);
    member.send(question(this.#doc));
  }

  leave(member: RoomMember): void {
    const pages = this.#members.get(member);
    this.#members.delete(member);
    // Many pages send requests only until their WebSocket is open. For those without one, `noteCall` follows.
    this.#callers.delete(member.page);
    if (pages) removeAwarenessStates(this.#people, [...pages], member);
  }

  /** Handles a message. Resolves when its changes are on the disk and sent to the other pages. */
  hear(member: RoomMember, bytes: Uint8Array): Promise<void> {
    // Checked only here, not when its turn comes: what a page has sent just before it left counts.
    if (!this.#members.has(member)) return this.#last;
    // One turn handles all that wait. With a turn for each, a page could go on only after as many flushes as messages had waited.
    if (this.#waiting.push({ member, message: readMessage(bytes) }) === 1)
      this.#last = this.#last.then(() => this.#handleWaiting());
    return this.#last;
  }

  /** Handles all messages that have come meanwhile. Their changes are flushed to the disk together: some disks need 50 ms for that. */
  async #handleWaiting(): Promise<void> {
    const waiting = this.#waiting.splice(0);
    if (this.isClosed) return;
    const changes: { member: RoomMember; update: Uint8Array }[] = [];
    for (const { member, message } of waiting) {
      if (!isChange(message)) continue;
      if (this.#apply(member, message)) changes.push({ member, update: message.update });
      // Work that was done offline on a large map takes a tenth of a second, and other maps must not wait for that of fifty people.
      await setImmediate();
    }
    // After a fault, the room goes on with the next messages.
    if (changes.length > 0) await this.#store(changes).catch(console.error);
    for (const { member, message } of waiting) {
      const isValid = message !== undefined && (await this.#respond(member, message).catch(() => false));
      if (!isValid) member.expel();
    }
  }

  /** Resolves when all messages so far are handled. */
  get whenHeard(): Promise<void> {
    return this.#last;
  }

  /** Resolves when all that was heard so far is on the disk, or throws the disk's fault. */
  flush(): Promise<void> {
    const kept = this.#last.then(() => (this.isClosed ? undefined : this.#saver.ensureWritten()));
    this.#last = kept.catch(() => {});
    return kept;
  }

  /** Returns whether the room lacked the change. */
  #apply(member: RoomMember, { kind, update: change }: Change): boolean {
    if (member.readOnly) return false;
    if (kind === 'answer') this.#asked.delete(member);
    try {
      const verdict = this.#checker.judge(change);
      // An earlier update was lost on the way, and this one builds on it: the page answers with all that the room lacks.
      if (verdict === 'early' && kind === 'update') this.#ask(member);
      if (verdict === 'refused') member.expel();
      // A page that connects sends all that the room may lack, which is mostly nothing: then there is nothing to store.
      if (verdict !== 'good') return false;
      applyUpdate(this.#doc, change, member);
    } catch {
      member.expel();
      return false;
    }
    this.hasRecoveredWork ||= kind === 'answer';
    return true;
  }

  async #store(changes: readonly { member: RoomMember; update: Uint8Array }[]): Promise<void> {
    await this.#saver.add(changes.map((change) => change.update));
    // Sent even when the disk is full, so that people can go on together.
    for (const change of changes) {
      const told = update(change.update);
      for (const other of this.#members.keys()) if (other !== change.member) other.send(told);
    }
    await this.#ensureWritten();
    await this.#saver.compact();
  }

  /** Returns false if the message is invalid. Kinds that only rooms send are ignored. */
  async #respond(member: RoomMember, message: Message): Promise<boolean> {
    if (message.kind === 'question') {
      if (message.state.length > MAX_QUESTION_BYTES) return false;
      await this.#ensureWritten();
      member.send(keeping(this.#saver.isKept));
      member.send(clock(Date.now()));
      member.send(answer(this.#doc, message.state));
    } else if (message.kind === 'people') {
      if (message.update.length > MAX_PEOPLE_BYTES) return false;
      if (this.#members.has(member)) applyAwarenessUpdate(this.#people, message.update, member);
    }
    return true;
  }

  /** If something can't be written, `#saver` tells the pages. */
  async #ensureWritten(): Promise<void> {
    await this.#saver.ensureWritten().catch(() => {});
  }

  #tellOfPeople({ added, updated, removed }: PeopleChange, from: unknown): void {
    // An id belongs to the member that sent it last: a page may be back before its old connection is known to be dead.
    const sentIds = this.#members.get(from as RoomMember);
    if (sentIds) {
      const present = [...added, ...updated];
      for (const pages of this.#members.values()) for (const page of present) pages.delete(page);
      for (const page of present) sentIds.add(page);
    }
    const message = people(encodeAwarenessUpdate(this.#people, [...added, ...updated, ...removed]));
    for (const member of this.#members.keys()) if (member !== from) member.send(message);
  }

  close(): Promise<void> {
    for (const member of this.#members.keys()) member.dismiss();
    this.#last = this.#last.then(() => {
      this.isClosed = true;
      this.#saver.stop();
    });
    return this.#last;
  }
}
