/** What comes through a line, in its order. Long messages come in pieces, and mostly packed. */
import { type Message, readMessage } from '../../../history/sharing/messages.ts';
import { unpacked } from './packing.ts';

interface InboxParts {
  /** Also with each piece: it tells that something still moves. */
  onMessage(message: Message | undefined): void;
  /** A long message cannot be read. */
  onDamage(): void;
}

export class Inbox {
  #pieces: Uint8Array[] = [];
  /** Until the long messages so far are whole. What comes meanwhile waits for them. */
  #last: Promise<void> | undefined;

  constructor(private readonly parts: InboxParts) {}

  take(message: Message | undefined): void {
    const { onMessage } = this.parts;
    if (message?.kind === 'piece') {
      onMessage(message);
      this.#pieces.push(message.bytes);
      if (message.isLast) this.#tellLater(unpacked(this.#pieces.splice(0)).then(readMessage));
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
