/**
 * Pages that don't share maps have a map to themselves while it is open. Such a window is known by the instance id under which it
 * opened the map.
 */
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { diskFault } from '../refusal.ts';
import { isMissing, replaceFile } from './files.ts';

/** A window that has been silent for so long may be replaced by another. */
const SILENCE = 3 * 60_000;

interface Holder {
  id: string;
  /** When it last gave a sign of life, in epoch milliseconds; 0 once it has closed the map. */
  seen: number;
}

/** Calls about one map must take turns, since each reads who holds the map and then acts on it. */
export class Windows {
  /** By map, the holders that could not be written because the disk is full or read-only. */
  readonly #unwritten = new Map<string, Holder>();

  constructor(private readonly folderOf: (key: string) => string) {}

  /** Gives the map to this window: the one that had it can no longer save. Also called as a sign of life. */
  async hold(key: string, id: string): Promise<void> {
    await this.#write(key, { id, seen: Date.now() });
  }

  async isHeld(key: string): Promise<boolean> {
    const holder = await this.#holder(key);
    // A sign of life from the future tells that the clock was set back.
    return holder !== undefined && Math.abs(Date.now() - holder.seen) < SILENCE;
  }

  /** Whether the window may save the map. Also a silent or a closed one may, until another has opened it. */
  async isHolder(key: string, id: string): Promise<boolean> {
    return (await this.#holder(key))?.id === id;
  }

  async close(key: string, id: string): Promise<void> {
    if (await this.isHolder(key, id)) await this.#write(key, { id, seen: 0 });
  }

  /** The map is shared from now on: no window can save it as its own. */
  async release(key: string): Promise<void> {
    try {
      await rm(this.#fileOf(key), { force: true });
      this.#unwritten.delete(key);
    } catch (error) {
      if (!diskFault(error)) throw error;
      this.#unwritten.set(key, { id: '', seen: 0 });
    }
  }

  async #holder(key: string): Promise<Holder | undefined> {
    const unwritten = this.#unwritten.get(key);
    if (unwritten) return unwritten;
    try {
      return JSON.parse(await readFile(this.#fileOf(key), 'utf8')) as Holder;
    } catch (error) {
      // A damaged file must not keep the map shut.
      if (isMissing(error) || error instanceof SyntaxError) return undefined;
      throw error;
    }
  }

  async #write(key: string, holder: Holder): Promise<void> {
    try {
      await replaceFile(this.#fileOf(key), JSON.stringify(holder));
      this.#unwritten.delete(key);
    } catch (error) {
      if (!diskFault(error)) throw error;
      this.#unwritten.set(key, holder);
    }
  }

  #fileOf(key: string): string {
    return join(this.folderOf(key), 'window.json');
  }
}
