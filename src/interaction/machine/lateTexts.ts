import { pageClock } from '../../foundation/timers.ts';

/** Milliseconds. A text that arrives sooner after an input has opened can't have been typed there. */
const TOO_SOON = 500;

/** Milliseconds. If an input ends this soon after its text box has lost the focus, one press has caused both. */
const PRESS = 1000;

/** Called with the text, or without one when the host has cancelled the input. */
type Taker = (text?: string) => void;

/**
 * Assigns texts that arrive after their input has ended. Native hosts have a text field of their own: when the editor ends
 * the input, because one of its tools was clicked for example, the host sends the text only then, and the next input may
 * already be open. The text box of a host's page sends its text when it loses the focus, or a moment later.
 */
export class LateTexts {
  /** One for each ended input that still waits for its text, in the order in which the texts will arrive. */
  #takers: readonly Taker[] = [];
  #boxLeft = Number.NEGATIVE_INFINITY;
  /** The text of an earlier input is overdue, and may still arrive while the current one is open. */
  isHostBehind = false;

  /** The text box of a host's page has lost the focus. */
  leaveBox(): void {
    this.#boxLeft = pageClock.now();
  }

  /** Whether the text box has just lost the focus, so that its text may still arrive. Otherwise the input was cancelled. */
  get isBoxLeft(): boolean {
    return pageClock.now() - this.#boxLeft < PRESS;
  }

  /** Called when an input has ended before its text has arrived. */
  expect(taker: Taker): void {
    this.#takers = [...this.#takers, taker];
  }

  /** Called when another input opens. Texts that arrive after `TOO_SOON` belong to that one. */
  stopSoon(): void {
    this.#boxLeft = Number.NEGATIVE_INFINITY;
    this.isHostBehind = false;
    const earlier = this.#takers;
    if (earlier.length === 0) return;
    setTimeout(() => {
      this.isHostBehind ||= this.#takers.some((taker) => earlier.includes(taker));
      this.#takers = this.#takers.filter((taker) => !earlier.includes(taker));
    }, TOO_SOON);
  }

  /** Passes a text to the input that has waited longest. Returns false if none waits: the text belongs to the open input. */
  take(text: string): boolean {
    const [taker, ...others] = this.#takers;
    this.#takers = others;
    taker?.(text);
    return taker !== undefined;
  }

  /** The host has cancelled the input, so no text will arrive. */
  giveUp(): void {
    const takers = this.#takers;
    this.#takers = [];
    for (const taker of takers) taker();
  }
}
