/**
 * What a page has written is kept in the browser until the room has it, since the page may go at any moment. Whoever
 * opens the map there next brings it along.
 */
import type { Replaced, Written } from '../../../history/sharing/replaced.ts';
import { type KnownRoom, Unsent } from '../../../history/sharing/unsent.ts';
import { timeOf } from '../../../history/sharing/values.ts';
import { type Browser, startOfUnsent } from './browser.ts';
import { Soon } from './soon.ts';

export type Work = ReadonlyMap<string, Written>;

/** In milliseconds. Most of what is written has been confirmed by then, and costs nothing here. */
const PAUSE = 400;
/** Thousands of values take longer to be confirmed, and to be written here. */
const VALUES_PER_MILLISECOND = 10;
const LONGEST_PAUSE = 3000;
/** When the store is full, texts longer than this have to stay out: they are mostly pictures. */
const LONG = 10_000;

type Entries = readonly (readonly [string, Written])[];

function read(text: string | null): Entries {
  const entries: unknown = JSON.parse(text ?? '[]');
  if (!Array.isArray(entries)) return [];
  // Earlier versions have kept the text itself, and behind it what stood there before.
  return entries.map(([key, written, replaced]) => [
    String(key),
    typeof written === 'string' ? { text: written, replaced } : { ...written, text: String(written?.text) },
  ]);
}

const lastTimeIn = (entries: Entries) => Math.max(...entries.map(([, { text }]) => timeOf(text)));

/** One page's own. */
export class LeftBehind {
  readonly #unsent = new Unsent();
  readonly #start: string;
  readonly #name: string;
  readonly #soon: Soon;
  #giveUp = () => {};

  constructor(
    private readonly browser: Pick<Browser, 'storage' | 'locks' | 'events'>,
    mapKey: string,
    page: string,
  ) {
    this.#start = startOfUnsent(mapKey);
    this.#name = this.#start + page;
    // As long as the page lives, the lock tells others to leave its work alone.
    const held = new Promise<void>((resolve) => {
      this.#giveUp = resolve;
    });
    browser.locks?.request(this.#name, () => held).catch(() => {});
    this.#soon = new Soon(browser.events, () => this.write());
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
    this.#unsent.note(values, replaced, room);
    this.#change();
  }

  /** Others have written these. */
  giveWay(values: Iterable<readonly [string, unknown]>): void {
    if (this.unsent.size === 0) return;
    this.#unsent.giveWay(values);
    this.#change();
  }

  /** The room has these now. */
  confirm(written: Work): void {
    this.#unsent.confirm(written);
    if (written.size > 0) this.#change();
  }

  /** The browser is told a few times a second at most, and never in the frame that shows what was written. */
  #change(): void {
    const pause = Math.min(PAUSE + this.unsent.size / VALUES_PER_MILLISECOND, LONGEST_PAUSE);
    this.#soon.in(pause);
  }

  /** Answers whether all of it would outlive the page. */
  write(): boolean {
    this.#soon.rest();
    const entries = [...this.unsent];
    if (this.#store(entries)) return true;
    const short = entries.filter(([, { text }]) => text.length < LONG);
    // Thousands of short ones would only fail once more.
    if (short.length < entries.length) this.#store(short);
    return false;
  }

  /** False when the store is full, or there is none: the page itself still has everything, and asks before it is left. */
  #store(entries: Entries): boolean {
    const { storage } = this.browser;
    try {
      if (entries.length === 0) storage?.removeItem(this.#name);
      else storage?.setItem(this.#name, JSON.stringify(entries));
      return entries.length === 0 || storage !== undefined;
    } catch {
      return false;
    }
  }

  /** The page leaves the map. */
  close(): void {
    this.write();
    this.#soon.close();
    this.#giveUp();
  }

  forget(): void {
    this.#unsent.clear();
    this.write();
  }

  /** Gives what pages that are gone have left to the work, only once. The work answers what the room has already. */
  async takeUp(work: (left: Work) => Work): Promise<void> {
    const { locks, storage } = this.browser;
    if (!storage) return;
    const { held = [] } = (await locks?.query()) ?? {};
    const living = new Set([this.#name, ...held.map(({ name }) => name)]);
    try {
      const names = Object.keys(storage).filter((name) => name.startsWith(this.#start) && !living.has(name));
      const pages = names.map((name) => read(storage.getItem(name))).filter(({ length }) => length > 0);
      // One after the other: two windows may have written the same thing, or one has deleted what the other wrote on.
      // Now it is this page's own, also what has arrived: the room's disk may be full. Both at once may not find room.
      for (const entries of pages.sort((a, b) => lastTimeIn(a) - lastTimeIn(b)))
        this.#unsent.keep(work(new Map(entries)));
      for (const name of names) storage.removeItem(name);
      this.write();
    } catch (error) {
      console.error('What other pages have left behind could not be read:', error);
    }
  }
}
