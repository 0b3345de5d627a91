// A room on the disk: its id, then every update as it came, each behind its length. Beside them lies the map with which the
// room began: whatever becomes of the stored one, these two files together have everything.
import { constants } from 'node:fs';
import { open, rm, truncate } from 'node:fs/promises';
import { join } from 'node:path';
import { GuidD } from '../../src/foundation/guid.ts';
import { readId } from '../ids.ts';
import { ifWritable, readOrNothing, replaceFile, statOf } from '../store/files.ts';

const LENGTH = 4;
/** The most bytes of a file without any value: its id, and an update of two bytes that brings nothing. */
const EMPTY = LENGTH + GuidD.empty.length + LENGTH + 2;
/** Never makes a file: that would begin without the id. */
const AT_ITS_END = constants.O_WRONLY | constants.O_APPEND;

function framed(content: Uint8Array): Buffer {
  const length = Buffer.alloc(LENGTH);
  length.writeUInt32LE(content.length);
  return Buffer.concat([length, content]);
}

/** Up to where the file is whole: a crash may leave half an update at the end, or zeros in its place. */
function* unframed(bytes: Buffer): Iterable<Buffer> {
  for (let at = 0; at + LENGTH <= bytes.length; ) {
    const start = at + LENGTH;
    const end = start + bytes.readUInt32LE(at);
    if (end === start || end > bytes.length) return;
    yield bytes.subarray(start, end);
    at = end;
  }
}

export interface StoredRoom {
  readonly id: string;
  readonly updates: readonly Uint8Array[];
}

export class RoomFile {
  readonly #map: string;
  readonly #values: string;
  readonly #beginning: string;
  /** Bytes of the file of values as it was left here, unless it lacks something. */
  #size: number | undefined;
  /** The file of the map with which the room began. */
  #begun: Buffer | undefined;
  #hasBeginning = false;

  constructor(folder: string, map: string) {
    this.#map = map;
    this.#values = join(folder, 'room.values');
    this.#beginning = join(folder, 'room.jsonl');
  }

  /** From now on it is that of a new room, which begins with the stored map, or the one in this text of a map's file. */
  async begin(map?: string): Promise<void> {
    this.#begun = map === undefined ? await readOrNothing(this.#map) : Buffer.from(map);
  }

  /** Earlier versions have left files without an id: all that such a one holds are updates. */
  async read(): Promise<(Omit<StoredRoom, 'id'> & { readonly id: string | undefined }) | undefined> {
    const bytes = (await readOrNothing(this.#values)) ?? Buffer.alloc(0);
    const contents = [...unframed(bytes)];
    const [first] = contents;
    if (!first) return undefined;
    const id = readId(first.toString());
    if (!id) return { id, updates: contents };
    const kept = await readOrNothing(this.#beginning);
    this.#hasBeginning = kept !== undefined;
    this.#begun = kept ?? (await readOrNothing(this.#map));
    const whole = contents.reduce((size, content) => size + LENGTH + content.length, 0);
    // Whatever came behind a broken end could never be read.
    if (whole < bytes.length) await ifWritable(truncate(this.#values, whole));
    this.#size = whole;
    return { id, updates: contents.slice(1) };
  }

  /** When somebody last wrote a value, if anybody has: opening a map begins a file as well. */
  async changed(): Promise<Date | undefined> {
    const file = await statOf(this.#values).catch(() => undefined);
    return file && file.size > EMPTY ? file.mtime : undefined;
  }

  /** Whether it has all that was added, and nobody has removed it or put an old copy in its place. */
  async isWhole(): Promise<boolean> {
    const [values, beginning] = await Promise.all([this.#values, this.#beginning].map(statOf));
    if (values === undefined || values.size !== this.#size) return false;
    return !this.#hasBeginning || beginning?.size === this.#begun?.length;
  }

  /** Writes everything anew, in as little room as it takes. */
  async replace({ id, updates }: StoredRoom): Promise<void> {
    const content = Buffer.concat([Buffer.from(id), ...updates].map(framed));
    this.#hasBeginning = false;
    if (content.length > EMPTY) await this.keepBeginning();
    // That of an earlier room would be taken for this one's.
    else await rm(this.#beginning, { force: true });
    await replaceFile(this.#values, content);
    this.#size = content.length;
  }

  /** Only to a whole file. When it fails, the file has to be written anew: what comes later builds on this. */
  async add(update: Uint8Array): Promise<void> {
    const size = this.#size;
    this.#size = undefined;
    await this.keepBeginning();
    const file = await open(this.#values, AT_ITS_END);
    try {
      if (size === undefined || (await file.stat()).size !== size) throw new Error('The file is not whole.');
      const content = framed(update);
      await file.appendFile(content).catch(async (error: unknown) => {
        // A full disk takes a part of it.
        await file.truncate(size);
        throw error;
      });
      this.#size = size + content.length;
    } finally {
      await file.close();
    }
  }

  /** The text of the map's file with which the room began. */
  get beginning(): string | undefined {
    return this.#begun?.toString();
  }

  /** To be called before another map takes the place of the stored one. */
  async keepBeginning(): Promise<void> {
    if (this.#hasBeginning || !this.#begun) return;
    await replaceFile(this.#beginning, this.#begun);
    this.#hasBeginning = true;
  }

  async remove(): Promise<void> {
    await rm(this.#values, { force: true });
    await rm(this.#beginning, { force: true });
  }
}
