import type { Browser } from './browser.ts';

/** Events that may be the last ones that a page gets. */
const LAST_EVENTS = ['pagehide', 'visibilitychange'];

interface Writing {
  write(): void;
  /** Has to be synchronous, since the page may be closing. */
  writeAtOnce(): void;
}

/** Writes something into the browser a moment after it was asked to, or at once when the page may be going. */
export class DelayedWrite {
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly events: Browser['events'],
    private readonly writing: Writing,
  ) {
    for (const event of LAST_EVENTS) events.addEventListener(event, this.#writeNow);
  }

  schedule(milliseconds: number): void {
    this.#timer ??= setTimeout(() => this.writing.write(), milliseconds);
  }

  readonly #writeNow = () => {
    this.writing.writeAtOnce();
    // The page may also stay open in the background for long.
    if (this.#timer !== undefined) this.writing.write();
  };

  cancel(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  close(): void {
    for (const event of LAST_EVENTS) this.events.removeEventListener(event, this.#writeNow);
    this.cancel();
  }
}
