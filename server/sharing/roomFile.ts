// A room on the disk: everything that people have written there, and the map with which it began. Whatever becomes of the
// stored map, these two files together have everything.
import { constants } from 'node:fs';
import { open, rename, rm } from 'node:fs/promises';
import { readCutMap } from '../store/cutMap.ts';
import { nameBeside, readOrNothing, replaceFile, statOf } from '../store/files.ts';
import { linesOf, readMapFile } from '../store/mapLines.ts';
import type { MapStore } from '../store/maps.ts';
import { holds, type MapText, savedRooms } from '../store/mapText.ts';
import { bytesOf, EMPTY, type FoundRoom, framed, readRoom, type StoredRoom } from './updates.ts';
import { mapForWords } from './wordsAlone.ts';

/** Never makes a file: that would begin without the id. */
const AT_ITS_END = constants.O_WRONLY | constants.O_APPEND;

/** The three files of a map, as far as they are whole and belong to it. */
export interface Remains {
  readonly map: MapText | undefined;
  readonly beginning: MapText | undefined;
  readonly room: FoundRoom | undefined;
  /** Something that people have written in the room is not there any more. */
  readonly isTorn: boolean;
}

type Name = 'values' | 'beginning';

export class RoomFile {
  readonly #paths: Readonly<Record<Name, string>>;
  /** Bytes of the files as they were left here. Whatever else lies there has come from elsewhere, and is kept beside them. */
  #sizes: { [name in Name]?: number | undefined } = {};
  /** An update could not be added, and what comes later builds on it. */
  #isBehind = false;
  /** The map with which the room began. */
  #begun: MapText | undefined;
  /** The file of the stored map as it was when that was right. */
  #version: string | undefined;
  /** Another map, or an old copy, lay in the place of the stored one. */
  hasOverruled = false;

  constructor(
    private readonly maps: MapStore,
    private readonly key: string,
  ) {
    this.#paths = { values: maps.valuesOf(key), beginning: maps.beginningOf(key) };
  }

  async isThere(): Promise<boolean> {
    return (await statOf(this.#paths.values)) !== undefined;
  }

  async read(): Promise<Remains> {
    const version = await this.maps.versionOf(this.key);
    const [stored, begun, bytes] = await Promise.all([
      readMapFile(this.maps.fileOf(this.key)),
      readMapFile(this.#paths.beginning),
      readOrNothing(this.#paths.values),
    ]);
    const written = bytes && readRoom(bytes);
    const hasWords = (bytes?.length ?? 0) > EMPTY;
    // Earlier versions have not written whose file it is. One of another map is better than none.
    const isOwn = (of: string | undefined) => of === undefined || of === this.key;
    const files = [stored, begun, hasWords ? written : undefined];
    const wanted = files.some((file) => file?.key === this.key)
      ? this.key
      : files.find((file) => file?.key)?.key;
    const own = <T extends { key?: string | undefined }>(file: T | undefined) =>
      file?.key === undefined || file.key === wanted ? file : undefined;
    const room = own(written);
    const maps = [own(stored), own(begun)];
    const hasWhole = maps.some((map) => map && !map.isCut);
    const [map, beginning] = maps.map((map) => (hasWhole && map?.isCut ? undefined : map));
    if (map) await this.maps.know(this.key, map);
    // Otherwise the stored map may be an older one.
    if (map && holds(savedRooms(map), savedRooms(beginning).at(-1))) this.#version = version;
    const size = await this.#sizeOf('beginning');
    if (beginning && isOwn(beginning.key)) this.#sizes.beginning = size;
    if (room?.isWhole && room.id && isOwn(room.key)) this.#sizes.values = bytes?.length;
    // The map with which a room began is there as soon as anybody has written something.
    const isTorn = room ? !room.isWhole : (bytes ?? size) !== undefined;
    if (map || beginning) return { map, beginning, room, isTorn };
    return { map, beginning: await this.#readRest(room), room, isTorn: true };
  }

  /** Of damaged files, too, something may be left. */
  async #readRest(room: FoundRoom | undefined): Promise<MapText | undefined> {
    const ofMap = await readCutMap(this.maps.fileOf(this.key));
    return ofMap ?? (await readCutMap(this.#paths.beginning)) ?? mapForWords(room?.updates ?? []);
  }

  /** From now on it is that of a new room, which begins with this map. */
  begin(map: MapText): void {
    this.#sizes = {};
    this.goOn(map);
  }

  /** It is still that of the room that has been read, which had begun with this map. */
  goOn(map: MapText): void {
    this.#begun = map;
  }

  /** When somebody last wrote a value, if anybody has: opening a map begins a file as well. */
  async changed(): Promise<Date | undefined> {
    const file = await statOf(this.#paths.values).catch(() => undefined);
    return file && file.size > EMPTY ? file.mtime : undefined;
  }

  /**
   * Somebody may have removed the stored map, or its whole folder, while people work on it; or damaged it, or put another
   * one or an old copy there. The map with which the room began takes its place then: the room has all the rest.
   */
  async keepMap(): Promise<void> {
    if (!this.#begun) return;
    const version = await this.maps.versionOf(this.key);
    if (version !== undefined && version === this.#version) return;
    const map = await readMapFile(this.maps.fileOf(this.key));
    const isOwn = map && (map.key === undefined || [this.key, this.#begun.key].includes(map.key));
    const wanted = [this.maps.lastKnown(this.key), savedRooms(this.#begun).at(-1)];
    if (!isOwn || !wanted.every((room) => holds(savedRooms(map), room))) {
      await this.maps.putRight(this.key, this.#begun);
      if (map) this.hasOverruled = true;
    }
    this.#version = await this.maps.versionOf(this.key);
  }

  /** Whether it has all that was added, and nobody has removed it or put anything else in its place. */
  async isWhole(): Promise<boolean> {
    const sizes = await Promise.all([this.#sizeOf('values'), this.#sizeOf('beginning')]);
    const { values, beginning } = this.#sizes;
    return !this.#isBehind && values !== undefined && values === sizes[0] && beginning === sizes[1];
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
    const wasBehind = this.#isBehind;
    this.#isBehind = true;
    await this.keepBeginning();
    const file = await open(this.#paths.values, AT_ITS_END);
    try {
      const { size } = await file.stat();
      if (wasBehind || size !== this.#sizes.values) throw new Error('The file is not whole.');
      const content = framed(update);
      await file.appendFile(content).catch(async (error: unknown) => {
        // A full disk takes a part of it.
        await file.truncate(size);
        throw error;
      });
      this.#sizes.values = size + content.length;
      this.#isBehind = false;
    } finally {
      await file.close();
    }
  }

  /** The record of the map with which the room began. */
  get beginning(): string | undefined {
    return this.#begun?.record;
  }

  /** To be called before another map takes the place of the stored one. */
  async keepBeginning(): Promise<void> {
    const { beginning } = this.#sizes;
    if (!this.#begun || (beginning !== undefined && beginning === (await this.#sizeOf('beginning')))) return;
    await this.#write('beginning', linesOf({ ...this.#begun, key: this.key }));
  }

  /** The values go last: without them, the other file would tell that they were lost. */
  async remove(): Promise<void> {
    await this.#remove('beginning');
    await this.#remove('values');
  }

  async #sizeOf(name: Name): Promise<number | undefined> {
    return (await statOf(this.#paths[name]))?.size;
  }

  async #isForeign(name: Name): Promise<boolean> {
    const size = await this.#sizeOf(name);
    return size !== undefined && size !== this.#sizes[name] && (name === 'beginning' || size > EMPTY);
  }

  async #write(name: Name, content: string | Uint8Array): Promise<void> {
    await replaceFile(this.#paths[name], content, { keepsOld: await this.#isForeign(name) });
    this.#sizes[name] = Buffer.byteLength(content);
  }

  async #remove(name: Name): Promise<void> {
    const path = this.#paths[name];
    if (await this.#isForeign(name)) await rename(path, nameBeside(path));
    else await rm(path, { force: true });
    delete this.#sizes[name];
  }
}
