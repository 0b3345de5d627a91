/** A map that the service has not got yet. This browser keeps it until then, since the page may go at any moment. */
import { GuidD } from '../../foundation/guid.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { getDB } from '../../model/live/storage/saveMap.ts';
import { type DMapDocument, mapSchema } from '../../model/records/mapDocument.ts';
import { fromJsonText, toJsonText } from '../../model/records/schema.ts';
import { type Browser, nameOfNew } from './sharing/browser.ts';
import { Soon } from './sharing/soon.ts';

/** In milliseconds; large maps take longer to be written. */
const PAUSE = 400;
const LONGEST_PAUSE = 3000;

export class NewMap {
  /** It has come from a file, and nobody has asked to save it. */
  isDraft = false;
  /** Why the service could not be given the map: there is no connection, or no room on its disk. */
  fault: 'break' | 'lack' | undefined;
  /** The service is going to be asked again. */
  isWaiting = false;
  readonly #soon: Soon;

  constructor(
    private readonly browser: Pick<Browser, 'storage' | 'events'>,
    readonly map: PMapDocument,
    /** All tries to store the map name it: perhaps only the answer was lost. */
    readonly key: GuidD = GuidD.create(),
  ) {
    this.#soon = new Soon(browser.events, () => this.write());
  }

  /** The browser does not have the map as it is now. */
  change(): void {
    this.#soon.in(Math.min(PAUSE + this.map.topics.length, LONGEST_PAUSE));
  }

  /** Answers whether the map would outlive the page. */
  write(): boolean {
    this.#soon.rest();
    try {
      this.browser.storage?.setItem(nameOfNew(this.key), toJsonText(mapSchema, getDB(this.map)));
      return this.browser.storage !== undefined;
    } catch {
      // There is no room for it.
      return false;
    }
  }

  /** The service has the map, or nobody wants it. */
  forget(): void {
    this.#soon.close();
    this.browser.storage?.removeItem(nameOfNew(this.key));
  }
}

/** What an earlier page has kept under the key. */
export function keptMap({ storage }: Pick<Browser, 'storage'>, key: string): DMapDocument | undefined {
  const text = storage?.getItem(nameOfNew(key));
  try {
    return text ? fromJsonText(mapSchema, text) : undefined;
  } catch (error) {
    console.error('A map that was kept in this browser cannot be read:', error);
    return undefined;
  }
}
