import { sendEarlyKeys } from '../overlays/earlyKeys.ts';
import type { Page } from '../page.ts';
import type { buildLaterPanels } from './laterPanels.ts';
import type { Panels, Prepare } from './panels.ts';

type LaterPanels = ReturnType<typeof buildLaterPanels>;

const NOT_LOADED = ['Sorry, but this panel could not be loaded. Please try again, or reload the page.'];

/** Panels that load when the page rests. Whoever opens one before waits for it, and what is typed meanwhile reaches it. */
export class LatePanels {
  #built: LaterPanels | undefined;
  #coming: Promise<LaterPanels> | undefined;

  constructor(
    private readonly page: Page,
    private readonly panels: Panels,
  ) {}

  /** Fails when they cannot be had; the next call tries again. */
  async load(): Promise<void> {
    this.#coming ??= import('./laterPanels.ts').then(({ buildLaterPanels }) =>
      buildLaterPanels(this.page, this.panels),
    );
    try {
      this.#built = await this.#coming;
    } catch (error) {
      this.#coming = undefined;
      throw error;
    }
  }

  readonly prepare =
    (opener: keyof LaterPanels): Prepare =>
    () => {
      if (this.#built) return this.#built[opener]();
      void this.#openLater(opener);
      return false;
    };

  async #openLater(opener: keyof LaterPanels): Promise<void> {
    const { progress } = this.page;
    progress.show('Loading ...');
    try {
      await this.load();
      progress.end();
      this.panels.openBy(opener);
    } catch (error) {
      console.error(error);
      progress.end();
      this.page.warn(NOT_LOADED);
    }
    sendEarlyKeys();
  }
}
