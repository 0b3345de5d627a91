/** Exchanges the shared values of a map with its room, and knows which of one's own have arrived there. */
import { fromBase64, toBase64 } from 'lib0/buffer';
import {
  answer,
  type Message,
  people,
  question,
  readMessage,
  update,
} from '../../../history/sharing/messages.ts';
import type { Replaced, Written } from '../../../history/sharing/replaced.ts';
import type { SharedDocument } from '../../../history/sharing/sharedDocument.ts';
import type { ServiceClient } from '../service/client.ts';
import type { Browser } from './browser.ts';
import type { Unsent } from './leftBehind.ts';
import type { Life } from './life.ts';
import { Line } from './line.ts';

/** Milliseconds between questions when nobody writes, and the time that an answer may take. */
const PULSE = 15_000;
const PATIENCE = 8000;
/** What is written is asked about a moment later, with all that follows at once. */
const PAUSE = 300;

/** By its answer to a call. */
const REFUSED = 2;

/** What the room has said: it has everything, on its disk or not yet. Nothing when it was not reached. */
type Answer = 'kept' | 'unkept' | undefined;

interface Question {
  readonly patience: ReturnType<typeof setTimeout>;
  close(answer: Answer): void;
}

interface ExchangeParts {
  readonly life: Life;
  readonly browser: Browser;
  readonly service: ServiceClient;
  readonly room: { readonly mapKey: string; readonly room: string; readonly page: string };
  readonly document: SharedDocument;
  /** Nothing of this page is told. */
  readonly readOnly: boolean;
  /** Much is being changed or written. To ask now would hold up the page until that is done. */
  isBusy(): boolean;
  /** Something else would be lost now if the page went. */
  onUnsent(): void;
  /** Everything is about to be exchanged with the room; the result is called when that is done. */
  onAsk(): () => void;
  onPeople(states: Uint8Array): void;
  /** The room's clock shows this. */
  onClock(now: number): void;
}

type Say = (message: Uint8Array) => void;

export class Exchange {
  readonly #line: Line;
  /** Written here, and perhaps unknown in the room. */
  readonly #unsent = new Map<string, Written>();
  /** How often the room was told what it lacked. */
  #answers = 0;
  /** Answers come in the order of the questions. */
  readonly #questions: Question[] = [];
  #next: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly parts: ExchangeParts) {
    const { browser, life, document, readOnly, room } = parts;
    const query = new URLSearchParams({ page: room.page, ...(readOnly && { read: 'true' }) });
    const address = new URL(`/Editor/Share/${room.mapKey}/${room.room}?${query}`, browser.address);
    address.protocol = address.protocol.replace('http', 'ws');
    const say: Say = (message) => this.#line.send(message);
    this.#line = new Line({
      browser,
      address: address.href,
      onTurn: (happening) => life.meet(happening),
      onMessage: (message) => {
        if (this.#hear(message, say)?.kind === 'answer')
          this.#closeQuestion(life.state === 'unkept' ? 'unkept' : 'kept');
      },
    });
    document.onWritten((written) => {
      say(update(written));
      this.#askIn(PAUSE);
    });
  }

  /** Does what the state asks for. */
  turn(): void {
    const { life, document } = this.parts;
    if (life.asks.typing !== 'byLine') while (this.#questions.length > 0) this.#closeQuestion(undefined);
    if (life.asks.typing === 'later') {
      document.finish();
      this.#line.close();
      clearTimeout(this.#next);
      return;
    }
    this.#line.open();
    if (life.asks.typing === 'byLine') void this.catchUp();
    else this.#askIn(PULSE);
  }

  get unsent(): Unsent {
    return this.#unsent;
  }

  /** Something has been written into the document, in the place of what stood there. */
  note(values: ReadonlyMap<string, string>, replaced: ReadonlyMap<string, Replaced>): void {
    for (const [key, text] of values) {
      const earlier = this.#unsent.get(key);
      this.#unsent.set(key, { text, replaced: earlier ? earlier.replaced : replaced.get(key) });
    }
    this.parts.onUnsent();
  }

  tellOfMe(states: Uint8Array): void {
    this.#line.send(people(states));
  }

  /** Takes what the room says, and answers its questions. */
  #hear(bytes: Uint8Array, say: Say): Message | undefined {
    const { document, life, readOnly, onClock, onPeople } = this.parts;
    const message = readMessage(bytes);
    if (message?.kind === 'people') onPeople(message.update);
    else if (message?.kind === 'keeping') life.meet(message.isKept ? 'keep' : 'lack');
    else if (message?.kind === 'clock') onClock(message.now);
    else if (message?.kind === 'answer' || message?.kind === 'update') document.take(message.update);
    else if (message?.kind === 'question' && !readOnly) {
      this.#answers += 1;
      say(answer(document.doc, message.state));
    }
    return message;
  }

  #closeQuestion(answer: Answer): void {
    const question = this.#questions.shift();
    clearTimeout(question?.patience);
    question?.close(answer);
  }

  /** Gets what this page lacks. When that is done, everything written before has arrived in the room as well. */
  async catchUp(): Promise<boolean> {
    if (this.parts.life.asks.typing === 'later') return false;
    this.#askIn(PULSE);
    const written = new Map(this.#unsent);
    const onAnswer = this.parts.onAsk();
    const said = (await this.#ask()) ?? (await this.#askByCalls());
    if (!said) return false;
    onAnswer();
    if (said === 'unkept') return true;
    for (const [key, value] of written) if (this.#unsent.get(key) === value) this.#unsent.delete(key);
    if (written.size > 0) this.parts.onUnsent();
    return true;
  }

  async #ask(): Promise<Answer> {
    if (this.parts.life.asks.typing !== 'byLine') return undefined;
    const answers = this.#answers;
    const answered = new Promise<Answer>((close) => {
      this.#questions.push({ close, patience: setTimeout(() => this.#line.giveUp(), PATIENCE) });
    });
    this.#line.send(question(this.parts.document.doc));
    const said = await answered;
    // The room has asked meanwhile. What it was told then is sure to be there after another question.
    return said && answers !== this.#answers ? this.#ask() : said;
  }

  /** While the line is broken, or when some network on the way does not let it through. */
  async #askByCalls(): Promise<Answer> {
    const { document } = this.parts;
    const replies: Uint8Array[] = [];
    let said: Answer = 'kept';
    // The room answers, and asks for what it lacks itself.
    for (const messages of [[question(document.doc)], replies]) {
      if (messages.length === 0) break;
      const heard = await this.#call(messages);
      if (!heard) return undefined;
      for (const bytes of heard) {
        const message = this.#hear(bytes, (reply) => replies.push(reply));
        if (message?.kind === 'keeping') said = message.isKept ? 'kept' : 'unkept';
      }
    }
    return said;
  }

  /** Answers what the room says then; nothing when it cannot be reached, or is not wanted any more. */
  async #call(messages: readonly Uint8Array[]): Promise<Uint8Array[] | undefined> {
    const { life, room, service } = this.parts;
    const reply = await service.call('exchange', room, messages.map(toBase64).join(' '));
    if (reply.kind === 'error') life.meet(reply.error === REFUSED ? 'refuse' : 'gone');
    if (reply.kind !== 'done' || life.asks.typing === 'later') return undefined;
    const { messages: heard } = reply.record;
    return Array.isArray(heard) ? heard.map((message) => fromBase64(String(message))) : undefined;
  }

  #askIn(milliseconds: number): void {
    clearTimeout(this.#next);
    this.#next = setTimeout(() => {
      if (this.parts.isBusy()) this.#askIn(PAUSE);
      else void this.catchUp();
    }, milliseconds);
  }
}
