import type { Browser } from './browser.ts';

/** What may be the last that a page hears. */
const GOING = ['pagehide', 'visibilitychange'];

/** Writes something into the browser a moment after it was asked to, or at once when the page may be going. */
export class Soon {
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly events: Browser['events'],
    private readonly write: () => void,
  ) {
    for (const event of GOING) events.addEventListener(event, this.#going);
  }

  in(milliseconds: number): void {
    this.#timer ??= setTimeout(this.write, milliseconds);
  }

  readonly #going = () => {
    if (this.#timer !== undefined) this.write();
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
