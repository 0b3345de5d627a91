/** The line to a room at the service. When it breaks it is laid again, as long as it takes. */
import type { Browser } from './browser.ts';
import type { Happening, Life } from './life.ts';

/** What the end of a line tells, by its code. 1009 is the browser's own, for a message that is too long. */
const ENDS: { readonly [code: number]: Happening } = { 4410: 'gone', 4400: 'refuse', 1009: 'refuse' };

/**
 * In bytes. The browser takes a longer message in pieces between the page's frames, and most people send slowly. Packed, it
 * is ten times as short.
 */
const LONG = 50_000;
/** So much is packed in ten milliseconds. */
const PIECE = 1_000_000;

/** Before the next attempt, in milliseconds. */
const FIRST_PAUSE = 300;
const LONGEST_PAUSE = 8000;

interface LineParts {
  readonly address: string;
  readonly browser: Browser;
  /** Meets the opening of the line, and its end. */
  readonly life: Life;
  onMessage(message: Uint8Array): void;
}

export class Line {
  #socket: WebSocket | undefined;
  /** Until the next attempt. */
  #timer: ReturnType<typeof setTimeout> | undefined;
  #pause = FIRST_PAUSE;
  /** Until all long messages are packed and sent. What is said meanwhile waits for them. */
  #packing: Promise<void> | undefined;
  readonly #tryNow = () => {
    if (!this.#socket) this.#lay();
  };

  constructor(private readonly parts: LineParts) {}

  /** Tries it at once, also when the next attempt would be later. */
  open(): void {
    const { events } = this.parts.browser;
    events.addEventListener('online', this.#tryNow);
    events.addEventListener('offline', this.giveUp);
    this.#tryNow();
  }

  #lay(): void {
    clearTimeout(this.#timer);
    const { address, browser, life, onMessage } = this.parts;
    const socket = new browser.WebSocket(address);
    socket.binaryType = 'arraybuffer';
    this.#socket = socket;
    socket.onopen = () => {
      this.#pause = FIRST_PAUSE;
      life.meet('open');
    };
    socket.onmessage = ({ data }) => onMessage(new Uint8Array(data));
    socket.onclose = ({ code }) => {
      if (this.#socket === socket) this.#break(code);
    };
  }

  #break(code: number): void {
    this.#socket = undefined;
    this.#timer = setTimeout(this.#tryNow, this.#pause);
    this.#pause = Math.min(2 * this.#pause, LONGEST_PAUSE);
    this.parts.life.meet(ENDS[code] ?? 'break');
  }

  /** Whatever is not sent is asked for again when the line is back. */
  send(message: Uint8Array): void {
    const socket = this.#socket;
    if (socket?.readyState !== this.parts.browser.WebSocket.OPEN) return;
    const bytes = message as Uint8Array<ArrayBuffer>;
    const isLong = bytes.length > LONG;
    if (!isLong && !this.#packing) {
      socket.send(bytes);
      return;
    }
    const packing = Promise.all([isLong ? packed(bytes) : bytes, this.#packing]).then(([ready]) => {
      socket.send(ready);
      if (this.#packing === packing) this.#packing = undefined;
    });
    this.#packing = packing;
  }

  /** It looks open, but nothing has come through for long, or the browser knows that there is no network. */
  readonly giveUp = () => {
    const socket = this.#socket;
    socket?.close();
    // The browser may wait minutes for the other side.
    if (socket) this.#break(0);
  };

  close(): void {
    const { events } = this.parts.browser;
    events.removeEventListener('online', this.#tryNow);
    events.removeEventListener('offline', this.giveUp);
    clearTimeout(this.#timer);
    this.#socket?.close(1000);
    this.#socket = undefined;
  }
}

/** A piece after the other, as the browser reads a file: the page goes on in between, and hidden pages need not wait for timers. */
async function packed(bytes: Uint8Array<ArrayBuffer>): Promise<ArrayBuffer> {
  const packing = new CompressionStream('deflate');
  const writer = packing.writable.getWriter();
  const result = new Response(packing.readable).arrayBuffer();
  const file = new Blob([bytes]);
  for (let at = 0; at < file.size; at += PIECE)
    void writer.write(new Uint8Array(await file.slice(at, at + PIECE).arrayBuffer()));
  void writer.close();
  return result;
}
