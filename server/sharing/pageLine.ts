// The line to one page, as messages go over it: long ones packed and in pieces, and never more than the memory holds.
import type { Socket } from 'node:net';
import { promisify } from 'node:util';
import { deflate, type InputType, inflate, type ZlibOptions } from 'node:zlib';
import type { WebSocket } from 'ws';
import {
  MOST_MESSAGE_BYTES,
  mostUnpacked,
  PACKED,
  readMessage,
  ready,
} from '../../src/history/sharing/messages.ts';
import { MOST_PIECES, Outbox, PIECE } from '../../src/history/sharing/outbox.ts';
import { Turns } from '../store/files.ts';

/** In milliseconds. Where nothing comes from one pulse to the next, although the page was asked, the line is lost. */
const PULSE = 10_000;

/** Milliseconds after which a page hears again that the service is still busy with something long: it gives up silent lines. */
const SIGN = 2000;

/** By the code that the protocol has for it. */
const TOO_LONG = 1009;

/** In bytes: what all lines together may have brought of messages that are not taken yet. */
const MOST_BEGUN = 256 * 1024 * 1024;
let allBegun = 0;
const lines = new Set<PageLine>();

/** One message at a time is unpacked and taken: a few thousand bytes may become as many as a message can have. */
const unpacking = new Turns();

const pack = promisify<InputType, Buffer>(deflate);
const inflated = promisify<InputType, ZlibOptions, Buffer>(inflate);

/** Bytes that are unpacked in one step; after each the service may have other things to do first. */
const STEP = 1024 * 1024;

/** Nothing for what is damaged, or too long. */
const unpacked = (message: Buffer): Promise<Buffer | undefined> =>
  inflated(message, { maxOutputLength: mostUnpacked(message.length), chunkSize: STEP }).catch(
    () => undefined,
  );

const packedBefore = new WeakMap<Uint8Array, Promise<Uint8Array>>();

/** Everybody in a room gets the same message, which is packed once. */
function packed(message: Uint8Array): Promise<Uint8Array> {
  const known = packedBefore.get(message) ?? pack(message);
  packedBefore.set(message, known);
  return known;
}

export interface PageLineParts {
  readonly socket: WebSocket;
  /** What the socket goes over. */
  readonly wire: Socket;
  /** How the page takes long messages: in pieces, 'packed' or 'plain'. Those of earlier versions take only whole ones. */
  readonly pieces: string | null;
  /** Takes a message, or nothing for what is none. The next one is not read before. */
  hear(message: Uint8Array | undefined): Promise<void>;
  /** The line has ended, with this code, and everything is taken that has come over it. */
  leave(code: number): void;
}

export class PageLine {
  readonly #outbox: Outbox;
  #pieces: Uint8Array[] = [];
  /** Messages that have come and are not taken yet, and the last of them. */
  #waiting = 0;
  #last = Promise.resolve();
  /** How much of `allBegun` is this line's. */
  #begun = 0;
  /** Nothing has come since the last pulse. */
  #isSilent = false;

  constructor(private readonly parts: PageLineParts) {
    const { socket, wire, pieces } = parts;
    this.#outbox = new Outbox({
      send: (bytes) => socket.send(bytes),
      pack: pieces === 'packed' ? packed : async (message) => message,
      room: pieces ? MOST_PIECES : undefined,
    });
    // Pages of earlier versions leave it out.
    socket.send(ready(MOST_PIECES));
    lines.add(this);
    const pulse = setInterval(() => this.#beat(), PULSE).unref();
    wire.prependListener('data', ({ length }: Buffer) => this.#count(length));
    socket.on('message', (data, isBinary) =>
      this.#read(isBinary && data instanceof Buffer ? data : undefined),
    );
    socket.on('close', (code) => {
      clearInterval(pulse);
      lines.delete(this);
      this.#forgetBegun();
      void this.#last.then(() => parts.leave(code));
    });
    // It ends by itself, and tells the page why.
    socket.on('error', () => {});
  }

  say(message: Uint8Array): void {
    // What the clock shows must not wait behind something long.
    if (readMessage(message)?.kind === 'clock') this.parts.socket.send(message);
    else this.#outbox.say(message);
  }

  #count(bytes: number): void {
    this.#isSilent = false;
    this.#begun += bytes;
    allBegun += bytes;
    if (allBegun <= MOST_BEGUN) return;
    const [longest] = [...lines].sort((a, b) => b.#begun - a.#begun);
    if (longest) longest.#drop();
  }

  /** The page comes back by itself. */
  #drop(): void {
    this.#forgetBegun();
    this.parts.socket.terminate();
  }

  #forgetBegun(): void {
    allBegun -= this.#begun;
    this.#begun = 0;
  }

  #read(bytes: Buffer | undefined): void {
    const message = bytes && readMessage(bytes);
    if (message?.kind === 'ready') this.#outbox.makeRoom(message.pieces);
    else if (message?.kind === 'piece') this.#gather(message.bytes, message.isLast);
    else this.#takeInTurn(bytes);
  }

  #gather(piece: Uint8Array, isLast: boolean): void {
    const { socket } = this.parts;
    if (piece.length > PIECE || this.#pieces.length * PIECE >= MOST_MESSAGE_BYTES) {
      socket.close(TOO_LONG);
      return;
    }
    socket.send(ready(1));
    this.#pieces.push(piece);
    if (isLast) this.#takeInTurn(Buffer.concat(this.#pieces.splice(0)));
  }

  /** Some more may have been read already. */
  #takeInTurn(bytes: Buffer | undefined): void {
    const { socket } = this.parts;
    this.#waiting += 1;
    socket.pause();
    this.#last = this.#last
      .then(() => this.#take(bytes))
      .then(() => {
        this.#waiting -= 1;
        if (this.#waiting > 0) return;
        this.#forgetBegun();
        this.#isSilent = false;
        socket.resume();
      });
  }

  #take(bytes: Buffer | undefined): Promise<void> {
    const { hear } = this.parts;
    if (bytes?.[0] !== PACKED) return hear(bytes);
    const signs = setInterval(() => this.parts.socket.send(ready(0)), SIGN);
    const taken = unpacking.take('', async () => hear(await unpacked(bytes)));
    return taken.finally(() => clearInterval(signs));
  }

  /** Ends the connection of a page that has gone without a word. */
  #beat(): void {
    const { socket } = this.parts;
    // As long as the page's last message is not taken, nobody reads its answer.
    if (this.#isSilent && !socket.isPaused) socket.terminate();
    else {
      this.#isSilent = true;
      socket.ping();
    }
  }
}
