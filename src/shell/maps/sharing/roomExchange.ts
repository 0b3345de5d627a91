/** Exchanges the shared values of a map with its room, and finds out which changes of this page have arrived there. */
import { fromBase64, toBase64 } from 'lib0/buffer';
import { NETWORK_LIMIT_MESSAGE } from '../../../foundation/browser/networkLimit.ts';
import {
  answer,
  type Message,
  people,
  question,
  readMessage,
  update,
} from '../../../sharing/transport/messages.ts';
import type { SharedDocument } from '../../../sharing/transport/sharedDocument.ts';
import { SHARING_VERSION as version } from '../../../sharing/version.ts';
import type { ServiceClient } from '../service/client.ts';
import { RoomError } from '../service/errorNumbers.ts';
import type { Browser } from './browser.ts';
import { canPack } from './packing.ts';
import { RoomConnection } from './roomConnection.ts';
import type { SharingState } from './sharingState.ts';
import type { UnsentChanges } from './unsentChanges.ts';

/** Milliseconds between questions when nobody writes, and the timeout of an answer. Long messages on their way extend it. */
const PING_INTERVAL = 15_000;
const TIMEOUT = 8000;
/** The last part of the timeout, in which a page that was busy itself can handle messages that have already arrived. */
const GRACE = 1000;
/** Milliseconds in which a room answers over a connection that works. */
const PROMPT = 2000;
/** Bytes that a connection takes at once, in some ten packets. More has to wait for the other side, and the browser may drop it. */
const AT_ONCE = 14_000;
/** Milliseconds after a change before the page asks whether it has arrived, together with all changes in between. */
const DELAY = 300;

interface ExchangeParts {
  readonly sharingState: SharingState;
  readonly browser: Browser;
  readonly service: ServiceClient;
  readonly room: { readonly mapKey: string; readonly room: string; readonly page: string };
  readonly document: SharedDocument;
  /** Undefined when this page is only for reading. */
  readonly unsentChanges: UnsentChanges | undefined;
  /** Called before a question to the room. Returns a function to call when everything has been exchanged. */
  onAsk(): () => void;
  onPeople(states: Uint8Array): void;
  /** Called with the service's time, in milliseconds since 1970. */
  onClock(now: number): void;
  onNews(text: string): void;
}

type Say = (message: Uint8Array) => void;

export class RoomExchange {
  readonly #connection: RoomConnection;
  /** How often the room was told what it lacked. */
  #answers = 0;
  /** The open questions: when each was asked, and what to call when it is answered or given up. Answers keep their order. */
  readonly #questions: { readonly asked: number; readonly close: (isAnswered: boolean) => void }[] = [];
  /** When a piece of a long message was received or sent last. */
  #lastPieceAt = 0;
  /** When anything has come last. */
  #lastMessageAt = 0;
  #timeout: ReturnType<typeof setTimeout> | undefined;
  #lastCall: Promise<unknown> = Promise.resolve();
  /** The next call, which waits for the last one. */
  #nextCall: Promise<boolean> | undefined;
  #askTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly parts: ExchangeParts) {
    const { browser, document, unsentChanges, sharingState, room } = parts;
    const query = new URLSearchParams({
      page: room.page,
      version,
      // How the service may send long messages.
      pieces: canPack() ? 'packed' : 'plain',
      ...(!unsentChanges && { read: 'true' }),
    });
    const address = new URL(`/Editor/Share/${room.mapKey}/${room.room}?${query}`, browser.address);
    address.protocol = address.protocol.replace('http', 'ws');
    const say: Say = (message) => this.#connection.send(message);
    this.#connection = new RoomConnection({
      browser,
      address: address.href,
      sharingState,
      onMessage: (message) => {
        this.#receive(message, say);
        if (message?.kind === 'answer') {
          this.#questions.shift()?.close(true);
          sharingState.handle('answer');
        }
        this.#lastMessageAt = performance.now();
        if (message?.kind === 'piece' || message?.kind === 'ready') this.#lastPieceAt = this.#lastMessageAt;
      },
    });
    document.onWritten((written) => {
      say(update(written));
      this.#askIn(DELAY);
    });
  }

  /** Applies the policy of the new state. */
  applyPolicy(): void {
    const { sharingState } = this.parts;
    if (sharingState.policy.sending !== 'bySocket')
      for (const { close } of this.#questions.splice(0)) close(false);
    if (sharingState.policy.sending === 'later') {
      this.#connection.close();
      clearTimeout(this.#askTimer);
      return;
    }
    // A connection that has just broken reconnects by itself, after a pause.
    if (sharingState.policy.connecting === 'now') this.#connection.open();
    // If no connection opens, this makes a call, which shows whether the service can be reached and sends what was written
    // meanwhile.
    this.#askIn(DELAY);
  }

  /** Everything written here is on its way to the room, and nothing tells yet that the connection has broken. */
  get hasSentAll(): boolean {
    const { sharingState, unsentChanges } = this.parts;
    const { sending, problem } = sharingState.policy;
    const [first] = this.#questions;
    const isPrompt = !first || performance.now() - first.asked < PROMPT;
    if (sending !== 'bySocket' || problem !== false || !isPrompt || !this.#connection.hasSentAll)
      return false;
    const written = Array.from(unsentChanges?.all ?? [], ([key, { text }]) => key + text);
    return new Blob(written).size <= AT_ONCE;
  }

  sendOwnState(states: Uint8Array): void {
    this.#connection.send(people(states));
  }

  /** Takes what the room says, and answers its questions. */
  #receive(message: Message | undefined, say: Say): void {
    const { document, unsentChanges, sharingState, onClock, onNews, onPeople } = this.parts;
    // Ignored in the answer to a call, since no call would tell who leaves.
    if (message?.kind === 'people' && sharingState.policy.sending === 'bySocket') onPeople(message.update);
    else if (message?.kind === 'clock') onClock(message.now);
    else if (message?.kind === 'news') onNews(message.text);
    else if (message?.kind === 'answer' || message?.kind === 'update') document.apply(message.update);
    else if (message?.kind === 'keeping') sharingState.handle(message.isKept ? 'keep' : 'lack');
    else if (message?.kind === 'question' && unsentChanges) {
      this.#answers += 1;
      say(answer(document.doc, message.state));
    }
  }

  /**
   * Gives the connection up when the room does not answer in time, even if changes of others still arrive: the room may not get
   * those of this page. Only long messages extend the time. The next connection exchanges everything at once.
   */
  #watch(wasLate = false): void {
    clearTimeout(this.#timeout);
    const [first] = this.#questions;
    if (!first) return;
    const isOver = (time: number) => performance.now() - time >= TIMEOUT - GRACE;
    const isLate = isOver(Math.max(first.asked, this.#lastPieceAt));
    if (isLate && wasLate) {
      // While anything still arrives, the page must not show that there is no connection.
      if (!isOver(this.#lastMessageAt)) this.parts.sharingState.handle('late');
      this.#connection.giveUp();
    } else this.#timeout = setTimeout(() => this.#watch(isLate), GRACE);
  }

  /** Gets what this page lacks. Resolves to true when everything written before has arrived in the room as well. */
  async catchUp(): Promise<boolean> {
    const { unsentChanges, sharingState, onAsk } = this.parts;
    if (sharingState.policy.sending === 'later') return false;
    this.#askIn(PING_INTERVAL);
    const written = new Map(unsentChanges?.all);
    const onAnswer = onAsk();
    if (!(await this.#askBySocket()) && !(await this.#askByCalls())) return false;
    onAnswer();
    if (sharingState.isRoomOnDisk) unsentChanges?.confirm(written);
    return true;
  }

  async #askBySocket(): Promise<boolean> {
    if (this.parts.sharingState.policy.sending !== 'bySocket') return false;
    const answers = this.#answers;
    const answered = new Promise<boolean>((close) => {
      // Only the first open question starts the timeout: the user may go on typing, and each change asks again.
      if (this.#questions.push({ asked: performance.now(), close }) === 1) this.#watch();
    });
    this.#connection.send(question(this.parts.document.doc));
    // If the room has asked for changes meanwhile, only the answer to one more question confirms that it has got them.
    return (await answered) && (answers === this.#answers || this.#askBySocket());
  }

  /**
   * Exchanges by HTTP calls, for when the connection is broken or blocked by some network. Only one call runs at a time, and all
   * requests meanwhile share the next one, so that nothing is sent twice.
   */
  #askByCalls(): Promise<boolean> {
    const exchange = () => {
      this.#nextCall = undefined;
      return this.#exchangeByCalls();
    };
    // Also goes on after a call that has thrown an error.
    this.#nextCall ??= this.#lastCall.then(exchange, exchange);
    this.#lastCall = this.#nextCall;
    return this.#nextCall;
  }

  async #exchangeByCalls(): Promise<boolean> {
    const { document, sharingState } = this.parts;
    const replies: Uint8Array[] = [];
    // The first call asks the room, which answers with its own question. The second call answers that.
    for (const messages of [[question(document.doc)], replies]) {
      if (messages.length === 0) break;
      // The connection is back, so the page asks there.
      if (sharingState.policy.sending === 'bySocket') return this.#askBySocket();
      const heard = await this.#call(messages);
      if (!heard) return false;
      for (const bytes of heard) this.#receive(readMessage(bytes), (reply) => replies.push(reply));
    }
    sharingState.handle('reach');
    return true;
  }

  /** Returns the room's messages, or undefined when it cannot be reached or the page has left it meanwhile. */
  async #call(messages: readonly Uint8Array[]): Promise<Uint8Array[] | undefined> {
    const { sharingState, room, service } = this.parts;
    const reply = await service.call('exchange', { ...room, version }, messages.map(toBase64).join(' '));
    if (reply.kind === 'error') sharingState.handle(reply.error === RoomError.refused ? 'refuse' : 'gone');
    else if (reply.kind === 'failed' && reply.reason === NETWORK_LIMIT_MESSAGE) sharingState.handle('limit');
    else if (reply.kind !== 'done') sharingState.handle('miss');
    if (reply.kind !== 'done' || sharingState.policy.sending === 'later') return undefined;
    const { messages: heard } = reply.record;
    return Array.isArray(heard) ? heard.map((message) => fromBase64(String(message))) : undefined;
  }

  #askIn(milliseconds: number): void {
    clearTimeout(this.#askTimer);
    this.#askTimer = setTimeout(() => void this.catchUp(), milliseconds);
  }
}
