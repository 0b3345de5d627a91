/** A map that the service has not got yet. This browser keeps it until then, since the page may go at any moment. */
import { GuidD } from '../../foundation/guid.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { getDB } from '../../model/live/storage/saveMap.ts';
import { type DMapDocument, mapSchema } from '../../model/records/mapDocument.ts';
import { fromJsonText, toJsonText } from '../../model/records/schema.ts';
import type { Handover } from './handover.ts';
import { type Browser, nameOfNew } from './sharing/browser.ts';
import { Soon } from './sharing/soon.ts';

/** In milliseconds; large maps take longer to be written. */
const PAUSE = 400;
const LONGEST_PAUSE = 1500;

export class NewMap {
  /** It has come from a file, and nobody has asked to save it. */
  isDraft = false;
  /** Why the service could not be given the map: there is no connection, or no room on its disk. */
  fault: 'break' | 'lack' | undefined;
  /** The service is going to be asked again. */
  isWaiting = false;
  readonly #soon: Soon;
  /** How often the map has changed, and how often before it was written into the browser's database. */
  #changes = 0;
  #changesOnDisk = 0;
  /** What stands in the text box, and not on the map yet. */
  typed: Handover['typed'];

  constructor(
    private readonly browser: Pick<Browser, 'disk' | 'storage' | 'events'>,
    readonly map: PMapDocument,
    /** All tries to store the map name it: perhaps only the answer was lost. */
    readonly key: GuidD = GuidD.create(),
  ) {
    this.#soon = new Soon(browser.events, {
      write: () => void this.write(),
      writeAtOnce: () => {
        if (this.#changes > this.#changesOnDisk) this.#store(this.#text);
      },
    });
  }

  /** The browser does not have the map as it is now. */
  change(): void {
    this.#changes++;
    this.#writeSoon();
  }

  /** The browser may end before the text box closes. */
  keepTyped(typed: Handover['typed']): void {
    if (typed?.text === this.typed?.text) return;
    this.typed = typed;
    // To write a large map would hold up the hands: it waits until they rest, unless there are other changes.
    if (this.#changes === this.#changesOnDisk) this.#soon.rest();
    this.#writeSoon();
  }

  #writeSoon(): void {
    this.#soon.in(Math.min(PAUSE + this.map.topics.length, LONGEST_PAUSE));
  }

  /** It may stand in both stores: the time tells which is newer. */
  get #text(): string {
    const record = getDB(this.map);
    if (this.typed) {
      const { item, text } = this.typed;
      const topic = record.topics.find(({ guid }) => guid === item.guID);
      if (topic) topic.text = text;
      const line = record.relationships.find(({ guid }) => guid === item.guID);
      if (line) line.textNode = { ...line.textNode, text };
    }
    return `${Date.now()} ${toJsonText(mapSchema, record)}`;
  }

  /** Answers whether the map would outlive the page. */
  async write(): Promise<boolean> {
    this.#soon.rest();
    const changes = this.#changes;
    const text = this.#text;
    try {
      if (!this.browser.disk) return this.#store(text);
      await this.browser.disk.change(new Map([[nameOfNew(this.key), text]]), []);
      this.#changesOnDisk = changes;
      return true;
    } catch {
      return this.#store(text);
    }
  }

  /** False when there is no room for it. */
  #store(text: string): boolean {
    try {
      this.browser.storage?.setItem(nameOfNew(this.key), text);
      return this.browser.storage !== undefined;
    } catch {
      return false;
    }
  }

  /** The service has the map, or nobody wants it. */
  async forget(): Promise<void> {
    this.#soon.close();
    this.browser.storage?.removeItem(nameOfNew(this.key));
    await this.browser.disk?.change(new Map(), [nameOfNew(this.key)]).catch(() => {});
  }
}

/** Earlier versions have told no time. */
const timeOf = (text: string) => Number.parseInt(text, 10) || 0;

/** What an earlier page has kept under the key. */
export async function keptMap(
  { disk, storage }: Pick<Browser, 'disk' | 'storage'>,
  key: string,
): Promise<DMapDocument | undefined> {
  const name = nameOfNew(key);
  const texts = [(await disk?.read(name))?.get(name) ?? '', storage?.getItem(name) ?? ''];
  const [text = ''] = texts.sort((a, b) => timeOf(b) - timeOf(a)).filter(Boolean);
  try {
    return text ? fromJsonText(mapSchema, text.slice(text.indexOf('{'))) : undefined;
  } catch (error) {
    console.error('A map that was kept in this browser cannot be read:', error);
    return undefined;
  }
}
