/** A new map that the service doesn't have yet. The browser keeps it until then, since the page may be closed at any moment. */
import { Guid } from '../../foundation/guid.ts';
import type { MindMap } from '../../model/live/map.ts';
import { mapRecord } from '../../model/live/storage/saveMap.ts';
import { type MapRecord, mapSchema } from '../../model/records/mapDocument.ts';
import { fromJsonText, toJsonText } from '../../model/records/schema.ts';
import { addTyped, type Handover } from './handover.ts';
import { type Browser, newMapStorageName } from './sharing/browser.ts';
import { DelayedWrite } from './sharing/delayedWrite.ts';

/** Milliseconds between a change and writing the map; more for large maps, which take longer to write. */
const DELAY = 400;
const MAX_DELAY = 1500;

export class UnstoredMap {
  /** It was opened from a file, and the user has not saved it yet. */
  isDraft = false;
  /** Why the service could not be given the map: there is no connection, or no space on its disk. */
  fault: 'break' | 'lack' | undefined;
  /** Another try to store the map is due. */
  isWaiting = false;
  readonly #delayedWrite: DelayedWrite;
  /** Counts the changes of the map, and those among them that are in the browser's database. */
  #changes = 0;
  #writtenChanges = 0;
  /** The text in the text box that is not on the map yet. */
  typed: Handover['typed'];
  /** Stands in all that this page keeps. Another page may go on with the map under the same key. */
  readonly #mark = Guid.create();
  #releaseLock = () => {};

  constructor(
    private readonly browser: Pick<Browser, 'disk' | 'storage' | 'locks' | 'events'>,
    readonly map: MindMap,
    /** All tries to store the map send the same key, so that the service knows it again if only its answer was lost. */
    public key: Guid = Guid.create(),
  ) {
    this.#lockKey();
    this.#delayedWrite = new DelayedWrite(browser.events, {
      write: () => void this.write(),
      writeAtOnce: () => {
        if (this.#changes > this.#writtenChanges) this.#store(this.#text);
      },
    });
  }

  #lockKey(): void {
    const held = new Promise<void>((resolve) => {
      this.#releaseLock = resolve;
      // The browser may keep the page in its memory, with its locks.
      this.browser.events.addEventListener('pagehide', () => resolve(), { once: true });
    });
    this.browser.locks?.request(newMapStorageName(this.key), () => held).catch(() => {});
  }

  /** Another page may have gone on with the map, and stored it, so this is a map of its own from now on. */
  async separate(): Promise<void> {
    const { browser, key } = this;
    this.#releaseLock();
    this.key = Guid.create();
    this.#lockKey();
    if (!(await this.write())) return;
    // If nobody has gone on with it, the same map would be there twice.
    const kept = await readTexts(browser, key);
    if (kept.every((text) => text.includes(this.#mark))) await removeTexts(browser, key);
  }

  /** To call after every change of the map. */
  noteChange(): void {
    this.#changes++;
    this.#writeSoon();
  }

  /** Keeps text that is still being typed, since the browser may be closed before the text is on the map. */
  keepTyped(typed: Handover['typed']): void {
    if (typed?.text === this.typed?.text) return;
    this.typed = typed;
    // Writing a large map blocks typing, so each letter restarts the timer, unless there are other changes to write.
    if (this.#changes === this.#writtenChanges) this.#delayedWrite.cancel();
    this.#writeSoon();
  }

  #writeSoon(): void {
    this.#delayedWrite.schedule(Math.min(DELAY + this.map.topics.length, MAX_DELAY));
  }

  /** The map may be in both stores, so the text begins with the time: the newer one counts. */
  get #text(): string {
    const record = mapRecord(this.map);
    addTyped(record, this.typed);
    return `${Date.now()} ${this.#mark} ${toJsonText(mapSchema, record)}`;
  }

  /** Returns whether the map would survive if the page were closed now. */
  async write(): Promise<boolean> {
    this.#delayedWrite.cancel();
    const changes = this.#changes;
    const text = this.#text;
    try {
      if (!this.browser.disk) return this.#store(text);
      await this.browser.disk.change(new Map([[newMapStorageName(this.key), text]]), []);
      this.#writtenChanges = changes;
      // What a hidden page has stored there is out of date, but may have a later time if the clock was set back.
      if (changes === this.#changes) this.browser.storage?.removeItem(newMapStorageName(this.key));
      return true;
    } catch {
      return this.#store(text);
    }
  }

  /** False when there is no space for it. */
  #store(text: string): boolean {
    try {
      this.browser.storage?.setItem(newMapStorageName(this.key), text);
      return this.browser.storage !== undefined;
    } catch {
      return false;
    }
  }

  /** Keeps nothing more. What the browser has stays there. */
  close(): void {
    this.#delayedWrite.close();
    this.#releaseLock();
  }

  /** To call when the service has the map, or when it was discarded. */
  async forget(): Promise<void> {
    this.close();
    await removeTexts(this.browser, this.key);
  }
}

/** Whether another tab has the map open, and goes on keeping it under this key. */
export async function isOpenElsewhere({ locks }: Pick<Browser, 'locks'>, key: string): Promise<boolean> {
  const { held = [] } = (await locks?.query()) ?? {};
  return held.some(({ name }) => name === newMapStorageName(key));
}

/** Texts of earlier versions have no time. */
const timeOf = (text: string) => Number.parseInt(text, 10) || 0;

type Stores = Pick<Browser, 'disk' | 'storage'>;

/** What both stores have under the key, the latest first. */
async function readTexts({ disk, storage }: Stores, key: string): Promise<string[]> {
  const name = newMapStorageName(key);
  const texts = [(await disk?.read(name))?.get(name) ?? '', storage?.getItem(name) ?? ''];
  return texts.sort((a, b) => timeOf(b) - timeOf(a)).filter(Boolean);
}

async function removeTexts({ disk, storage }: Stores, key: string): Promise<void> {
  storage?.removeItem(newMapStorageName(key));
  await disk?.change(new Map(), [newMapStorageName(key)]).catch(() => {});
}

/** What an earlier page has kept under the key. */
export async function readKeptMap(browser: Stores, key: string): Promise<MapRecord | undefined> {
  const [text] = await readTexts(browser, key);
  try {
    return text ? fromJsonText(mapSchema, text.slice(text.indexOf('{'))) : undefined;
  } catch (error) {
    console.error('A map that was kept in this browser cannot be read:', error);
    return undefined;
  }
}
