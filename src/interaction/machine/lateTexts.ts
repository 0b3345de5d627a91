import { pageClock } from '../../foundation/timers.ts';

/** Milliseconds. A text that arrives sooner after an input has opened can't have been typed there. */
const MIN_DELAY = 500;

/** Milliseconds. If an input ends this soon after its text box has lost the focus, one press has caused both. */
const PRESS_TIME = 1000;

/** Called with the text, or without one when the host has cancelled the input. */
type TextReceiver = (text?: string) => void;

/**
 * Assigns texts that arrive after their input has ended. Native hosts have a text field of their own: when the editor ends
 * the input, because one of its tools was clicked for example, the host sends the text only then, and the next input may
 * already be open. The text box of a host's page sends its text when it loses the focus, or a moment later.
 */
export class LateTexts {
  /** One for each ended input that still waits for its text, in the order in which the texts will arrive. */
  #receivers: readonly TextReceiver[] = [];
  #leftAt = Number.NEGATIVE_INFINITY;
  /** The text of an earlier input is overdue, and may still arrive while the current one is open. */
  isHostBehind = false;

  /** The text box of a host's page has lost the focus. */
  leaveBox(): void {
    this.#leftAt = pageClock.now();
  }

  /** Whether the text box has just lost the focus, so that its text may still arrive. Otherwise the input was cancelled. */
  get isBoxLeft(): boolean {
    return pageClock.now() - this.#leftAt < PRESS_TIME;
  }

  /** Called when an input has ended before its text has arrived. */
  expect(receiver: TextReceiver): void {
    this.#receivers = [...this.#receivers, receiver];
  }

  /** Called when another input opens. Texts that arrive after `MIN_DELAY` belong to that one. */
  stopSoon(): void {
    this.#leftAt = Number.NEGATIVE_INFINITY;
    this.isHostBehind = false;
    const earlier = this.#receivers;
    if (earlier.length === 0) return;
    setTimeout(() => {
      this.isHostBehind ||= this.#receivers.some((receiver) => earlier.includes(receiver));
      this.#receivers = this.#receivers.filter((receiver) => !earlier.includes(receiver));
    }, MIN_DELAY);
  }

  /** Passes a text to the input that has waited longest. Returns false if none waits: the text belongs to the open input. */
  take(text: string): boolean {
    const [receiver, ...others] = this.#receivers;
    this.#receivers = others;
    receiver?.(text);
    return receiver !== undefined;
  }

  /** The host has cancelled the input, so no text will arrive. */
  giveUp(): void {
    const receivers = this.#receivers;
    this.#receivers = [];
    for (const receiver of receivers) receiver();
  }
}
