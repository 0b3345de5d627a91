// A room on the disk: everything that people have written there, and the map with which it began. Whatever becomes of the
// stored map, these two files together have everything.
import { constants } from 'node:fs';
import { open, rename, rm } from 'node:fs/promises';
import { nameBeside, replaceFile, statOf, versionOf } from '../store/files.ts';
import { linesOf, readMapFile } from '../store/mapLines.ts';
import type { MapStore } from '../store/maps.ts';
import { holds, type MapText, savedRooms } from '../store/mapText.ts';
import type { Versions } from './remains.ts';
import { bytesOf, EMPTY, framed, type StoredRoom } from './updates.ts';

/** Never makes a file: that would begin without the id. */
const AT_ITS_END = constants.O_WRONLY | constants.O_APPEND;

type Name = keyof Versions;

export class RoomFile {
  readonly #paths: Readonly<Record<Name, string>>;
  /** The files as they were left here. Whatever else lies there has come from elsewhere, and is kept beside them. */
  readonly #versions: Versions;
  /** An update could not be added, and what comes later builds on it. */
  #isBehind = false;
  /** The file of the stored map as it was when that was right. */
  #rightVersion: string | undefined;
  /** Another map, or an old copy, lay in the place of the stored one. */
  hasOverruled = false;

  /** `begun` is the map with which the room began. Without versions it is a new room, whatever lies there. */
  constructor(
    private readonly maps: MapStore,
    private readonly key: string,
    private readonly begun: MapText,
    versions: Versions = {},
  ) {
    this.#paths = { values: maps.valuesOf(key), beginning: maps.beginningOf(key) };
    this.#versions = { ...versions };
  }

  /**
   * Somebody may have removed the stored map, or its whole folder, while people work on it; or damaged it, or put another
   * one or an old copy there. The map with which the room began takes its place then: the room has all the rest. Answers
   * whether it has overruled another map.
   */
  async keepMap(): Promise<boolean> {
    const version = await this.maps.versionOf(this.key);
    if (version !== undefined && version === this.#rightVersion) return false;
    const map = await readMapFile(this.maps.fileOf(this.key));
    const isOwn = map && (map.key === undefined || [this.key, this.begun.key].includes(map.key));
    const wanted = [await this.maps.lastKnown(this.key), savedRooms(this.begun).at(-1)];
    const isRight = isOwn && wanted.every((room) => holds(savedRooms(map), room));
    if (!isRight) await this.maps.putRight(this.key, this.begun);
    this.#rightVersion = await this.maps.versionOf(this.key);
    const isOverruled = !isRight && map !== undefined;
    this.hasOverruled ||= isOverruled;
    return isOverruled;
  }

  /** Whether the disk has all that was added. */
  async hasAll(): Promise<boolean> {
    const { values } = this.#versions;
    return !this.#isBehind && values !== undefined && values === (await this.#versionOf('values'));
  }

  /** Whether it has all that was added, and nobody has removed anything or put it there by hand. */
  async isWhole(): Promise<boolean> {
    return (await this.hasAll()) && this.#versions.beginning === (await this.#versionOf('beginning'));
  }

  /** Whether somebody has put any of the map's files there by hand. */
  async isForeign(): Promise<boolean> {
    const isForeign = await Promise.all([
      this.maps.isForeign(this.key),
      this.#isForeign('values'),
      this.#isForeign('beginning'),
    ]);
    return isForeign.includes(true);
  }

  /** Writes everything anew, in as little room as it takes. */
  async replace(room: StoredRoom): Promise<void> {
    const content = bytesOf(this.key, room);
    if (content.length > EMPTY) await this.keepBeginning();
    // That of an earlier room would be taken for this one's.
    else await this.#remove('beginning');
    await this.#write('values', content);
    this.#isBehind = false;
  }

  /** Only to a whole file. When it fails, the file has to be written anew: what comes later builds on this. */
  async add(update: Uint8Array): Promise<void> {
    const hadAll = await this.hasAll();
    this.#isBehind = true;
    await this.keepBeginning();
    if (!hadAll) throw new Error('The file is not whole.');
    await this.#append(framed(update));
    this.#isBehind = false;
  }

  async #append(content: Uint8Array): Promise<void> {
    const file = await open(this.#paths.values, AT_ITS_END);
    try {
      const { size } = await file.stat();
      await file.appendFile(content).catch(async (error: unknown) => {
        // A full disk takes a part of it.
        await file.truncate(size);
        throw error;
      });
    } finally {
      await file.close();
      // Not before: some disks note the time only then.
      this.#versions.values = await this.#versionOf('values');
    }
  }

  /** The record of the map with which the room began. */
  get beginning(): string {
    return this.begun.record;
  }

  /** To be called before another map takes the place of the stored one. */
  async keepBeginning(): Promise<void> {
    const { beginning } = this.#versions;
    if (beginning !== undefined && beginning === (await this.#versionOf('beginning'))) return;
    await this.#write('beginning', linesOf({ ...this.begun, key: this.key }));
  }

  /** The values go last: without them, the other file would tell that they were lost. */
  async remove(): Promise<void> {
    await this.#remove('beginning');
    await this.#remove('values');
  }

  async #versionOf(name: Name): Promise<string | undefined> {
    const file = await statOf(this.#paths[name]);
    return file && versionOf(file);
  }

  async #isForeign(name: Name): Promise<boolean> {
    const file = await statOf(this.#paths[name]);
    if (!file || versionOf(file) === this.#versions[name]) return false;
    return name === 'beginning' || file.size > EMPTY;
  }

  async #write(name: Name, content: string | Uint8Array): Promise<void> {
    await replaceFile(this.#paths[name], content, { keepsOld: await this.#isForeign(name) });
    this.#versions[name] = await this.#versionOf(name);
  }

  async #remove(name: Name): Promise<void> {
    const path = this.#paths[name];
    if (await this.#isForeign(name)) await rename(path, nameBeside(path));
    else await rm(path, { force: true });
    delete this.#versions[name];
  }
}
