import { pageClock } from '../../foundation/timers.ts';

/** Milliseconds in which nobody types a text and hands it in. */
const TOO_SOON = 500;

/** Milliseconds in which the press that takes the keyboard from a text box also ends the input. */
const PRESS = 1000;

/** Takes the text, or hears that there is none. */
type Taker = (text?: string) => void;

/**
 * Native hosts let people type in a field of their own. When the editor ends the input, by one of its tools say, the text
 * still stands there, and comes only then: perhaps when the next input is open already. The text box of a host's page hands
 * its text in as it loses the keyboard, or a moment later.
 */
export class LateTexts {
  /** In the order in which their inputs have ended, which is also that of the texts. */
  #takers: readonly Taker[] = [];
  #boxLeft = Number.NEGATIVE_INFINITY;
  /** Since the last input opened, the host has taken too long for an earlier text, which may still come. */
  isHostBehind = false;

  /** The text box of a host's page has lost the keyboard. */
  leaveBox(): void {
    this.#boxLeft = pageClock.now();
  }

  /** Its text may be on its way. An input that ends otherwise has been given up. */
  get isBoxLeft(): boolean {
    return pageClock.now() - this.#boxLeft < PRESS;
  }

  /** An input has ended before its text came. */
  expect(taker: Taker): void {
    this.#takers = [...this.#takers, taker];
  }

  /** Another input opens. From the moment when somebody can have typed there, the texts are its own. */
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

  /** False for a text that belongs to the input that is open. */
  take(text: string): boolean {
    const [taker, ...others] = this.#takers;
    this.#takers = others;
    taker?.(text);
    return taker !== undefined;
  }

  /** The host has no text. */
  giveUp(): void {
    const takers = this.#takers;
    this.#takers = [];
    for (const taker of takers) taker();
  }
}
