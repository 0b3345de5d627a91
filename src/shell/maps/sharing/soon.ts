import type { Browser } from './browser.ts';

/** What may be the last that a page hears. */
const GOING = ['pagehide', 'visibilitychange'];

interface Writing {
  write(): void;
  /** There is no time left to wait for anything. */
  writeAtOnce(): void;
}

/** Writes something into the browser a moment after it was asked to, or at once when the page may be going. */
export class Soon {
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly events: Browser['events'],
    private readonly writing: Writing,
  ) {
    for (const event of GOING) events.addEventListener(event, this.#going);
  }

  in(milliseconds: number): void {
    this.#timer ??= setTimeout(() => this.writing.write(), milliseconds);
  }

  readonly #going = () => {
    this.writing.writeAtOnce();
    // The page may also stay for long, where nobody sees it.
    if (this.#timer !== undefined) this.writing.write();
  };

  /** It has been written, or nobody wants it. */
  rest(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  close(): void {
    for (const event of GOING) this.events.removeEventListener(event, this.#going);
    this.rest();
  }
}
