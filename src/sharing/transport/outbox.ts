/**
 * Sends the messages of one side of a connection in their order. Long ones are packed, and sent in pieces of which only a few are
 * under way at a time: so both sides can tell a slow connection from a dead one.
 */
import { mostUnpacked, piece } from './messages.ts';

/** In bytes. Longer messages are packed, which makes them ten times shorter. */
const LONG = 50_000;
/** In bytes. The service refuses longer pieces. */
export const PIECE_BYTES = 16 * 1024;

/** How many pieces may be under way. A connection with 64 KB a second delivers them within one second. */
export const MAX_PIECES = 4;

interface OutboxParts {
  send(bytes: Uint8Array): void;
  pack(message: Uint8Array): Promise<Uint8Array>;
  /** How many pieces the other side takes by now; undefined as long as it only takes whole messages. */
  readonly allowedPieces: number | undefined;
}

export class Outbox {
  #allowedPieces: number | undefined;
  #onAllowed = () => {};
  /** Resolves when everything said so far has been sent; undefined when nothing waits. */
  #last: Promise<void> | undefined;

  constructor(private readonly parts: OutboxParts) {
    this.#allowedPieces = parts.allowedPieces;
  }

  send(message: Uint8Array): void {
    if (message.length <= LONG && !this.#last) {
      this.parts.send(message);
      return;
    }
    const last = this.#sendAfter(this.#last, message).then(() => {
      if (this.#last === last) this.#last = undefined;
    });
    this.#last = last;
  }

  /** Nothing waits, neither for the other side nor to be packed. */
  get isEmpty(): boolean {
    return this.#last === undefined;
  }

  /** Called when the other side can take this many more pieces. */
  allowPieces(pieces: number): void {
    this.#allowedPieces = (this.#allowedPieces ?? 0) + pieces;
    this.#onAllowed();
  }

  async #sendAfter(before: Promise<void> | undefined, message: Uint8Array): Promise<void> {
    const { send } = this.parts;
    const isLong = message.length > LONG;
    const [ready] = await Promise.all([isLong ? this.#packIfShorter(message) : message, before]);
    if (!isLong || this.#allowedPieces === undefined) {
      send(ready);
      return;
    }
    for (let at = 0; at < ready.length; at += PIECE_BYTES) {
      while (this.#allowedPieces === 0) {
        await new Promise<void>((resolve) => {
          this.#onAllowed = resolve;
        });
      }
      this.#allowedPieces -= 1;
      send(piece(ready.subarray(at, at + PIECE_BYTES), at + PIECE_BYTES >= ready.length));
    }
  }

  async #packIfShorter(message: Uint8Array): Promise<Uint8Array> {
    const packed = await this.parts.pack(message);
    return message.length > mostUnpacked(packed.length) ? message : packed;
  }
}
