// A room's values on the disk: its id, then every update as it came, each behind its length.
import { appendFile, readFile, rm } from 'node:fs/promises';
import { isMissing, replaceFile } from '../store/files.ts';

const LENGTH = 4;

function framed(content: Uint8Array): Buffer {
  const length = Buffer.alloc(LENGTH);
  length.writeUInt32LE(content.length);
  return Buffer.concat([length, content]);
}

/** A killed service may leave half an update at the end, which nobody has been told of. */
function* unframed(bytes: Buffer): Iterable<Buffer> {
  for (let at = 0; at + LENGTH <= bytes.length; ) {
    const end = at + LENGTH + bytes.readUInt32LE(at);
    if (end > bytes.length) return;
    yield bytes.subarray(at + LENGTH, end);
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
      const [id, ...updates] = unframed(await readFile(this.path));
      return id && { id: id.toString(), updates };
    } catch (error) {
      if (isMissing(error)) return undefined;
      throw error;
    }
  }

  /** Writes everything anew, in as little room as it takes. */
  async replace({ id, updates }: StoredRoom): Promise<void> {
    await replaceFile(this.path, Buffer.concat([Buffer.from(id), ...updates].map(framed)));
  }

  async add(update: Uint8Array): Promise<void> {
    await appendFile(this.path, framed(update));
  }

  async remove(): Promise<void> {
    await rm(this.path, { force: true });
  }
}
