/** Milliseconds in which nobody types a text and hands it in. */
const TOO_SOON = 500;

/** Takes the text, or hears that there is none. */
type Taker = (text?: string) => void;

/**
 * Native hosts let people type in a field of their own. When the editor ends the input, by one of its tools say, the text
 * still stands there, and comes only then: perhaps when the next input is open already.
 */
export class LateTexts {
  /** In the order in which their inputs have ended, which is also that of the texts. */
  #takers: readonly Taker[] = [];

  /** An input has ended before its text came. */
  expect(taker: Taker): void {
    this.#takers = [...this.#takers, taker];
  }

  /** Another input opens. From the moment when somebody can have typed there, the texts are its own. */
  stopSoon(): void {
    const earlier = this.#takers;
    if (earlier.length === 0) return;
    setTimeout(() => {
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
