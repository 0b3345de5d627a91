import { randomUUID } from 'node:crypto';
import { createReadStream, existsSync, mkdirSync } from 'node:fs';
import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { readId } from '../ids.ts';
import { flushFolder, isMissing, replaceFile } from './files.ts';
import type { MapText } from './mapText.ts';

export interface MapSummary {
  key: string;
  name: string;
  changed: Date;
  hasThumbnail: boolean;
}

type Head = Pick<MapText, 'name' | 'thumb64' | 'shared'>;

/** The record in the text of a map's file. */
export const recordOf = (text: string): string => text.slice(text.indexOf('\n') + 1).trimEnd();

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

  async replace(key: string, { name, thumb64, shared, record }: MapText): Promise<void> {
    const head: Head = { name, thumb64, shared };
    await replaceFile(this.fileOf(key), `${JSON.stringify(head)}\n${record}\n`);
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

  async head(key: string): Promise<Head | undefined> {
    if (!readId(key)) return undefined;
    const stream = createReadStream(this.fileOf(key), 'utf8');
    try {
      for await (const line of createInterface({ input: stream })) return JSON.parse(line) as Head;
    } catch (error) {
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
    const found = await Promise.all(
      maps.map(async (map) => {
        // One unreadable map must not hide the others.
        const head = await this.head(map.key).catch(() => undefined);
        return head ? [{ ...map, name: head.name, hasThumbnail: head.thumb64 !== '' }] : [];
      }),
    );
    return found.flat();
  }

  fileOf(key: string): string {
    return join(this.folderOf(key), 'map.jsonl');
  }
}
