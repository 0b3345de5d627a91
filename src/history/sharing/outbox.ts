/**
 * What one side of a line says, in its order. Long messages go packed, and in pieces of which only a few are on their way at a
 * time: whoever waits at the end of a slow line hears that it still moves, and a dead one is noticed soon.
 */
import { mostUnpacked, piece } from './messages.ts';

/** In bytes. Packed, a longer message is ten times as short. */
const LONG = 50_000;
/** The service takes no longer pieces. */
export const PIECE = 16 * 1024;

/** So many pieces may be on their way. A line that takes 64 KB a second has them through in one. */
export const MOST_PIECES = 4;

interface OutboxParts {
  send(bytes: Uint8Array): void;
  pack(message: Uint8Array): Promise<Uint8Array>;
  /** How many pieces the other side takes by now; nothing when it only takes whole messages, as earlier versions do. */
  readonly room: number | undefined;
}

export class Outbox {
  #room: number | undefined;
  #onRoom = () => {};
  /** Until everything said so far is on its way. */
  #last: Promise<void> | undefined;

  constructor(private readonly parts: OutboxParts) {
    this.#room = parts.room;
  }

  say(message: Uint8Array): void {
    if (message.length <= LONG && !this.#last) {
      this.parts.send(message);
      return;
    }
    const last = this.#sayAfter(this.#last, message).then(() => {
      if (this.#last === last) this.#last = undefined;
    });
    this.#last = last;
  }

  /** The other side takes so many more pieces. */
  makeRoom(pieces: number): void {
    this.#room = (this.#room ?? 0) + pieces;
    this.#onRoom();
  }

  async #sayAfter(before: Promise<void> | undefined, message: Uint8Array): Promise<void> {
    const { send } = this.parts;
    const isLong = message.length > LONG;
    const [ready] = await Promise.all([isLong ? this.#pack(message) : message, before]);
    if (!isLong || this.#room === undefined) {
      send(ready);
      return;
    }
    for (let at = 0; at < ready.length; at += PIECE) {
      while (this.#room === 0) {
        await new Promise<void>((resolve) => {
          this.#onRoom = resolve;
        });
      }
      this.#room -= 1;
      send(piece(ready.subarray(at, at + PIECE), at + PIECE >= ready.length));
    }
  }

  async #pack(message: Uint8Array): Promise<Uint8Array> {
    const packed = await this.parts.pack(message);
    return message.length > mostUnpacked(packed.length) ? message : packed;
  }
}
