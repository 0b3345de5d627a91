/**
 * A room on the disk: everything that people have written there, and the map with which it began. Whatever becomes of the stored
 * map, these two files together have everything.
 */
import { constants } from 'node:fs';
import { open, rename, rm } from 'node:fs/promises';
import { nameBeside, replaceFile, statOf, versionOf } from '../store/files.ts';
import { linesOf, readStoredMap } from '../store/mapLines.ts';
import type { MapStore } from '../store/maps.ts';
import { includesRoom, type MapText, savedRooms } from '../store/mapText.ts';
import { bytesOf, framed, MAX_BYTES_WITHOUT_VALUES, type StoredRoom } from '../store/roomUpdates.ts';
import type { Versions } from './remains.ts';

/** Without `O_CREAT`: a new file would lack the ids at its beginning. */
const AT_ITS_END = constants.O_WRONLY | constants.O_APPEND;

type Name = keyof Versions;

export class RoomFile {
  readonly #paths: Readonly<Record<Name, string>>;
  /** The files as they were last written here. Any other file was put there by somebody, and is kept beside the new one. */
  readonly #versions: Versions;
  /** An update could not be added, and later ones build on it: the file has to be written anew. */
  #isBehind = false;
  /** The version of the stored map's file when it was last found to be right. */
  #rightVersion: string | undefined;
  /** Whether another map, or an old copy, lay in the place of the stored one, and was replaced. */
  hasSetCopyAside = false;

  /**
   * `firstMap` is the map with which the room began. Without versions the room is new, and no file that lies there is its own.
   */
  constructor(
    private readonly maps: MapStore,
    private readonly key: string,
    private readonly firstMap: MapText,
    versions: Versions = {},
  ) {
    this.#paths = { values: maps.valuesPath(key), beginning: maps.beginningPath(key) };
    this.#versions = { ...versions };
  }

  /**
   * Checks the stored map. While people work on it, somebody may have removed or damaged its file, or put another map or an old
   * copy there. Then the map with which the room began replaces it, as the room has all later changes. Returns whether another
   * map was replaced.
   */
  async checkStoredMap(): Promise<boolean> {
    const version = await this.maps.versionOf(this.key);
    if (version !== undefined && version === this.#rightVersion) return false;
    const map = await readStoredMap(this.maps.mapPath(this.key));
    const isOwn = map && (map.key === undefined || [this.key, this.firstMap.key].includes(map.key));
    const wanted = [await this.maps.lastSavedRoom(this.key), savedRooms(this.firstMap).at(-1)];
    const isRight = isOwn && wanted.every((room) => includesRoom(savedRooms(map), room));
    if (!isRight) await this.maps.repair(this.key, this.firstMap);
    this.#rightVersion = await this.maps.versionOf(this.key);
    const isSetAside = !isRight && map !== undefined;
    this.hasSetCopyAside ||= isSetAside;
    return isSetAside;
  }

  /** Whether the disk has all that was added. */
  async hasAll(): Promise<boolean> {
    const { values } = this.#versions;
    return !this.#isBehind && values !== undefined && values === (await this.#versionOf('values'));
  }

  /** Whether the disk has all that was added, and nobody has removed or replaced either file. */
  async isWhole(): Promise<boolean> {
    return (await this.hasAll()) && this.#versions.beginning === (await this.#versionOf('beginning'));
  }

  /** Whether somebody has put any of the map's files there by hand. */
  async isReplacedByHand(): Promise<boolean> {
    const isForeign = await Promise.all([
      this.maps.isReplacedByHand(this.key),
      this.#isForeign('values'),
      this.#isForeign('beginning'),
    ]);
    return isForeign.includes(true);
  }

  /** Writes the whole room anew, as short as possible. */
  async replace(room: StoredRoom): Promise<void> {
    const content = bytesOf(this.key, room);
    if (content.length > MAX_BYTES_WITHOUT_VALUES) await this.keepBeginning();
    // The beginning of an earlier room would be taken for this room's.
    else await this.#removeFile('beginning');
    await this.#writeFile('values', content);
    this.#isBehind = false;
  }

  /** Appends updates, if the file is whole. If that fails, the file must be written anew: later updates build on these. */
  async add(updates: readonly Uint8Array[]): Promise<void> {
    // Not even this can be found out while the disk fails.
    const hadAll = await this.hasAll().catch(() => false);
    this.#isBehind = true;
    await this.keepBeginning();
    if (!hadAll) throw new Error('The file is not whole.');
    await this.#append(Buffer.concat(updates.map(framed)));
    this.#isBehind = false;
  }

  async #append(content: Uint8Array): Promise<void> {
    const file = await open(this.#paths.values, AT_ITS_END);
    try {
      const { size } = await file.stat();
      await file.appendFile(content).catch(async (error: unknown) => {
        // On a full disk, a part of it may have been written.
        await file.truncate(size);
        throw error;
      });
      // Browsers forget what the room has confirmed, so a power cut must not take it.
      await file.datasync();
    } finally {
      await file.close();
      // Only after closing: some disks set the file's time then.
      this.#versions.values = await this.#versionOf('values');
    }
  }

  /** The record of the map with which the room began. */
  get beginning(): string {
    return this.firstMap.record;
  }

  /** To be called before another map takes the place of the stored one. */
  async keepBeginning(): Promise<void> {
    const { beginning } = this.#versions;
    if (beginning !== undefined && beginning === (await this.#versionOf('beginning'))) return;
    await this.#writeFile('beginning', linesOf({ ...this.firstMap, key: this.key }));
  }

  /** The values go last: the beginning without them would mean that they were lost. */
  async remove(): Promise<void> {
    await rm(this.maps.leftPicturePath(this.key), { force: true });
    await this.#removeFile('beginning');
    await this.#removeFile('values');
  }

  async #versionOf(name: Name): Promise<string | undefined> {
    const file = await statOf(this.#paths[name]);
    return file && versionOf(file);
  }

  async #isForeign(name: Name): Promise<boolean> {
    const file = await statOf(this.#paths[name]);
    if (!file || versionOf(file) === this.#versions[name]) return false;
    return name === 'beginning' || file.size > MAX_BYTES_WITHOUT_VALUES;
  }

  async #writeFile(name: Name, content: string | Uint8Array): Promise<void> {
    await replaceFile(this.#paths[name], content, { keepsOld: await this.#isForeign(name) });
    this.#versions[name] = await this.#versionOf(name);
  }

  async #removeFile(name: Name): Promise<void> {
    const path = this.#paths[name];
    if (await this.#isForeign(name)) await rename(path, nameBeside(path));
    else await rm(path, { force: true });
    delete this.#versions[name];
  }
}
