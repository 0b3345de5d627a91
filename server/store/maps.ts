import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync } from 'node:fs';
import { mkdir, readdir, readFile, rename, rm, stat, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { readId } from '../ids.ts';
import { Refusal, refusalFor } from '../refusal.ts';
import { fewAtATime, flushFolder, isMissing, replaceFile, statOf } from './files.ts';
import { type FileSummary, type Head, linesOf, readHead, readSummary, recordIn } from './mapLines.ts';
import { type MapText, readMapText } from './mapText.ts';
import { type FileVersion, Remembered } from './remembered.ts';

export interface MapSummary extends FileSummary {
  readonly key: string;
  readonly changed: Date;
  /** Why the file cannot be read just now. */
  readonly fault?: string;
}

/** What is wrong with such a file is found out by whoever opens it. */
const UNREADABLE = { ino: 0, size: 0, mtimeMs: 0, mtime: new Date(0) };

/** Until then a deleted map can be brought back; in milliseconds. */
const KEPT = 30 * 86_400_000;

/** The stored maps: one folder each, named by the map's key. */
export class MapStore {
  readonly #summaries = new Remembered((key) => readSummary(this.fileOf(key)));

  constructor(private readonly folder: string) {}

  folderOf(key: string): string {
    const id = readId(key);
    if (!id) throw new Error(`"${key}" is no map key`);
    return join(this.folder, id);
  }

  /** Stores a new map, under the first of the wanted keys that is free. */
  async create(map: MapText, wanted: readonly string[] = []): Promise<string> {
    const key = wanted.find((key) => !existsSync(this.folderOf(key))) ?? randomUUID();
    const folder = this.folderOf(key);
    mkdirSync(folder);
    try {
      await this.replace(key, map);
    } catch (error) {
      await rm(folder, { recursive: true, force: true });
      throw error;
    }
    await flushFolder(this.folder);
    return key;
  }

  async replace(key: string, map: MapText): Promise<void> {
    await replaceFile(this.fileOf(key), linesOf(map));
  }

  /** Stores the map under another name. That is no work on it, so the time of its last change stays. */
  async rename(key: string, map: MapText): Promise<void> {
    const { atime, mtime } = await stat(this.fileOf(key));
    await this.replace(key, map);
    await utimes(this.fileOf(key), atime, mtime);
  }

  /** Whether the map is stored, and not deleted. */
  isThere(key: string): boolean {
    return existsSync(this.fileOf(key));
  }

  /** The map's record as JSON text. */
  async read(key: string): Promise<string | undefined> {
    if (!readId(key)) return undefined;
    try {
      return recordIn(await readFile(this.fileOf(key), 'utf8'));
    } catch (error) {
      if (isMissing(error)) return undefined;
      throw error;
    }
  }

  /** All that the map's file holds; nothing when it is missing, or any of it is damaged. */
  async readWhole(key: string): Promise<MapText | undefined> {
    try {
      const [head, record] = await Promise.all([this.head(key), this.read(key)]);
      return head && record ? { ...head, ...readMapText(record, () => head.name) } : undefined;
    } catch (error) {
      if (error instanceof Refusal) return undefined;
      throw error;
    }
  }

  async isDamaged(key: string): Promise<boolean> {
    return existsSync(this.fileOf(key)) && !(await this.readWhole(key));
  }

  /** The map's file as it is, if it is there. */
  async file(key: string): Promise<Buffer | undefined> {
    return readId(key) && existsSync(this.fileOf(key)) ? readFile(this.fileOf(key)) : undefined;
  }

  async head(key: string): Promise<Head | undefined> {
    return readId(key) && this.headIn(this.fileOf(key));
  }

  private async headIn(path: string): Promise<Head | undefined> {
    try {
      return await readHead(path);
    } catch (error) {
      if (isMissing(error)) return undefined;
      throw error;
    }
  }

  /** Every stored map with its last change, the latest first. */
  async changes(): Promise<(FileVersion & { readonly changed: Date })[]> {
    const keys = (await readdir(this.folder)).filter(readId);
    const found = await Promise.all(
      keys.map(async (key) => {
        const file = await statOf(this.fileOf(key)).catch(() => UNREADABLE);
        return file
          ? [{ key, changed: file.mtime, version: `${file.ino} ${file.size} ${file.mtimeMs}` }]
          : [];
      }),
    );
    return found.flat().sort((a, b) => b.changed.getTime() - a.changed.getTime());
  }

  async list(): Promise<MapSummary[]> {
    const maps = await this.changes();
    this.#summaries.forgetAllBut(maps);
    const listed = await fewAtATime(maps, async (map) => {
      const { key, changed } = map;
      try {
        return [{ key, changed, ...(await this.#summaries.of(map)) }];
      } catch (error) {
        if (isMissing(error)) return [];
        // Whatever is wrong with a map, the others stay in the list.
        console.error('The file of a map cannot be read:', error);
        const fault = refusalFor(error).message;
        return [{ key, changed, name: '', hasThumbnail: false, isDamaged: false, fault }];
      }
    });
    return listed.flat();
  }

  /** Puts a map back whose file has vanished. One that somebody has deleted stays so. */
  async bringBack(key: string, content: string | Uint8Array): Promise<void> {
    if ((await statOf(this.fileOf(key))) || (await statOf(this.deletedFileOf(key)))) return;
    await mkdir(this.folderOf(key), { recursive: true });
    await replaceFile(this.fileOf(key), content);
  }

  /** Takes the map out of the list. Answers whether it was there. */
  async remove(key: string): Promise<boolean> {
    return this.move(this.fileOf(key), this.deletedFileOf(key));
  }

  /** Brings a deleted map back. */
  async restore(key: string): Promise<boolean> {
    return this.move(this.deletedFileOf(key), this.fileOf(key));
  }

  private async move(from: string, to: string): Promise<boolean> {
    try {
      await rename(from, to);
      return true;
    } catch (error) {
      if (isMissing(error)) return false;
      throw error;
    }
  }

  /** The name of a map that can be brought back. */
  async deletedName(key: string): Promise<string | undefined> {
    if (!readId(key) || !existsSync(this.deletedFileOf(key))) return undefined;
    return (await this.headIn(this.deletedFileOf(key)).catch(() => undefined))?.name ?? '';
  }

  /** Forgets what was deleted long ago. A folder's time is that of the last change in it. */
  async clear(): Promise<void> {
    for (const key of await readdir(this.folder)) {
      if (!readId(key) || !existsSync(this.deletedFileOf(key))) continue;
      const { mtimeMs } = await stat(this.folderOf(key));
      if (Date.now() - mtimeMs > KEPT) await rm(this.folderOf(key), { recursive: true, force: true });
    }
  }

  fileOf(key: string): string {
    return join(this.folderOf(key), 'map.jsonl');
  }

  private deletedFileOf(key: string): string {
    return join(this.folderOf(key), 'deleted.jsonl');
  }
}
