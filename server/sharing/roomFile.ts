// A room's values on the disk: its id, then every update as it came, each behind its length. Beside them, once somebody has
// saved, the map with which the room began.
import { constants, existsSync } from 'node:fs';
import { open, readFile, rm, truncate } from 'node:fs/promises';
import { join } from 'node:path';
import { GuidD } from '../../src/foundation/guid.ts';
import { readId } from '../ids.ts';
import { ifWritable, isMissing, replaceFile, statOf } from '../store/files.ts';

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
  readonly #values: string;
  readonly #beginning: string;
  /** Bytes of the file as it was left here, unless it lacks something. */
  #size: number | undefined;
  /** Otherwise a file that lies there is an earlier room's, which could not be removed. */
  #hasBeginning = false;

  constructor(folder: string) {
    this.#values = join(folder, 'room.values');
    this.#beginning = join(folder, 'room.jsonl');
  }

  /** Earlier versions have left files without an id: all that such a one holds are updates. */
  async read(): Promise<(Omit<StoredRoom, 'id'> & { readonly id: string | undefined }) | undefined> {
    try {
      const bytes = await readFile(this.#values);
      const contents = [...unframed(bytes)];
      const [first] = contents;
      if (!first) return undefined;
      this.#hasBeginning = existsSync(this.#beginning);
      const id = readId(first.toString());
      if (!id) return { id, updates: contents };
      const whole = contents.reduce((size, content) => size + LENGTH + content.length, 0);
      // Whatever came behind a broken end could never be read.
      if (whole < bytes.length) await ifWritable(truncate(this.#values, whole));
      this.#size = whole;
      return { id, updates: contents.slice(1) };
    } catch (error) {
      if (isMissing(error)) return undefined;
      throw error;
    }
  }

  /** When somebody last wrote a value, if anybody has: opening a map begins a file as well. */
  async changed(): Promise<Date | undefined> {
    const file = await statOf(this.#values).catch(() => undefined);
    return file && file.size > EMPTY ? file.mtime : undefined;
  }

  /** Whether it has all that was added, and nobody has removed it or put an old copy in its place. */
  async isWhole(): Promise<boolean> {
    const file = await statOf(this.#values).catch(() => undefined);
    return file !== undefined && file.size === this.#size;
  }

  /** Writes everything anew, in as little room as it takes. */
  async replace({ id, updates }: StoredRoom): Promise<void> {
    // The values of this room would be read as changes to the beginning of an earlier one.
    if (!this.#hasBeginning) await rm(this.#beginning, { force: true });
    const content = Buffer.concat([Buffer.from(id), ...updates].map(framed));
    await replaceFile(this.#values, content);
    this.#size = content.length;
  }

  /** Only to a whole file. When it fails, the file has to be written anew: what comes later builds on this. */
  async add(update: Uint8Array): Promise<void> {
    const size = this.#size;
    this.#size = undefined;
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

  /** The file of the map with which the room began; nothing while that is the stored one. */
  async beginning(): Promise<string | undefined> {
    if (!this.#hasBeginning) return undefined;
    try {
      return await readFile(this.#beginning, 'utf8');
    } catch (error) {
      if (isMissing(error)) return undefined;
      throw error;
    }
  }

  /** To be called before another map takes the place of the stored one, with the text of that one's file. */
  async keepBeginning(read: () => Promise<string>): Promise<void> {
    if (this.#hasBeginning) return;
    await replaceFile(this.#beginning, await read());
    this.#hasBeginning = true;
  }

  async remove(): Promise<void> {
    await rm(this.#values, { force: true });
    await rm(this.#beginning, { force: true });
  }
}
