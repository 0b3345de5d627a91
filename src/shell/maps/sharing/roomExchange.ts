/** Exchanges the shared values of a map with its room, and knows which of one's own have arrived there. */
import { fromBase64, toBase64 } from 'lib0/buffer';
import { NETWORK_LIMIT } from '../../../foundation/networkLimit.ts';
import {
  answer,
  type Message,
  people,
  question,
  readMessage,
  update,
} from '../../../history/sharing/messages.ts';
import type { SharedDocument } from '../../../history/sharing/sharedDocument.ts';
import { SHARING_VERSION as version } from '../../../history/sharing/version.ts';
import type { ServiceClient } from '../service/client.ts';
import type { Browser } from './browser.ts';
import type { LeftBehind } from './leftBehind.ts';
import type { Life } from './life.ts';
import { Line } from './line.ts';
import { canPack } from './packing.ts';

/** Milliseconds between questions when nobody writes, and how long one waits for its answer unless something long moves. */
const PULSE = 15_000;
const PATIENCE = 8000;
/** The last part of that: a page that was busy itself has to hear first what has come meanwhile. */
const GRACE = 1000;
/** What is written is asked about a moment later, with all that follows at once. */
const PAUSE = 300;

/** By its answer to a call. */
const REFUSED = 2;

interface ExchangeParts {
  readonly life: Life;
  readonly browser: Browser;
  readonly service: ServiceClient;
  readonly room: { readonly mapKey: string; readonly room: string; readonly page: string };
  readonly document: SharedDocument;
  /** Nothing when this page only follows the others. */
  readonly leftBehind: LeftBehind | undefined;
  /** Everything is about to be exchanged with the room; the result is called when that is done. */
  onAsk(): () => void;
  onPeople(states: Uint8Array): void;
  /** The room's clock shows this. */
  onClock(now: number): void;
  onNews(text: string): void;
}

type Say = (message: Uint8Array) => void;

export class RoomExchange {
  readonly #line: Line;
  /** How often the room was told what it lacked. */
  #answers = 0;
  /** When each was asked, and who is told whether there was an answer. These come in the order of the questions. */
  readonly #questions: { readonly asked: number; readonly close: (isAnswered: boolean) => void }[] = [];
  /** When a piece of something long has come or gone last. */
  #moved = 0;
  /** When anything has come last. */
  #heard = 0;
  #patience: ReturnType<typeof setTimeout> | undefined;
  #lastCall: Promise<unknown> = Promise.resolve();
  /** It waits for the last one. */
  #nextCall: Promise<boolean> | undefined;
  #next: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly parts: ExchangeParts) {
    const { browser, document, leftBehind, life, room } = parts;
    const query = new URLSearchParams({
      page: room.page,
      version,
      // How the service may send long messages.
      pieces: canPack() ? 'packed' : 'plain',
      ...(!leftBehind && { read: 'true' }),
    });
    const address = new URL(`/Editor/Share/${room.mapKey}/${room.room}?${query}`, browser.address);
    address.protocol = address.protocol.replace('http', 'ws');
    const say: Say = (message) => this.#line.send(message);
    this.#line = new Line({
      browser,
      address: address.href,
      life,
      onMessage: (message) => {
        this.#hear(message, say);
        if (message?.kind === 'answer') {
          this.#questions.shift()?.close(true);
          life.meet('answer');
        }
        this.#heard = performance.now();
        if (message?.kind === 'piece' || message?.kind === 'ready') this.#moved = this.#heard;
      },
    });
    document.onWritten((written) => {
      say(update(written));
      this.#askIn(PAUSE);
    });
  }

  /** Does what the state asks for. */
  turn(): void {
    const { life } = this.parts;
    if (life.asks.typing !== 'byLine') for (const { close } of this.#questions.splice(0)) close(false);
    if (life.asks.typing === 'later') {
      this.#line.close();
      clearTimeout(this.#next);
      return;
    }
    // One that has just broken is laid again by itself.
    if (life.asks.laying === 'now') this.#line.open();
    // Where no line opens, a call tells whether anything comes through, and takes along what was written meanwhile.
    this.#askIn(PAUSE);
  }

  tellOfMe(states: Uint8Array): void {
    this.#line.send(people(states));
  }

  /** Takes what the room says, and answers its questions. */
  #hear(message: Message | undefined, say: Say): void {
    const { document, leftBehind, life, onClock, onNews, onPeople } = this.parts;
    // Calls tell who is there, but not who leaves.
    if (message?.kind === 'people' && life.asks.typing === 'byLine') onPeople(message.update);
    else if (message?.kind === 'clock') onClock(message.now);
    else if (message?.kind === 'news') onNews(message.text);
    else if (message?.kind === 'answer' || message?.kind === 'update') document.take(message.update);
    else if (message?.kind === 'keeping') life.meet(message.isKept ? 'keep' : 'lack');
    else if (message?.kind === 'question' && leftBehind) {
      this.#answers += 1;
      say(answer(document.doc, message.state));
    }
  }

  /**
   * Gives the line up when the room does not answer, also while it tells what others do: it may not have heard what was
   * written here. Only something long may take its time. The next line brings everything at once.
   */
  #watch(wasLate = false): void {
    clearTimeout(this.#patience);
    const [first] = this.#questions;
    if (!first) return;
    const isOver = (time: number) => performance.now() - time >= PATIENCE - GRACE;
    const isLate = isOver(Math.max(first.asked, this.#moved));
    if (isLate && wasLate) {
      // Nobody is alone where others are heard.
      if (!isOver(this.#heard)) this.parts.life.meet('late');
      this.#line.giveUp();
    } else this.#patience = setTimeout(() => this.#watch(isLate), GRACE);
  }

  /** Gets what this page lacks. When that is done, everything written before has arrived in the room as well. */
  async catchUp(): Promise<boolean> {
    const { leftBehind, life, onAsk } = this.parts;
    if (life.asks.typing === 'later') return false;
    this.#askIn(PULSE);
    const written = new Map(leftBehind?.unsent);
    const onAnswer = onAsk();
    if (!(await this.#ask()) && !(await this.#askByCalls())) return false;
    onAnswer();
    if (life.isKept) leftBehind?.confirm(written);
    return true;
  }

  async #ask(): Promise<boolean> {
    if (this.parts.life.asks.typing !== 'byLine') return false;
    const answers = this.#answers;
    const answered = new Promise<boolean>((close) => {
      // Whoever goes on typing into a dead line must not keep it.
      if (this.#questions.push({ asked: performance.now(), close }) === 1) this.#watch();
    });
    this.#line.send(question(this.parts.document.doc));
    // When the room has asked meanwhile, what it was told then is sure to be there after another question.
    return (await answered) && (answers === this.#answers || this.#ask());
  }

  /**
   * While the line is broken, or when some network on the way does not let it through. These calls go one at a time: what
   * is asked for meanwhile goes with the next one, and nothing is said again that is still on its way.
   */
  #askByCalls(): Promise<boolean> {
    const exchange = () => {
      this.#nextCall = undefined;
      return this.#exchangeByCalls();
    };
    // One that ended with an error must not be the last.
    this.#nextCall ??= this.#lastCall.then(exchange, exchange);
    this.#lastCall = this.#nextCall;
    return this.#nextCall;
  }

  async #exchangeByCalls(): Promise<boolean> {
    const { document, life } = this.parts;
    const replies: Uint8Array[] = [];
    // The room answers, and asks for what it lacks itself.
    for (const messages of [[question(document.doc)], replies]) {
      if (messages.length === 0) break;
      // The line is back, and says the same.
      if (life.asks.typing === 'byLine') return this.#ask();
      const heard = await this.#call(messages);
      if (!heard) return false;
      for (const bytes of heard) this.#hear(readMessage(bytes), (reply) => replies.push(reply));
    }
    life.meet('reach');
    return true;
  }

  /** Answers what the room says then; nothing when it cannot be reached, or is not wanted any more. */
  async #call(messages: readonly Uint8Array[]): Promise<Uint8Array[] | undefined> {
    const { life, room, service } = this.parts;
    const reply = await service.call('exchange', { ...room, version }, messages.map(toBase64).join(' '));
    if (reply.kind === 'error') life.meet(reply.error === REFUSED ? 'refuse' : 'gone');
    else if (reply.kind === 'failed' && reply.reason === NETWORK_LIMIT) life.meet('limit');
    else if (reply.kind !== 'done') life.meet('miss');
    if (reply.kind !== 'done' || life.asks.typing === 'later') return undefined;
    const { messages: heard } = reply.record;
    return Array.isArray(heard) ? heard.map((message) => fromBase64(String(message))) : undefined;
  }

  #askIn(milliseconds: number): void {
    clearTimeout(this.#next);
    this.#next = setTimeout(() => void this.catchUp(), milliseconds);
  }
}
