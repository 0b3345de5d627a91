/** Exchanges the shared values of a map with its room, and knows which of one's own have arrived there. */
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
import type { Unsent } from './leftBehind.ts';
import { Line } from './line.ts';

/** Milliseconds between questions when nobody writes, and the time that an answer may take. */
const PULSE = 15_000;
const PATIENCE = 8000;
/** What is written is asked about a moment later, with all that follows at once. */
const PAUSE = 300;

interface Question {
  readonly patience: ReturnType<typeof setTimeout>;
  close(isAnswered: boolean): void;
}

interface ExchangeParts {
  readonly address: string;
  readonly document: SharedDocument;
  /** Nothing of this page is told. */
  readonly readOnly: boolean;
  /** Says something without the line, and answers what the room says then; nothing when it cannot be reached. */
  call(messages: readonly Uint8Array[]): Promise<Uint8Array[] | 'gone' | 'refused' | undefined>;
  /** Much is being changed or written. To ask now would hold up the page until that is done. */
  isBusy(): boolean;
  /** Something else would be lost now if the page went. */
  onUnsent(): void;
  /** Everything is about to be exchanged with the room; the result is called when that is done. */
  onAsk(): () => void;
  /** The line is open, or broken until it opens again. */
  onLine(isOpen: boolean): void;
  onPeople(states: Uint8Array): void;
  /** The room is no more. */
  onGone(): void;
  /** The room cannot take what was written here: the others get nothing more from this page. */
  onRefused(): void;
}

type Say = (message: Uint8Array) => void;

export class Exchange {
  isOpen = false;
  /** Nothing written here would get through any more. */
  isRefused = false;
  #isOver = false;
  /** What has arrived in the room is on its disk. */
  #isKept = true;
  readonly #line: Line;
  /** Written here, and perhaps unknown in the room. */
  readonly #unsent = new Map<string, Written>();
  /** How often the room was told what it lacked. */
  #answers = 0;
  /** Answers come in the order of the questions. */
  readonly #questions: Question[] = [];
  #next: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly parts: ExchangeParts) {
    const say: Say = (message) => this.#line.send(message);
    this.#line = new Line({
      address: parts.address,
      onOpen: () => this.#turn(true),
      onMessage: (message) => {
        if (this.#hear(message, say) === 'answer') this.#closeQuestion(true);
      },
      onBroken: () => this.#turn(false),
      onRefused: () => this.#refuse(),
      onGone: parts.onGone,
    });
    parts.document.onWritten((written) => {
      say(update(written));
      this.#askIn(PAUSE);
    });
    this.#askIn(PULSE);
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

  /** Sent once more, it would end in the same way. */
  #refuse(): void {
    if (this.isRefused) return;
    this.isRefused = true;
    this.parts.onRefused();
  }

  tellOfMe(states: Uint8Array): void {
    this.#line.send(people(states));
  }

  #turn(isOpen: boolean): void {
    this.isOpen = isOpen;
    while (this.#questions.length > 0) this.#closeQuestion(false);
    if (isOpen) void this.catchUp();
    this.parts.onLine(isOpen);
  }

  /** Takes what the room says, and answers its questions. */
  #hear(bytes: Uint8Array, say: Say): Message['kind'] | undefined {
    const { document, readOnly, onPeople } = this.parts;
    const message = readMessage(bytes);
    if (message?.kind === 'people') onPeople(message.update);
    else if (message?.kind === 'keeping') this.#isKept = message.isKept;
    else if (message?.kind !== 'question') message && document.take(message.update);
    else if (!readOnly) {
      this.#answers += 1;
      say(answer(document.doc, message.state));
    }
    return message?.kind;
  }

  #closeQuestion(isAnswered: boolean): void {
    const question = this.#questions.shift();
    clearTimeout(question?.patience);
    question?.close(isAnswered);
  }

  /** Gets what this page lacks. When that is done, everything written before has arrived in the room as well. */
  async catchUp(): Promise<boolean> {
    if (this.#isOver || this.isRefused) return false;
    this.#askIn(PULSE);
    const written = new Map(this.#unsent);
    const onAnswer = this.parts.onAsk();
    const isDone = (this.isOpen && (await this.#ask())) || (await this.#askByCalls());
    if (!isDone) return false;
    onAnswer();
    if (!this.#isKept) return true;
    for (const [key, value] of written) if (this.#unsent.get(key) === value) this.#unsent.delete(key);
    if (written.size > 0) this.parts.onUnsent();
    return true;
  }

  async #ask(): Promise<boolean> {
    const answers = this.#answers;
    if (!(await this.#askOnce())) return false;
    // The room has asked meanwhile. What it was told then is sure to be there after another question.
    return answers === this.#answers || this.#ask();
  }

  #askOnce(): Promise<boolean> {
    const answered = new Promise<boolean>((close) => {
      this.#questions.push({ close, patience: setTimeout(() => this.#line.giveUp(), PATIENCE) });
    });
    this.#line.send(question(this.parts.document.doc));
    return answered;
  }

  /** While the line is broken, or when some network on the way does not let it through. */
  async #askByCalls(): Promise<boolean> {
    const { document, call } = this.parts;
    const replies: Uint8Array[] = [];
    // The room answers, and asks for what it lacks itself.
    for (const messages of [[question(document.doc)], replies]) {
      if (messages.length === 0) break;
      const heard = await call(messages);
      if (this.#isOver || !heard) return false;
      if (heard === 'gone') this.parts.onGone();
      if (heard === 'refused') this.#refuse();
      if (heard === 'gone' || heard === 'refused') return false;
      for (const message of heard) this.#hear(message, (reply) => replies.push(reply));
    }
    return true;
  }

  #askIn(milliseconds: number): void {
    clearTimeout(this.#next);
    this.#next = setTimeout(() => {
      if (this.parts.isBusy()) this.#askIn(PAUSE);
      else void this.catchUp();
    }, milliseconds);
  }

  /** Nobody hears of this page, nor it of others, until it comes back. */
  close(): void {
    this.#isOver = true;
    this.parts.document.finish();
    this.#line.close();
    this.#turn(false);
    clearTimeout(this.#next);
  }

  comeBack(): void {
    this.#isOver = false;
    this.#line.open();
  }
}
