/**
 * Keeps the work of a page in the browser: in its database, and in `localStorage` what a closing page can't bring there in
 * time, or what the database doesn't take.
 */
import type { Written } from '../../../history/sharing/replaced.ts';
import { timeOf } from '../../../history/sharing/values.ts';
import type { Browser } from './browser.ts';

export type Work = ReadonlyMap<string, Written>;
type Stores = Pick<Browser, 'disk' | 'storage'>;

/** So many values are written at once: thousands would hold up the page. */
const MOST_IN_PIECE = 500;
/** When `localStorage` is full, texts longer than this have to stay out: they are mostly pictures. */
const LONG = 10_000;

/** With a time in place of a value, nothing up to then is left to say. */
type Entry = readonly [key: string, written: Written | number];

const timeIn = (written: Written | number): number =>
  typeof written === 'number' ? written : timeOf(written.text);

export class KeptWork {
  /** What stands in the database, by its name there. A piece goes as soon as something in it is out of date. */
  readonly #pieces = new Map<string, Work>();
  #count = 0;
  #isInStorage = false;
  /** One after the other. */
  #writing: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly stores: Stores,
    private readonly name: string,
    private readonly workNow: () => Work,
  ) {}

  /** Answers whether everything would outlive the page. With it goes what is known to be out of date in the database. */
  write(outdated: readonly string[] = []): Promise<boolean> {
    const writing = this.#writing.then(() => this.#write(outdated));
    this.#writing = writing;
    return writing;
  }

  async #write(outdated: readonly string[]): Promise<boolean> {
    try {
      await this.#bringToDisk(outdated);
    } catch {
      // There is no room, or the user lets pages keep nothing.
      return this.writeAtOnce();
    }
    if (this.#isInStorage && this.#missing.length === 0) this.#store([]);
    return true;
  }

  async #bringToDisk(outdated: readonly string[]): Promise<void> {
    const work = this.workNow();
    const isCurrent = ([key, written]: readonly [string, Written]) => work.get(key) === written;
    const old = [...this.#pieces].filter(([, piece]) => ![...piece].every(isCurrent)).map(([name]) => name);
    const missing = new Map(work);
    for (const [name, piece] of this.#pieces)
      if (!old.includes(name)) for (const key of piece.keys()) missing.delete(key);
    const entries = [...missing];
    while (entries.length > MOST_IN_PIECE) await this.#change(entries.splice(0, MOST_IN_PIECE), []);
    if (entries.length + old.length + outdated.length > 0) await this.#change(entries, [...old, ...outdated]);
  }

  async #change(
    entries: readonly (readonly [string, Written])[],
    forgotten: readonly string[],
  ): Promise<void> {
    const { disk } = this.stores;
    if (!disk) throw new Error('There is no database');
    const name = `${this.name} ${this.#count++}`;
    const texts = new Map(entries.length > 0 ? [[name, JSON.stringify(entries)]] : []);
    await disk.change(texts, forgotten);
    if (entries.length > 0) this.#pieces.set(name, new Map(entries));
    for (const name of forgotten) this.#pieces.delete(name);
  }

  /** By what the database differs from the work. */
  get #missing(): Entry[] {
    const work = this.workNow();
    const onDisk = new Map([...this.#pieces.values()].flatMap((piece) => [...piece]));
    const missing: Entry[] = [...work].filter(([key, written]) => onDisk.get(key) !== written);
    for (const [key, { text }] of onDisk) if (!work.has(key)) missing.push([key, timeOf(text)]);
    return missing;
  }

  /** Leaves in `localStorage` what the database lacks. Answers whether that has room for all of it. */
  writeAtOnce(): boolean {
    const missing = this.#missing;
    if (this.#store(missing)) return true;
    const short = missing.filter(([, written]) => typeof written === 'number' || written.text.length < LONG);
    // Thousands of short ones would only fail once more.
    if (short.length < missing.length) this.#store(short);
    return false;
  }

  /** False when the store is full, or there is none: the page itself still has everything, and asks before it is left. */
  #store(entries: readonly Entry[]): boolean {
    const { storage } = this.stores;
    try {
      if (entries.length > 0) storage?.setItem(this.name, JSON.stringify(entries));
      else if (this.#isInStorage) storage?.removeItem(this.name);
      this.#isInStorage = entries.length > 0;
      return entries.length === 0 || storage !== undefined;
    } catch {
      return false;
    }
  }
}

/** What a page has left. */
export interface Left {
  readonly work: Work;
  /** Under which names it stands in the database. */
  readonly pieces: readonly string[];
}

function read(text: string): Entry[] {
  const entries: unknown = JSON.parse(text);
  if (!Array.isArray(entries)) return [];
  // Earlier versions have kept the text itself, and behind it what stood there before.
  return entries.map(([key, written, replaced]) => {
    if (typeof written === 'number') return [String(key), written];
    if (typeof written === 'string') return [String(key), { text: written, replaced }];
    return [String(key), { ...written, text: String(written?.text) }];
  });
}

/** Of the same value, the last one counts. */
function lastOf(entries: readonly Entry[]): Work {
  const last = new Map<string, Written | number>();
  for (const [key, written] of entries) {
    const other = last.get(key);
    if (other === undefined || timeIn(written) >= timeIn(other)) last.set(key, written);
  }
  const isLeft = (entry: Entry): entry is [string, Written] => typeof entry[1] !== 'number';
  return new Map([...last].filter(isLeft));
}

/** What stands in both stores under names that begin like this, by the page's own name. */
export async function readLeft(
  { disk, storage = {} as Storage }: Stores,
  start: string,
): Promise<Map<string, Left>> {
  const onDisk = (await disk?.read(start)) ?? [];
  const found = new Map<string, { entries: Entry[]; pieces: string[] }>();
  const add = (page: string, text: string, pieces: readonly string[]) => {
    const left = found.get(page) ?? { entries: [], pieces: [] };
    found.set(page, left);
    left.entries.push(...read(text));
    left.pieces.push(...pieces);
  };
  for (const [name, text] of onDisk) add(name.slice(0, name.lastIndexOf(' ')), text, [name]);
  for (const name of Object.keys(storage).filter((name) => name.startsWith(start)))
    add(name, storage.getItem(name) ?? '[]', []);
  return new Map(
    Array.from(found, ([page, { entries, pieces }]) => [page, { work: lastOf(entries), pieces }]),
  );
}
