import { createHash, randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, type Stats, statSync } from 'node:fs';
import { mkdir, readdir, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { SavedRoom } from '../../src/sharing/transport/knowledge.ts';
import { readId } from '../ids.ts';
import { Refusal, refusalFor } from '../refusal.ts';
import { FileCache, type FileVersion } from './fileCache.ts';
import {
  flushFolder,
  ifWritable,
  isMissing,
  mapInParallel,
  moveFile,
  readOrNothing,
  replaceFile,
  statOf,
  versionOf,
} from './files.ts';
import { forgetStored, type LastStored, noteStored, readLastStored } from './lastStored.ts';
import { type FileSummary, type Head, linesOf, readHead, readStoredMap, readSummary } from './mapLines.ts';
import { isFileOf, type MapText, savedRooms } from './mapText.ts';
import { MAX_BYTES_WITHOUT_VALUES } from './roomUpdates.ts';

export interface MapSummary extends FileSummary {
  readonly key: string;
  readonly changed: Date;
  /** Why the file cannot be read just now. */
  readonly fault?: string;
}

/** For a file whose state can't be read: whoever opens the map gets the reason. */
const UNREADABLE = { ino: 0, size: 0, mtimeMs: 0, mtime: new Date(0) };

const NOTHING_READABLE: FileSummary = { name: '', hasThumbnail: false, isDamaged: true };

function unlessMissing(error: unknown): undefined {
  if (!isMissing(error)) throw error;
}

interface Known extends LastStored {
  /** Not known after a restart. */
  readonly version?: string | undefined;
}

const hashOf = ({ record }: MapText) => createHash('sha1').update(record).digest('base64');

/** The stored maps: one folder each, named by the map's key. */
export class MapStore {
  readonly #summaries = new FileCache((key) => readSummary(this.mapPath(key)));

  /** The files of maps that were open, as the service last wrote or accepted them. */
  readonly #known = new Map<string, Known>();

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

  /** Stores the map. A damaged file, or one that somebody has put there by hand, is kept beside the new one. */
  async replace(key: string, map: MapText): Promise<void> {
    const there = await readSummary(this.mapPath(key)).catch(unlessMissing);
    const isStrange = there && (there.isDamaged || (!this.#known.has(key) && !isFileOf(key, there)));
    await this.#write(key, map, isStrange || (await this.isReplacedByHand(key)));
  }

  async #write(key: string, map: MapText, keepsOld = false): Promise<void> {
    const atLast = () => forgetStored(this.folderOf(key));
    await replaceFile(this.mapPath(key), linesOf({ ...map, key }), { keepsOld, atLast });
    await this.noteStoredMap(key, map);
  }

  /**
   * Notes that the map's own file holds this map. With `isUnseen`, the file was put there by hand and nobody sees it, so it still
   * counts as replaced by hand.
   */
  async noteStoredMap(key: string, map: MapText, { isUnseen = false } = {}): Promise<void> {
    const last = savedRooms(map).at(-1);
    const known = isUnseen
      ? { hash: '', last }
      : { version: await this.versionOf(key), hash: hashOf(map), last };
    this.#known.set(key, known);
    if (!isUnseen) await noteStored(this.folderOf(key), known);
  }

  async #knownOf(key: string): Promise<Known | undefined> {
    return this.#known.get(key) ?? readLastStored(this.folderOf(key));
  }

  /** The latest room whose changes the map's own file was known to hold. */
  async lastSavedRoom(key: string): Promise<SavedRoom | undefined> {
    return (await this.#knownOf(key))?.last;
  }

  /** Whether somebody has replaced the map's own file by hand since the service last wrote or accepted it. */
  async isReplacedByHand(key: string): Promise<boolean> {
    const known = await this.#knownOf(key);
    const version = known && (await this.versionOf(key));
    if (version === undefined || version === known?.version) return false;
    const map = await readStoredMap(this.mapPath(key));
    return !map || hashOf(map) !== known?.hash;
  }

  /** Stores a message for people who open the map after a restart. */
  async leaveNews(key: string, news: string): Promise<void> {
    await writeFile(this.#newsPath(key), news).catch(() => {});
  }

  async takeNews(key: string): Promise<string | undefined> {
    const news = await readOrNothing(this.#newsPath(key));
    if (news) await ifWritable(rm(this.#newsPath(key)));
    return news?.toString();
  }

  /** Stores the map under another name. That is no work on it, so the time of its last change stays. */
  async rename(key: string, map: MapText): Promise<void> {
    const { atime, mtime } = (await statOf(this.mapPath(key))) ?? { atime: new Date(), mtime: new Date() };
    await this.replace(key, map);
    await utimes(this.mapPath(key), atime, mtime);
    await this.noteStoredMap(key, map);
  }

  /**
   * The files from which the map can be read, the best first: its own, then the one with which its room began. If there is
   * neither, it is the values that people have written in the room. Empty for a deleted map.
   */
  #pathsOf(key: string): string[] {
    if (!readId(key)) return [];
    const own = this.mapPath(key);
    if (!existsSync(own) && existsSync(this.#deletedPath(key))) return [];
    const paths = [own, this.beginningPath(key)].filter((path) => existsSync(path));
    const values = this.valuesPath(key);
    const hasWords = () =>
      (statSync(values, { throwIfNoEntry: false })?.size ?? 0) > MAX_BYTES_WITHOUT_VALUES;
    return paths.length === 0 && hasWords() ? [values] : paths;
  }

  /** Whether the map is stored, and not deleted. */
  isThere(key: string): boolean {
    return this.#pathsOf(key).length > 0;
  }

  /** Returns undefined when the map is missing, or all its files are damaged. */
  async read(key: string): Promise<MapText | undefined> {
    let ofAnother: MapText | undefined;
    for (const path of this.#pathsOf(key)) {
      const map = await readStoredMap(path);
      if (map && isFileOf(key, map)) return map;
      ofAnother ??= map;
    }
    return ofAnother;
  }

  async isDamaged(key: string): Promise<boolean> {
    return this.isThere(key) && !(await this.read(key));
  }

  /** The map's file as it is, if it is there. */
  async readRaw(key: string): Promise<Buffer | undefined> {
    const [path] = this.#pathsOf(key);
    return path === undefined ? undefined : readOrNothing(path);
  }

  /** Throws when all files of the map are damaged. */
  async head(key: string): Promise<Head | undefined> {
    return this.#headIn(key, this.#pathsOf(key));
  }

  async #headIn(key: string, paths: readonly string[]): Promise<Head | undefined> {
    let ofAnother: Head | undefined;
    let fault: Refusal | undefined;
    for (const path of paths) {
      try {
        const head = await readHead(path);
        if (isFileOf(key, head)) return head;
        ofAnother ??= head;
      } catch (error) {
        if (error instanceof Refusal) fault ??= error;
        else unlessMissing(error);
      }
    }
    if (!ofAnother && fault) throw fault;
    return ofAnother;
  }

  /** Every stored map with its last change, the latest first. */
  async byLastChange(): Promise<(FileVersion & { readonly changed: Date })[]> {
    const keys = await this.keys();
    const found = await Promise.all(
      keys.map(async (key) => {
        const file = await this.#lookFor(key).catch(() => UNREADABLE);
        return file ? [{ key, changed: file.mtime, version: versionOf(file) }] : [];
      }),
    );
    return found.flat().sort((a, b) => b.changed.getTime() - a.changed.getTime());
  }

  async #lookFor(key: string): Promise<Stats | undefined> {
    const own = await statOf(this.mapPath(key));
    const [elsewhere] = own ? [] : this.#pathsOf(key);
    return own ?? (elsewhere === undefined ? undefined : statOf(elsewhere));
  }

  async list(): Promise<MapSummary[]> {
    const maps = await this.byLastChange();
    this.#summaries.forgetAllBut(maps);
    const listed = await mapInParallel(maps, async (map) => {
      const { key, changed } = map;
      try {
        const summary = await this.#summaryOf(map);
        return summary ? [{ ...summary, key, changed }] : [];
      } catch (error) {
        // Whatever is wrong with a map, the others stay in the list.
        console.error('The file of a map cannot be read:', error);
        const fault = refusalFor(error).message;
        return [{ key, changed, name: '', hasThumbnail: false, isDamaged: false, fault }];
      }
    });
    return listed.flat();
  }

  async #summaryOf(map: FileVersion): Promise<FileSummary | undefined> {
    const own = await this.#summaries.get(map).catch(unlessMissing);
    if (own && !own.isDamaged && isFileOf(map.key, own)) return own;
    const beginning = await readSummary(this.beginningPath(map.key)).catch(unlessMissing);
    const isBetter = beginning && !beginning.isDamaged && (own?.isDamaged || isFileOf(map.key, beginning));
    return isBetter ? beginning : (own ?? beginning ?? NOTHING_READABLE);
  }

  /** Changes whenever somebody writes the map's own file. */
  async versionOf(key: string): Promise<string | undefined> {
    const file = await statOf(this.mapPath(key));
    return file && versionOf(file);
  }

  /** Stores a map whose file is missing or unusable; an unusable one is kept beside the new one. A deleted map stays deleted. */
  async repair(key: string, map: MapText): Promise<void> {
    const isThere = existsSync(this.mapPath(key));
    if (!isThere && existsSync(this.#deletedPath(key))) return;
    const folder = this.folderOf(key);
    // Not the folders above: if the disk is away, its return would hide what was written in its place.
    if (!existsSync(folder)) await mkdir(folder);
    await this.#write(key, map, isThere);
  }

  /** Takes the map out of the list. Answers whether it was there. */
  async remove(key: string): Promise<boolean> {
    const [path] = this.#pathsOf(key);
    if (path === undefined) return false;
    if (path !== this.valuesPath(key)) return moveFile(path, this.#deletedPath(key));
    // Only the room's values are left of the map. They stay, and an empty file marks the map as deleted.
    await writeFile(this.#deletedPath(key), '');
    return true;
  }

  /** Brings a deleted map back, unless it is there. */
  async restore(key: string): Promise<boolean> {
    const path = this.mapPath(key);
    const isBack = !existsSync(path) && (await moveFile(this.#deletedPath(key), path));
    // Else a power cut soon after would delete it again.
    if (isBack) await flushFolder(this.folderOf(key));
    return isBack;
  }

  /** The name of a map that can be brought back. */
  async deletedName(key: string): Promise<string | undefined> {
    if (!readId(key) || !existsSync(this.#deletedPath(key))) return undefined;
    const paths = [this.#deletedPath(key), this.beginningPath(key)];
    return (await this.#headIn(key, paths).catch(() => undefined))?.name ?? '';
  }

  /** The keys of all maps that have a folder, also of deleted ones. */
  async keys(): Promise<string[]> {
    return (await readdir(this.folder)).filter(readId);
  }

  /** Every file of every map. */
  async allPaths(): Promise<string[]> {
    const found = await readdir(this.folder, { recursive: true, withFileTypes: true });
    return found.filter((file) => file.isFile()).map(({ parentPath, name }) => join(parentPath, name));
  }

  /** Removes a map that was deleted before `longAgo`. A folder's time is that of the last change in it. */
  async forgetDeleted(key: string, longAgo: number): Promise<void> {
    if (!existsSync(this.#deletedPath(key)) || this.isThere(key)) return;
    const { mtimeMs } = await stat(this.folderOf(key));
    if (mtimeMs < longAgo) await rm(this.folderOf(key), { recursive: true, force: true });
  }

  mapPath(key: string): string {
    return join(this.folderOf(key), 'map.jsonl');
  }

  /** The map with which its room began. Together with the room's values it has everything, whatever becomes of the stored map. */
  beginningPath(key: string): string {
    return join(this.folderOf(key), 'room.jsonl');
  }

  /** What people have written in the room. */
  valuesPath(key: string): string {
    return join(this.folderOf(key), 'room.values');
  }

  /** A small picture of the map as somebody has left it without saving. */
  leftPicturePath(key: string): string {
    return join(this.folderOf(key), 'left.jpg');
  }

  /** When that picture was drawn. Undefined if there is none, or the map was stored since. */
  async whenLeft(key: string): Promise<Date | undefined> {
    const [left, stored] = await Promise.all([this.leftPicturePath(key), this.mapPath(key)].map(statOf));
    return left && left.mtimeMs > (stored?.mtimeMs ?? 0) ? left.mtime : undefined;
  }

  /** The latest picture of the map; undefined if there is none. */
  async picture(key: string): Promise<Buffer | undefined> {
    const head = await this.head(key);
    if (head && (await this.whenLeft(key))) return readOrNothing(this.leftPicturePath(key));
    return head?.thumb64 ? Buffer.from(head.thumb64, 'base64') : undefined;
  }

  #newsPath(key: string): string {
    return join(this.folderOf(key), 'news.txt');
  }

  #deletedPath(key: string): string {
    return join(this.folderOf(key), 'deleted.jsonl');
  }
}
