/** How a room's updates lie in its file: the ids of the room and its map, then every update as it came, each behind its length. */
import { Guid } from '../../src/foundation/guid.ts';
import { readId } from '../ids.ts';

export interface StoredRoom {
  readonly id: string;
  readonly updates: readonly Uint8Array[];
}

const LENGTH = 4;
/** The most bytes of a file without any value: its ids, and an update of two bytes that brings nothing. */
export const MAX_BYTES_WITHOUT_VALUES = LENGTH + 2 * Guid.empty.length + 1 + LENGTH + 2;

export function framed(content: Uint8Array): Buffer {
  const length = Buffer.alloc(LENGTH);
  length.writeUInt32LE(content.length);
  return Buffer.concat([length, content]);
}

/** No valid update has so many zeros in a row. */
const ZEROS = Buffer.alloc(4);

/** Stops at the first damage: a crash may leave half an update at the end, or zeros in the place of any part of the file. */
function* unframed(bytes: Buffer): Iterable<Buffer> {
  for (let at = 0; at + LENGTH <= bytes.length; ) {
    const start = at + LENGTH;
    const end = start + bytes.readUInt32LE(at);
    const content = bytes.subarray(start, end);
    if (end === start || end > bytes.length || content.includes(ZEROS)) return;
    yield content;
    at = end;
  }
}

export const bytesOf = (key: string, { id, updates }: StoredRoom): Buffer =>
  Buffer.concat([Buffer.from(`${id} ${key}`), ...updates].map(framed));

export interface FoundRoom {
  /** Undefined in files of earlier versions, which hold nothing but updates. */
  readonly id: string | undefined;
  /** The map's key. Earlier versions have left it out, too. */
  readonly key: string | undefined;
  readonly updates: readonly Uint8Array[];
  readonly isWhole: boolean;
}

/** Returns undefined when nothing in the file can be read. */
export function readRoom(bytes: Buffer): FoundRoom | undefined {
  const contents = [...unframed(bytes)];
  const [first, ...updates] = contents;
  if (!first) return undefined;
  const [id, key] = first.toString().split(' ').map(readId);
  const size = contents.reduce((sum, content) => sum + LENGTH + content.length, 0);
  return { id, key, updates: id ? updates : contents, isWhole: size === bytes.length };
}
