/**
 * Keeps the unsent changes of a page in the browser's database. What a closing page can't write there in time, or what the
 * database refuses, goes into `localStorage`.
 */
import type { UnsentValue, UnsentValues } from '../../../sharing/recovery/unsentInMemory.ts';
import { timeOf } from '../../../sharing/values.ts';
import type { Browser } from './browser.ts';

type Stores = Pick<Browser, 'disk' | 'storage'>;

/** The most values in one write: thousands at once would block the page. */
const MAX_IN_PIECE = 500;
/** When `localStorage` is full, texts longer than this have to stay out: they are mostly pictures. */
const LONG = 10_000;

/** A time in place of a value means that the database's value, if it is not newer, is no longer unsent. */
type Entry = readonly [key: string, written: UnsentValue | number];

const timeIn = (written: UnsentValue | number): number =>
  typeof written === 'number' ? written : timeOf(written.text);

export class UnsentOnDisk {
  /** What is in the database, in pieces by name. A piece is replaced as soon as one of its values is out of date. */
  readonly #pieces = new Map<string, UnsentValues>();
  #count = 0;
  #isInStorage = false;
  /** The last write. The next one waits for it. */
  #writing: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly stores: Stores,
    private readonly name: string,
    private readonly workNow: () => UnsentValues,
  ) {}

  /** Returns whether everything would survive closing the page. Also deletes the pieces named `outdated` from the database. */
  write(outdated: readonly string[] = []): Promise<boolean> {
    const writing = this.#writing.then(() => this.#write(outdated));
    this.#writing = writing;
    return writing;
  }

  async #write(outdated: readonly string[]): Promise<boolean> {
    try {
      await this.#bringToDisk(outdated);
    } catch {
      // There is no space, or the user forbids pages to store data.
      return this.writeAtOnce();
    }
    if (this.#isInStorage && this.#missing.length === 0) this.#store([]);
    return true;
  }

  async #bringToDisk(outdated: readonly string[]): Promise<void> {
    const work = this.workNow();
    const isCurrent = ([key, written]: readonly [string, UnsentValue]) => work.get(key) === written;
    const old = [...this.#pieces].filter(([, piece]) => ![...piece].every(isCurrent)).map(([name]) => name);
    const missing = new Map(work);
    for (const [name, piece] of this.#pieces)
      if (!old.includes(name)) for (const key of piece.keys()) missing.delete(key);
    const entries = [...missing];
    while (entries.length > MAX_IN_PIECE) await this.#change(entries.splice(0, MAX_IN_PIECE), []);
    if (entries.length + old.length + outdated.length > 0) await this.#change(entries, [...old, ...outdated]);
  }

  async #change(
    entries: readonly (readonly [string, UnsentValue])[],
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

  /** The differences between the database and the unsent changes. */
  get #missing(): Entry[] {
    const work = this.workNow();
    const onDisk = new Map([...this.#pieces.values()].flatMap((piece) => [...piece]));
    const missing: Entry[] = [...work].filter(([key, written]) => onDisk.get(key) !== written);
    for (const [key, { text }] of onDisk) if (!work.has(key)) missing.push([key, timeOf(text)]);
    return missing;
  }

  /** Writes to `localStorage` what the database lacks. Returns whether there was space for all of it. */
  writeAtOnce(): boolean {
    const missing = this.#missing;
    if (this.#store(missing)) return true;
    const short = missing.filter(([, written]) => typeof written === 'number' || written.text.length < LONG);
    // If there are no long texts to leave out, another try would fail as well.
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

/** The unsent changes of a page that was closed. */
interface UnsentOfPage {
  readonly work: UnsentValues;
  /** The names of its pieces in the database. */
  readonly pieces: readonly string[];
}

function read(text: string): Entry[] {
  const entries: unknown = JSON.parse(text);
  if (!Array.isArray(entries)) return [];
  // Earlier versions stored the new and the replaced text as two elements, not as an object.
  return entries.map(([key, written, replaced]) => {
    if (typeof written === 'number') return [String(key), written];
    if (typeof written === 'string') return [String(key), { text: written, replaced }];
    return [String(key), { ...written, text: String(written?.text) }];
  });
}

/** The latest entry of each key, without those that are no longer unsent. */
function lastOf(entries: readonly Entry[]): UnsentValues {
  const last = new Map<string, UnsentValue | number>();
  for (const [key, written] of entries) {
    const other = last.get(key);
    if (other === undefined || timeIn(written) >= timeIn(other)) last.set(key, written);
  }
  const isLeft = (entry: Entry): entry is [string, UnsentValue] => typeof entry[1] !== 'number';
  return new Map([...last].filter(isLeft));
}

/** Reads from both stores what is kept under names that begin with `prefix`, by the name of the page that left it. */
export async function readUnsent(
  { disk, storage = {} as Storage }: Stores,
  prefix: string,
): Promise<Map<string, UnsentOfPage>> {
  const onDisk = (await disk?.read(prefix)) ?? [];
  const found = new Map<string, { entries: Entry[]; pieces: string[] }>();
  const add = (page: string, text: string, pieces: readonly string[]) => {
    const left = found.get(page) ?? { entries: [], pieces: [] };
    found.set(page, left);
    left.entries.push(...read(text));
    left.pieces.push(...pieces);
  };
  for (const [name, text] of onDisk) add(name.slice(0, name.lastIndexOf(' ')), text, [name]);
  for (const name of Object.keys(storage).filter((name) => name.startsWith(prefix)))
    add(name, storage.getItem(name) ?? '[]', []);
  return new Map(
    Array.from(found, ([page, { entries, pieces }]) => [page, { work: lastOf(entries), pieces }]),
  );
}
