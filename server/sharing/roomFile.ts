// A room's values on the disk: its id, then every update as it came, each behind its length.
import { open, readFile, rm, stat, truncate } from 'node:fs/promises';
import { GuidD } from '../../src/foundation/guid.ts';
import { ifWritable, isMissing, replaceFile } from '../store/files.ts';

const LENGTH = 4;
const ONLY_ID = LENGTH + GuidD.empty.length;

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
  constructor(private readonly path: string) {}

  async read(): Promise<StoredRoom | undefined> {
    try {
      const bytes = await readFile(this.path);
      const contents = [...unframed(bytes)];
      const whole = contents.reduce((size, content) => size + LENGTH + content.length, 0);
      // Whatever came behind a broken end could never be read.
      if (whole < bytes.length) await ifWritable(truncate(this.path, whole));
      const [id, ...updates] = contents;
      return id && { id: id.toString(), updates };
    } catch (error) {
      if (isMissing(error)) return undefined;
      throw error;
    }
  }

  /** When somebody last wrote a value, if anybody has: opening a map begins the file with the room's id alone. */
  async changed(): Promise<Date | undefined> {
    const file = await stat(this.path).catch(() => undefined);
    return file && file.size > ONLY_ID ? file.mtime : undefined;
  }

  /** Writes everything anew, in as little room as it takes. */
  async replace({ id, updates }: StoredRoom): Promise<void> {
    await replaceFile(this.path, Buffer.concat([Buffer.from(id), ...updates].map(framed)));
  }

  async add(update: Uint8Array): Promise<void> {
    const file = await open(this.path, 'a');
    try {
      const { size } = await file.stat();
      await file.appendFile(framed(update)).catch(async (error: unknown) => {
        // A full disk takes a part of it.
        await file.truncate(size);
        throw error;
      });
    } finally {
      await file.close();
    }
  }

  async remove(): Promise<void> {
    await rm(this.path, { force: true });
  }
}
