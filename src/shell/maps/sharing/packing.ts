/** Packs long messages, and unpacks them. Older browsers cannot: there, they go and come as they are. */
import { PACKED } from '../../../history/sharing/messages.ts';

export const canPack = (): boolean => 'CompressionStream' in globalThis;

export const packed = (message: Uint8Array): Promise<Uint8Array> =>
  changed([message], canPack() ? new CompressionStream('deflate') : undefined);

/** From its pieces. */
export const unpacked = (pieces: readonly Uint8Array[]): Promise<Uint8Array> =>
  changed(pieces, pieces[0]?.[0] === PACKED ? new DecompressionStream('deflate') : undefined);

/** The browser reads a file bit by bit: the page goes on in between, and hidden pages need not wait for timers. */
async function changed(
  bytes: readonly Uint8Array[],
  change: CompressionStream | DecompressionStream | undefined,
): Promise<Uint8Array> {
  const file = new Blob(bytes as Uint8Array<ArrayBuffer>[]).stream();
  return new Uint8Array(await new Response(change ? file.pipeThrough(change) : file).arrayBuffer());
}
