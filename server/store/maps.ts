import { randomUUID } from 'node:crypto';
import { createReadStream, existsSync, mkdirSync } from 'node:fs';
import { open, readdir, readFile, rename, rm, stat, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { readId } from '../ids.ts';
import { Refusal } from '../refusal.ts';
import { flushFolder, isMissing, replaceFile } from './files.ts';
import { type MapText, parseObject, readMapText } from './mapText.ts';

export interface MapSummary {
  key: string;
  /** Empty when the file does not tell it any more. */
  name: string;
  changed: Date;
  hasThumbnail: boolean;
  /** It cannot be opened, but somebody may still get something out of its file. */
  isDamaged: boolean;
}

type Head = Omit<MapText, 'record'>;

/** Until then a deleted map can be brought back; in milliseconds. */
const KEPT = 30 * 86_400_000;

const damaged = () => new Refusal(422, 'The file of this map is damaged.');

function readHead(line: string): Head {
  const head = parseObject(line);
  if (typeof head.name !== 'string') throw damaged();
  return head as unknown as Head;
}

/** With this every whole file ends. */
const END = '}\n';

/** The record in the text of a map's file. */
export function recordOf(text: string): string {
  const record = text.slice(text.indexOf('\n') + 1);
  if (!record.endsWith(END)) throw damaged();
  return record.trimEnd();
}

/**
 * The stored maps: one folder each, named by the map's key. Its file has two lines of JSON:
 * what a list shows of the map, then the map. So both change at one stroke, and a list reads no whole map.
 */
export class MapStore {
  constructor(private readonly folder: string) {}

  folderOf(key: string): string {
    const id = readId(key);
    if (!id) throw new Error(`"${key}" is no map key`);
    return join(this.folder, id);
  }

  /** Stores a new map, under the wanted key when that is free. */
  async create(map: MapText, wanted?: string): Promise<string> {
    const key = wanted && !existsSync(this.folderOf(wanted)) ? wanted : randomUUID();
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

  async replace(key: string, { record, ...head }: MapText): Promise<void> {
    await replaceFile(this.fileOf(key), `${JSON.stringify(head)}\n${record}\n`);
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
      return recordOf(await readFile(this.fileOf(key), 'utf8'));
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
    } catch {
      return undefined;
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

  private async headIn(file: string): Promise<Head | undefined> {
    const stream = createReadStream(file, 'utf8');
    try {
      for await (const line of createInterface({ input: stream })) return readHead(line);
      throw damaged();
    } catch (error) {
      if (error instanceof Refusal) throw damaged();
      if (!isMissing(error)) throw error;
    } finally {
      stream.destroy();
    }
    return undefined;
  }

  /** Every stored map with its last change, the latest first. */
  async changes(): Promise<{ key: string; changed: Date }[]> {
    const keys = await readdir(this.folder);
    const found = await Promise.all(
      keys.map(async (key) => {
        const file = readId(key) && (await stat(this.fileOf(key)).catch(() => undefined));
        return file ? [{ key, changed: file.mtime }] : [];
      }),
    );
    return found.flat().sort((a, b) => b.changed.getTime() - a.changed.getTime());
  }

  async list(): Promise<MapSummary[]> {
    const maps = await this.changes();
    return Promise.all(
      maps.map(async (map) => {
        const head = await this.head(map.key).catch(() => undefined);
        // However damaged a map is, the others stay in the list.
        const isDamaged = !head || !(await this.isWhole(map.key).catch(() => false));
        const name = head?.name ?? (await this.nameLeft(map.key).catch(() => ''));
        return { ...map, name, hasThumbnail: Boolean(head?.thumb64), isDamaged };
      }),
    );
  }

  /** The name in a file that was cut soon after it. */
  private async nameLeft(key: string): Promise<string> {
    const text = await readFile(this.fileOf(key), 'utf8');
    const [, name = '""'] = /^\{"name":("(?:[^"\\]|\\.)*")/.exec(text) ?? [];
    return String(JSON.parse(name));
  }

  /** Whether the file ends as it should. Most damaged ones were cut, or hold nothing but zeros. */
  private async isWhole(key: string): Promise<boolean> {
    const file = await open(this.fileOf(key), 'r');
    try {
      const { size } = await file.stat();
      const { buffer } = await file.read(Buffer.alloc(2), 0, 2, Math.max(0, size - 2));
      return buffer.toString() === END;
    } finally {
      await file.close();
    }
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
