/**
 * Keeps a page's changes in the browser until the room has them, since the page may be closed at any moment. The next page of
 * this browser that opens the map sends them.
 */
import type { Replaced, Written } from '../../../history/sharing/replaced.ts';
import { type KnownRoom, Unsent } from '../../../history/sharing/unsent.ts';
import { timeOf } from '../../../history/sharing/values.ts';
import { type Browser, startOfUnsent } from './browser.ts';
import { KeptWork, readLeft, type Work } from './keptWork.ts';
import { Soon } from './soon.ts';

/** Milliseconds between a change and keeping it. The room has confirmed most changes by then, which need not be kept. */
const PAUSE = 400;
/** Pause before the next try when there was no room. Fewer changes are unsent by then. */
const PAUSE_WHEN_FULL = 3000;

const lastTimeIn = (work: Work) => Math.max(...Array.from(work.values(), ({ text }) => timeOf(text)));

/** The unsent changes of one page. */
export class LeftBehind {
  readonly #unsent = new Unsent();
  /** The text in the text box that is not on the map yet. */
  #typed = new Map<string, Written>();
  readonly #start: string;
  readonly #name: string;
  readonly #kept: KeptWork;
  readonly #soon: Soon;
  #isFull = false;
  #giveUp = () => {};

  constructor(
    private readonly browser: Pick<Browser, 'disk' | 'storage' | 'locks' | 'events'>,
    mapKey: string,
    page: string,
    /** Told whether all unsent changes would survive closing the page. Of failures, only a second one in a row is told. */
    private readonly onKept: (isKept: boolean) => void = () => {},
  ) {
    this.#start = startOfUnsent(mapKey);
    this.#name = this.#start + page;
    this.#kept = new KeptWork(browser, this.#name, () => new Map([...this.unsent, ...this.#typed]));
    // While this page is open, its lock tells other pages not to take up its changes.
    const held = new Promise<void>((resolve) => {
      this.#giveUp = resolve;
    });
    browser.locks?.request(this.#name, () => held).catch(() => {});
    this.#soon = new Soon(browser.events, {
      write: () => void this.write(),
      writeAtOnce: () => this.#kept.writeAtOnce(),
    });
  }

  /** Changes made here that the room may not have. */
  get unsent(): Work {
    return this.#unsent.all;
  }

  /** Notes new values, and those that they have replaced. */
  note(
    values: ReadonlyMap<string, string>,
    replaced: ReadonlyMap<string, Replaced> = new Map(),
    room?: KnownRoom,
  ): void {
    for (const key of values.keys()) this.#typed.delete(key);
    this.#unsent.note(values, replaced, room);
    this.#soon.in(PAUSE);
  }

  /** Keeps text that is still being typed, since the browser may be closed before the text is on the map. */
  keepTyped(typed: Work): void {
    // Without locks, another window would take this for the text of a closed page.
    if (!this.browser.locks || typed.size + this.#typed.size === 0) return;
    this.#typed = new Map(typed);
    this.#soon.in(PAUSE);
  }

  /** Others have written these values: older ones from here must not be sent again. */
  giveWay(values: Iterable<readonly [string, unknown]>): void {
    if (this.unsent.size === 0) return;
    this.#unsent.giveWay(values);
    this.#soon.in(PAUSE);
  }

  /** The room has these now. */
  confirm(written: Work): void {
    this.#unsent.confirm(written);
    if (written.size > 0) this.#soon.in(PAUSE);
  }

  /** Returns whether all unsent changes would survive closing the page. */
  async write(): Promise<boolean> {
    this.#soon.rest();
    const isKept = await this.#kept.write();
    if (isKept || this.#isFull) this.onKept(isKept);
    this.#isFull = !isKept;
    if (!isKept) this.#soon.in(PAUSE_WHEN_FULL);
    return isKept;
  }

  /** The page leaves the map. */
  async close(): Promise<void> {
    this.#soon.rest();
    this.#typed.clear();
    await this.#kept.write();
    this.#soon.close();
    this.#giveUp();
  }

  async forget(): Promise<void> {
    this.#unsent.clear();
    await this.write();
  }

  /** Calls `work` with the unsent changes of each closed page, only once. It returns those that the room has already. */
  async takeUp(work: (left: Work) => Work): Promise<void> {
    const { locks } = this.browser;
    // Another page may be opening the same map.
    if (locks) await locks.request(`taking up ${this.#start}`, () => this.#takeUp(work));
    else await this.#takeUp(work);
  }

  async #takeUp(work: (left: Work) => Work): Promise<void> {
    try {
      // Looks for open pages before and after reading, since some may open or close meanwhile.
      const living = await this.#living();
      const left = await readLeft(this.browser, this.#start);
      for (const page of [...living, ...(await this.#living())]) left.delete(page);
      const pages = [...left.values()].map((page) => page.work).filter(({ size }) => size > 0);
      // One after the other: two windows may have written the same thing, or one has deleted what the other wrote on.
      // This page then keeps the changes as its own, also those that the room has, since its disk may be full.
      for (const written of pages.sort((a, b) => lastTimeIn(a) - lastTimeIn(b)))
        this.#unsent.keep(work(written));
      if (left.size === 0) return;
      // Keeps them before the old entries are deleted, since this page may be closed as well.
      const isKept = await this.#kept.write([...left.values()].flatMap(({ pieces }) => pieces));
      for (const page of left.keys()) this.browser.storage?.removeItem(page);
      // `localStorage` may not have had room for both at once. Now the old entries are gone.
      if (!isKept) this.#kept.writeAtOnce();
    } catch (error) {
      console.error('What other pages have left behind could not be read:', error);
    }
  }

  /** The names of pages that have a map open. */
  async #living(): Promise<string[]> {
    const { held = [] } = (await this.browser.locks?.query()) ?? {};
    return [this.#name, ...held.map(({ name = '' }) => name)];
  }
}
