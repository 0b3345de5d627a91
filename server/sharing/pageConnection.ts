/** The WebSocket to one page. Long messages are packed and sent in pieces, and those that wait can't fill the memory. */
import type { Socket } from 'node:net';
import { promisify } from 'node:util';
import { deflate, type InputType, inflate, type ZlibOptions } from 'node:zlib';
import type { WebSocket } from 'ws';
import {
  MAX_MESSAGE_BYTES,
  mostUnpacked,
  PACKED,
  readMessage,
  ready,
} from '../../src/sharing/transport/messages.ts';
import { MAX_PIECES, Outbox, PIECE_BYTES } from '../../src/sharing/transport/outbox.ts';
import { CloseCode } from '../../src/shell/maps/service/errorNumbers.ts';
import { KeyedQueue } from '../store/files.ts';

/** Milliseconds between two pings. A connection over which nothing comes from one to the next is closed. */
const PING_INTERVAL = 10_000;

/** Milliseconds between signs that the service is still busy with a long message: pages give up silent connections. */
const BUSY_SIGN_INTERVAL = 2000;

/** Most bytes that all connections together may have brought in messages that are not handled yet. */
const MAX_BUFFERED = 256 * 1024 * 1024;
let allUnhandledBytes = 0;
const connections = new Set<PageConnection>();

/** Unpacks and handles one message at a time, since a few thousand bytes may unpack to the longest message there can be. */
const unpacking = new KeyedQueue();

const pack = promisify<InputType, Buffer>(deflate);
const inflated = promisify<InputType, ZlibOptions, Buffer>(inflate);

/** Bytes that are unpacked in one step. Between two steps, the service can do other things. */
const STEP = 1024 * 1024;

/** Returns undefined for a message that is damaged, or too long. */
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

export interface PageConnectionParts {
  readonly socket: WebSocket;
  /** The connection below the WebSocket. */
  readonly wire: Socket;
  /** How the page takes long messages: in pieces, 'packed' or 'plain'. Null for programs that take only whole ones. */
  readonly pieces: string | null;
  /** Handles a message; undefined stands for an invalid one. The next message waits until this resolves. */
  hear(message: Uint8Array | undefined): Promise<void>;
  /** Called when the connection has ended, with this code, and all messages that came over it are handled. */
  leave(code: number): void;
}

export class PageConnection {
  readonly #outbox: Outbox;
  #pieces: Uint8Array[] = [];
  /** The number of messages that are not handled yet, and the end of the last one. */
  #unhandledMessages = 0;
  #last = Promise.resolve();
  /** How much of `allUnhandledBytes` came over this connection. */
  #unhandledBytes = 0;
  /** Nothing has come since the last ping. */
  #isSilent = false;

  constructor(private readonly parts: PageConnectionParts) {
    const { socket, wire, pieces } = parts;
    this.#outbox = new Outbox({
      send: (bytes) => socket.send(bytes),
      pack: pieces === 'packed' ? packed : async (message) => message,
      allowedPieces: pieces ? MAX_PIECES : undefined,
    });
    socket.send(ready(MAX_PIECES));
    connections.add(this);
    const pings = setInterval(() => this.#ping(), PING_INTERVAL).unref();
    wire.prependListener('data', ({ length }: Buffer) => this.#count(length));
    socket.on('message', (data, isBinary) =>
      this.#read(isBinary && data instanceof Buffer ? data : undefined),
    );
    socket.on('close', (code) => {
      clearInterval(pings);
      connections.delete(this);
      this.#forgetBytes();
      void this.#last.then(() => parts.leave(code));
    });
    // The socket closes by itself, and tells the page why. Without a listener, the error would end the service.
    socket.on('error', () => {});
  }

  send(message: Uint8Array): void {
    // A time that waits behind a long message would be wrong when it arrives.
    if (readMessage(message)?.kind === 'clock') this.parts.socket.send(message);
    else this.#outbox.send(message);
  }

  #count(bytes: number): void {
    this.#isSilent = false;
    this.#unhandledBytes += bytes;
    allUnhandledBytes += bytes;
    if (allUnhandledBytes <= MAX_BUFFERED) return;
    const [longest] = [...connections].sort((a, b) => b.#unhandledBytes - a.#unhandledBytes);
    if (longest) longest.#drop();
  }

  /** Frees the memory. The page connects again by itself. */
  #drop(): void {
    this.#forgetBytes();
    this.parts.socket.terminate();
  }

  #forgetBytes(): void {
    allUnhandledBytes -= this.#unhandledBytes;
    this.#unhandledBytes = 0;
  }

  #read(bytes: Buffer | undefined): void {
    const message = bytes && readMessage(bytes);
    if (message?.kind === 'ready') this.#outbox.allowPieces(message.pieces);
    else if (message?.kind === 'piece') this.#gather(message.bytes, message.isLast);
    else this.#takeInTurn(bytes);
  }

  #gather(piece: Uint8Array, isLast: boolean): void {
    const { socket } = this.parts;
    if (piece.length > PIECE_BYTES || this.#pieces.length * PIECE_BYTES >= MAX_MESSAGE_BYTES) {
      socket.close(CloseCode.tooLong);
      return;
    }
    socket.send(ready(1));
    this.#pieces.push(piece);
    if (isLast) this.#takeInTurn(Buffer.concat(this.#pieces.splice(0)));
  }

  /** Handles messages one after the other. The socket pauses meanwhile, but may have read some more already. */
  #takeInTurn(bytes: Buffer | undefined): void {
    const { socket } = this.parts;
    this.#unhandledMessages += 1;
    socket.pause();
    this.#last = this.#last
      .then(() => this.#take(bytes))
      .then(() => {
        this.#unhandledMessages -= 1;
        if (this.#unhandledMessages > 0) return;
        this.#forgetBytes();
        this.#isSilent = false;
        socket.resume();
      });
  }

  #take(bytes: Buffer | undefined): Promise<void> {
    const { hear } = this.parts;
    if (bytes?.[0] !== PACKED) return hear(bytes);
    const signs = setInterval(() => this.parts.socket.send(ready(0)), BUSY_SIGN_INTERVAL);
    const taken = unpacking.run('', async () => hear(await unpacked(bytes)));
    return taken.finally(() => clearInterval(signs));
  }

  /** Sends a ping. If nothing has come since the last one, the page is gone without having closed the connection: closes it. */
  #ping(): void {
    const { socket } = this.parts;
    // While the socket is paused for a message, the page's reply to the ping can't be read.
    if (this.#isSilent && !socket.isPaused) socket.terminate();
    else {
      this.#isSilent = true;
      socket.ping();
    }
  }
}
