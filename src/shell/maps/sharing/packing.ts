/** Compresses long messages, and decompresses them. Older browsers can't, so they send and get them uncompressed. */
import { PACKED } from '../../../sharing/transport/messages.ts';

/** Bytes that are packed, or unpacked, in ten milliseconds. */
const PACK_STEP = 1_000_000;
const UNPACK_STEP = 100_000;

export const canPack = (): boolean => typeof CompressionStream === 'function';

export async function packMessage(message: Uint8Array): Promise<Uint8Array> {
  return canPack() ? through(new CompressionStream('deflate'), [message], PACK_STEP) : message;
}

/** Joins the pieces of a message, and decompresses them if they are compressed. */
export async function unpackMessage(pieces: readonly Uint8Array[]): Promise<Uint8Array> {
  if (pieces[0]?.[0] === PACKED) return through(new DecompressionStream('deflate'), pieces, UNPACK_STEP);
  return new Uint8Array(await fileOf(pieces).arrayBuffer());
}

const fileOf = (bytes: readonly Uint8Array[]) => new Blob(bytes as Uint8Array<ArrayBuffer>[]);

/** Works in small steps, so that the page stays responsive. Reading a file in between is faster than timers in hidden pages. */
async function through(
  change: CompressionStream | DecompressionStream,
  bytes: readonly Uint8Array[],
  step: number,
): Promise<Uint8Array> {
  const writer = change.writable.getWriter();
  const result = new Response(change.readable).arrayBuffer();
  const file = fileOf(bytes);
  for (let at = 0; at < file.size; at += step)
    void writer.write(new Uint8Array(await file.slice(at, at + step).arrayBuffer()));
  void writer.close();
  return new Uint8Array(await result);
}
