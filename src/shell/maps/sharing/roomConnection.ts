/** The connection to a room at the service: a WebSocket that is opened again whenever it breaks. */
import { type Message, readMessage, ready } from '../../../sharing/transport/messages.ts';
import { Outbox } from '../../../sharing/transport/outbox.ts';
import { CloseCode } from '../service/errorNumbers.ts';
import type { Browser } from './browser.ts';
import { Inbox } from './inbox.ts';
import { packMessage } from './packing.ts';
import type { SharingEvent, SharingState } from './sharingState.ts';

/** What has happened, by the code with which the socket closes. */
const EVENT_OF_CODE: { readonly [code: number]: SharingEvent } = {
  [CloseCode.gone]: 'gone',
  [CloseCode.refused]: 'refuse',
  [CloseCode.tooLong]: 'refuse',
};

/** Before the next attempt, in milliseconds. */
const FIRST_DELAY = 300;
const MAX_DELAY = 8000;
/** Milliseconds for a connection to open: browsers wait for minutes where a network neither lets it through nor refuses it. */
const TIMEOUT = 15_000;

interface RoomConnectionParts {
  readonly address: string;
  readonly browser: Browser;
  /** Gets the events of the connection. */
  readonly sharingState: SharingState;
  /** Also called with each piece of a long message, as a sign that the connection still works. */
  onMessage(message: Message | undefined): void;
}

export class RoomConnection {
  #socket: WebSocket | undefined;
  /** Starts the next attempt, or ends one that takes too long. */
  #timer: ReturnType<typeof setTimeout> | undefined;
  #pause = FIRST_DELAY;
  #outbox: Outbox | undefined;
  readonly #tryNow = () => {
    if (!this.#socket) this.#connect();
  };

  constructor(private readonly parts: RoomConnectionParts) {}

  /** Connects at once, without waiting for the next attempt. */
  open(): void {
    const { events } = this.parts.browser;
    events.addEventListener('online', this.#tryNow);
    events.addEventListener('offline', this.giveUp);
    this.#tryNow();
  }

  #connect(): void {
    this.#after(TIMEOUT, this.giveUp);
    const { address, browser, sharingState } = this.parts;
    const socket = new browser.WebSocket(address);
    socket.binaryType = 'arraybuffer';
    this.#socket = socket;
    socket.onopen = () => {
      clearTimeout(this.#timer);
      this.#pause = FIRST_DELAY;
      sharingState.handle('open');
    };
    this.#exchangeBy(socket);
    socket.onclose = ({ code }) => {
      if (this.#socket === socket) this.#break(code);
    };
  }

  #break(code: number): void {
    this.#socket = undefined;
    this.#after(this.#pause, this.#tryNow);
    this.#pause = Math.min(2 * this.#pause, MAX_DELAY);
    this.parts.sharingState.handle(EVENT_OF_CODE[code] ?? 'break');
  }

  #after(milliseconds: number, act: () => void): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(act, milliseconds);
  }

  #exchangeBy(socket: WebSocket): void {
    const send = (bytes: Uint8Array) => socket.send(bytes as Uint8Array<ArrayBuffer>);
    // Sends no pieces until the service has said that it takes them, which is its first message.
    const outbox = new Outbox({ send, pack: packMessage, allowedPieces: undefined });
    const inbox = new Inbox({
      onMessage: (message) => {
        if (this.#socket === socket) this.parts.onMessage(message);
      },
      onDamage: () => socket.close(),
    });
    socket.onmessage = ({ data }) => {
      const message = readMessage(new Uint8Array(data));
      if (message?.kind === 'ready') outbox.allowPieces(message.pieces);
      if (message?.kind === 'piece') send(ready(1));
      inbox.take(message);
    };
    this.#outbox = outbox;
  }

  /** Drops the message while the connection is broken. The room asks for what it lacks when the connection is back. */
  send(message: Uint8Array): void {
    if (this.#socket?.readyState === this.parts.browser.WebSocket.OPEN) this.#outbox?.send(message);
  }

  /** The browser has got everything to send. */
  get hasSentAll(): boolean {
    return this.#outbox?.isEmpty === true;
  }

  /**
   * Counts the connection as broken: it gets no answer or doesn't open in time, or the browser reports that there is no network.
   */
  readonly giveUp = () => {
    const socket = this.#socket;
    socket?.close();
    // `onclose` may come minutes later, when the browser stops waiting for the other side.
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
