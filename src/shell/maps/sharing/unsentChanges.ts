/**
 * Keeps a page's changes in the browser until the room has them, since the page may be closed at any moment. The next page of
 * this browser that opens the map sends them.
 */
import type { Replaced } from '../../../sharing/outgoing/replaced.ts';
import {
  type KnownRoom,
  UnsentInMemory,
  type UnsentValue,
  type UnsentValues,
} from '../../../sharing/recovery/unsentInMemory.ts';
import { timeOf } from '../../../sharing/values.ts';
import { type Browser, unsentPrefix } from './browser.ts';
import { DelayedWrite } from './delayedWrite.ts';
import { readUnsent, UnsentOnDisk } from './unsentOnDisk.ts';

/** Milliseconds between a change and keeping it. The room has confirmed most changes by then, which need not be kept. */
const DELAY = 400;
/** Pause before the next try when there was no space. Fewer changes are unsent by then. */
const DELAY_WHEN_FULL = 3000;

const lastTimeIn = (work: UnsentValues) => Math.max(...Array.from(work.values(), ({ text }) => timeOf(text)));

/** The unsent changes of one page. */
export class UnsentChanges {
  readonly #unsent = new UnsentInMemory();
  /** The text in the text box that is not on the map yet. */
  #typed = new Map<string, UnsentValue>();
  readonly #prefix: string;
  readonly #name: string;
  readonly #store: UnsentOnDisk;
  readonly #delayedWrite: DelayedWrite;
  #isFull = false;
  #releaseLock = () => {};

  constructor(
    private readonly browser: Pick<Browser, 'disk' | 'storage' | 'locks' | 'events'>,
    mapKey: string,
    page: string,
    /** Told whether all unsent changes would survive closing the page. Of failures, only a second one in a row is told. */
    private readonly onKept: (isKept: boolean) => void = () => {},
  ) {
    this.#prefix = unsentPrefix(mapKey);
    this.#name = this.#prefix + page;
    this.#store = new UnsentOnDisk(browser, this.#name, () => new Map([...this.all, ...this.#typed]));
    // While this page is open, its lock tells other pages not to take up its changes.
    const held = new Promise<void>((resolve) => {
      this.#releaseLock = resolve;
    });
    browser.locks?.request(this.#name, () => held).catch(() => {});
    this.#delayedWrite = new DelayedWrite(browser.events, {
      write: () => void this.write(),
      writeAtOnce: () => this.writeAtOnce(),
    });
  }

  /** Changes made here that the room may not have. */
  get all(): UnsentValues {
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
    this.#delayedWrite.schedule(DELAY);
  }

  /** Keeps text that is still being typed, since the browser may be closed before the text is on the map. */
  keepTyped(typed: UnsentValues): void {
    // Without locks, another window would take this for the text of a closed page.
    if (!this.browser.locks || typed.size + this.#typed.size === 0) return;
    this.#typed = new Map(typed);
    this.#delayedWrite.schedule(DELAY);
  }

  /** Others have written these values: older ones from here must not be sent again. */
  dropOverwritten(values: Iterable<readonly [string, unknown]>): void {
    if (this.all.size === 0) return;
    this.#unsent.dropOverwritten(values);
    this.#delayedWrite.schedule(DELAY);
  }

  /** The room has these now. */
  confirm(written: UnsentValues): void {
    this.#unsent.confirm(written);
    if (written.size > 0) this.#delayedWrite.schedule(DELAY);
  }

  /** Returns whether all unsent changes would survive closing the page. */
  async write(): Promise<boolean> {
    this.#delayedWrite.cancel();
    const isKept = await this.#store.write();
    if (isKept || this.#isFull) this.onKept(isKept);
    this.#isFull = !isKept;
    if (!isKept) this.#delayedWrite.schedule(DELAY_WHEN_FULL);
    return isKept;
  }

  /** As `write`, for a page that may be closing. */
  writeAtOnce(): boolean {
    return this.#store.writeAtOnce();
  }

  /** The page leaves the map. */
  async close(): Promise<void> {
    this.#delayedWrite.cancel();
    this.#typed.clear();
    await this.#store.write();
    this.#delayedWrite.close();
    this.#releaseLock();
  }

  async forget(): Promise<void> {
    this.#unsent.clear();
    await this.write();
  }

  /** Calls `work` with the unsent changes of each closed page, only once. `work` returns those that the room has already. */
  async takeFromClosedPages(work: (left: UnsentValues) => UnsentValues): Promise<void> {
    const { locks } = this.browser;
    // Another page may be opening the same map.
    if (locks) await locks.request(`taking up ${this.#prefix}`, () => this.#takeFromClosedPages(work));
    else await this.#takeFromClosedPages(work);
  }

  async #takeFromClosedPages(work: (left: UnsentValues) => UnsentValues): Promise<void> {
    try {
      if ((await readUnsent(this.browser, this.#prefix)).size === 0) return;
      // Looks for open pages before and after reading, since some may open or close meanwhile.
      const openBefore = await this.#openPages();
      const unsentByPage = await readUnsent(this.browser, this.#prefix);
      for (const page of [...openBefore, ...(await this.#openPages())]) unsentByPage.delete(page);
      const pages = [...unsentByPage.values()].map((page) => page.work).filter(({ size }) => size > 0);
      // One after the other: two windows may have written the same thing, or one has deleted what the other wrote on.
      // This page then keeps the changes as its own, also those that the room has, since its disk may be full.
      for (const written of pages.sort((a, b) => lastTimeIn(a) - lastTimeIn(b)))
        this.#unsent.keep(work(written));
      if (unsentByPage.size === 0) return;
      // Keeps them before the old entries are deleted, since this page may be closed as well.
      const isKept = await this.#store.write([...unsentByPage.values()].flatMap(({ pieces }) => pieces));
      for (const page of unsentByPage.keys()) this.browser.storage?.removeItem(page);
      // `localStorage` may not have had space for both at once. Now the old entries are gone.
      if (!isKept) this.#store.writeAtOnce();
    } catch (error) {
      console.error('What other pages have left behind could not be read:', error);
    }
  }

  /** The names of pages that have a map open. */
  async #openPages(): Promise<string[]> {
    const { held = [] } = (await this.browser.locks?.query()) ?? {};
    return [this.#name, ...held.map(({ name = '' }) => name)];
  }
}
