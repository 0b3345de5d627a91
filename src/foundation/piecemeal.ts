/**
 * Work that may take longer than a frame has. It yields wherever it can pause, so that the page can draw and answer in
 * between.
 */
export type Piecemeal<T = void> = Generator<void, T, void>;

/** Does all of the work now. */
export function atOnce<T>(work: Piecemeal<T>): T {
  let piece = work.next();
  while (!piece.done) piece = work.next();
  return piece.value;
}

/** As work that never pauses. */
export const short = <A extends unknown[], T>(work: (...args: A) => T) =>
  // biome-ignore lint/correctness/useYield: whoever calls it does not know how short it is.
  function* (...args: A): Piecemeal<T> {
    return work(...args);
  };

/** Goes through many small things, and may pause after so many of them. */
export function* eachPiecemeal<T>(items: Iterable<T>, work: (item: T) => void, atATime = 20): Piecemeal {
  let done = 0;
  for (const item of items) {
    work(item);
    if (++done % atATime === 0) yield;
  }
}

/** How long a piece may take, in milliseconds: about half a frame, since the page has to draw, too. */
const PIECE = 6;

/**
 * Does one long work at a time, a piece between two frames. What it works on is half done until it is over: whoever needs
 * that earlier says `finish`.
 */
export class LongWork {
  #rest: Piecemeal<unknown> | undefined;
  #isWorking = false;

  constructor(private readonly onOver: () => void) {}

  get isUnderWay(): boolean {
    return this.#rest !== undefined;
  }

  /**
   * Does the first piece, with which short work is over already. The others follow as soon as the page has answered its
   * user.
   */
  start(work: Piecemeal<unknown>): void {
    // A part of the work that is being done now cannot come after it.
    if (this.#isWorking) return void atOnce(work);
    this.finish();
    this.#rest = work;
    this.#goOn(PIECE);
    if (!this.isUnderWay) return;
    // Timers would wait for some milliseconds before each piece.
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      try {
        if (this.#rest === work) this.#goOn(PIECE);
      } finally {
        // Browsers keep a port that nobody closes.
        if (this.#rest === work) port2.postMessage(null);
        else port1.close();
      }
    };
    port2.postMessage(null);
  }

  /**
   * Does the rest now. The work itself may ask for it, too, without knowing that it is a part of it. Whoever else asks has
   * not begun the work: an error in it is told to the page, and does not end what they are about to do.
   */
  finish(): void {
    if (this.#isWorking || !this.#rest) return;
    try {
      this.#goOn(Number.POSITIVE_INFINITY);
    } catch (error) {
      reportError(error);
    }
  }

  #goOn(milliseconds: number): void {
    const work = this.#rest;
    if (!work) return;
    const end = performance.now() + milliseconds;
    this.#isWorking = true;
    let isOver = true;
    try {
      while (!work.next().done) {
        if (performance.now() < end) continue;
        isOver = false;
        break;
      }
    } finally {
      this.#isWorking = false;
      if (isOver) this.#rest = undefined;
      if (isOver) this.onOver();
    }
  }
}
