/**
 * Passes on the messages that arrive through a connection, in their order. Long ones arrive in pieces, and are mostly compressed.
 */
import { type Message, readMessage } from '../../../sharing/transport/messages.ts';
import { unpackMessage } from './packing.ts';

interface InboxParts {
  /** Also called with each piece, as a sign that the connection still works. */
  onMessage(message: Message | undefined): void;
  /** A long message cannot be read. */
  onDamage(): void;
}

export class Inbox {
  #pieces: Uint8Array[] = [];
  /** Pending while a long message is unpacked. Messages that arrive meanwhile wait for it. */
  #last: Promise<void> | undefined;

  constructor(private readonly parts: InboxParts) {}

  take(message: Message | undefined): void {
    const { onMessage } = this.parts;
    if (message?.kind === 'piece') {
      onMessage(message);
      this.#pieces.push(message.bytes);
      if (message.isLast) this.#tellLater(unpackMessage(this.#pieces.splice(0)).then(readMessage));
    } else if (this.#last) this.#tellLater(message);
    else onMessage(message);
  }

  #tellLater(message: Message | undefined | Promise<Message | undefined>): void {
    const { onDamage, onMessage } = this.parts;
    const last = Promise.all([message, this.#last]).then(([ready]) => {
      if (this.#last === last) this.#last = undefined;
      onMessage(ready);
    }, onDamage);
    this.#last = last;
  }
}
