/** Exchanges the shared values of a map with its room, and knows which of one's own have arrived there. */
import { TimeStuff } from '../../../foundation/timers.ts';
import { answer, people, question, readMessage, update } from '../../../history/sharing/messages.ts';
import type { SharedDocument } from '../../../history/sharing/sharedDocument.ts';
import { Line } from './line.ts';

/** Milliseconds between questions when nobody writes, and the time that an answer may take. */
const PULSE = 15_000;
const PATIENCE = 8000;
/** What is written is asked about a moment later, with all that follows at once. */
const PAUSE = 300;

interface Question {
  readonly patience: ReturnType<typeof setTimeout>;
  settle(isAnswered: boolean): void;
}

export interface ExchangeParts {
  readonly address: string;
  readonly document: SharedDocument;
  /** Nothing of this page is told. */
  readonly readOnly: boolean;
  /** The line is open, or broken until it opens again. */
  onLine(isOpen: boolean): void;
  onPeople(states: Uint8Array): void;
  /** The room is no more. */
  onGone(): void;
}

export class Exchange {
  isOpen = false;
  readonly #line: Line;
  /** Written here, and perhaps unknown in the room. */
  readonly #unsent = new Map<string, string>();
  /** Answers come in the order of the questions. */
  readonly #questions: Question[] = [];
  #next: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly parts: ExchangeParts) {
    this.#line = new Line({
      address: parts.address,
      onOpen: () => this.#turn(true),
      onMessage: (message) => this.#hear(message),
      onBroken: () => this.#turn(false),
      // Sent once more, it would end in the same way.
      onRefused: () => this.#unsent.clear(),
      onGone: parts.onGone,
    });
    parts.document.onWritten((written) => this.#line.send(update(written)));
  }

  get unsent(): ReadonlyMap<string, string> {
    return this.#unsent;
  }

  /** Something has been written into the document. */
  note(values: ReadonlyMap<string, string>): void {
    for (const [key, text] of values) this.#unsent.set(key, text);
    this.#askIn(PAUSE);
  }

  tellOfMe(states: Uint8Array): void {
    this.#line.send(people(states));
  }

  #turn(isOpen: boolean): void {
    this.isOpen = isOpen;
    for (const { patience, settle } of this.#questions.splice(0)) {
      clearTimeout(patience);
      settle(false);
    }
    if (isOpen) void this.catchUp();
    this.parts.onLine(isOpen);
  }

  #hear(bytes: Uint8Array): void {
    const { document, readOnly, onPeople } = this.parts;
    const message = readMessage(bytes);
    if (message?.kind === 'people') onPeople(message.update);
    else if (message?.kind !== 'question') message && document.take(message.update);
    else if (!readOnly) this.#line.send(answer(document.doc, message.state));
    if (message?.kind !== 'answer') return;
    const question = this.#questions.shift();
    clearTimeout(question?.patience);
    question?.settle(true);
  }

  /** A broken line mostly is back in a moment. */
  async #whenOpen(): Promise<boolean> {
    const end = Date.now() + PATIENCE;
    while (!this.isOpen && Date.now() < end) await TimeStuff.delay(PAUSE);
    return this.isOpen;
  }

  /** As `catchUp`, and waits for a broken line. */
  async catchUpSoon(): Promise<boolean> {
    return (await this.#whenOpen()) && this.catchUp();
  }

  /** Asks for what this page lacks. Once it is answered, everything written before has arrived as well. */
  async catchUp(): Promise<boolean> {
    if (!this.isOpen) return false;
    const written = new Map(this.#unsent);
    const answered = new Promise<boolean>((settle) => {
      this.#questions.push({ settle, patience: setTimeout(() => this.#line.giveUp(), PATIENCE) });
    });
    this.#line.send(question(this.parts.document.doc));
    this.#askIn(PULSE);
    if (!(await answered)) return false;
    for (const [key, text] of written) if (this.#unsent.get(key) === text) this.#unsent.delete(key);
    return true;
  }

  #askIn(milliseconds: number): void {
    clearTimeout(this.#next);
    this.#next = setTimeout(() => void this.catchUp(), milliseconds);
  }

  /** Nobody hears of this page, nor it of others, until it comes back. */
  close(): void {
    this.#line.close();
    this.#turn(false);
    clearTimeout(this.#next);
  }

  comeBack(): void {
    this.#line.open();
  }
}
