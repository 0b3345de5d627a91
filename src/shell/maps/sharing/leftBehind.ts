/**
 * What a page has written is kept in the browser until the room has it, since the page may go at any moment. Whoever
 * opens the map there next brings it along.
 */
import type { Replaced, Written } from '../../../history/sharing/replaced.ts';
import { type KnownRoom, Unsent } from '../../../history/sharing/unsent.ts';
import { timeOf } from '../../../history/sharing/values.ts';
import { type Browser, startOfUnsent } from './browser.ts';
import { KeptWork, readLeft, type Work } from './keptWork.ts';
import { Soon } from './soon.ts';

/** In milliseconds. Most of what is written has been confirmed by then, and costs nothing here. */
const PAUSE = 400;
/** What could not be kept is tried again, since most of it is with the others by then. */
const PAUSE_WHEN_FULL = 3000;

const lastTimeIn = (work: Work) => Math.max(...Array.from(work.values(), ({ text }) => timeOf(text)));

/** One page's own. */
export class LeftBehind {
  readonly #unsent = new Unsent();
  /** What stands in the text box, and not on the map yet. */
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
    /** Whether everything outlives the page. What is with the others soon is no matter. */
    private readonly onKept: (isKept: boolean) => void = () => {},
  ) {
    this.#start = startOfUnsent(mapKey);
    this.#name = this.#start + page;
    this.#kept = new KeptWork(browser, this.#name, () => new Map([...this.unsent, ...this.#typed]));
    // As long as the page lives, the lock tells others to leave its work alone.
    const held = new Promise<void>((resolve) => {
      this.#giveUp = resolve;
    });
    browser.locks?.request(this.#name, () => held).catch(() => {});
    this.#soon = new Soon(browser.events, {
      write: () => void this.write(),
      writeAtOnce: () => this.#kept.writeAtOnce(),
    });
  }

  /** Written here, and perhaps unknown in the room. */
  get unsent(): Work {
    return this.#unsent.all;
  }

  /** Something was written in the place of what stood there. */
  note(
    values: ReadonlyMap<string, string>,
    replaced: ReadonlyMap<string, Replaced> = new Map(),
    room?: KnownRoom,
  ): void {
    for (const key of values.keys()) this.#typed.delete(key);
    this.#unsent.note(values, replaced, room);
    this.#soon.in(PAUSE);
  }

  /** The browser may end before the text box closes. */
  keepTyped(typed: Work): void {
    // Without locks, another window would take it for that of a page that is gone.
    if (!this.browser.locks || typed.size + this.#typed.size === 0) return;
    this.#typed = new Map(typed);
    this.#soon.in(PAUSE);
  }

  /** Others have written these. */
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

  /** Answers whether all of it would outlive the page. */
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

  /** Gives what pages that are gone have left to the work, only once. The work answers what the room has already. */
  async takeUp(work: (left: Work) => Work): Promise<void> {
    const { locks } = this.browser;
    // Another page may be opening the same map.
    if (locks) await locks.request(`taking up ${this.#start}`, () => this.#takeUp(work));
    else await this.#takeUp(work);
  }

  async #takeUp(work: (left: Work) => Work): Promise<void> {
    try {
      // Some may close meanwhile, and others open.
      const living = await this.#living();
      const left = await readLeft(this.browser, this.#start);
      for (const page of [...living, ...(await this.#living())]) left.delete(page);
      const pages = [...left.values()].map((page) => page.work).filter(({ size }) => size > 0);
      // One after the other: two windows may have written the same thing, or one has deleted what the other wrote on.
      // Now it is this page's own, also what has arrived: the room's disk may be full.
      for (const written of pages.sort((a, b) => lastTimeIn(a) - lastTimeIn(b)))
        this.#unsent.keep(work(written));
      if (left.size === 0) return;
      // This page may go at any moment, too.
      const isKept = await this.#kept.write([...left.values()].flatMap(({ pieces }) => pieces));
      for (const page of left.keys()) this.browser.storage?.removeItem(page);
      // In `localStorage`, both at once may not have found room.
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
