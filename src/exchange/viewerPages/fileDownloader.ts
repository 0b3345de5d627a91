import { encodeBlob } from '../../foundation/codecs.ts';

/** The map is blocked meanwhile. In milliseconds. */
const PATIENCE = 60_000;

async function get(address: string): Promise<Response> {
  const reply = await fetch(address, { signal: AbortSignal.timeout(PATIENCE) }).catch(() => undefined);
  if (!reply) throw new Error('The server does not answer. Please check your connection and try again.');
  // An error page is not what was asked for.
  if (reply.status !== 200) throw new Error(`The server answered with error ${reply.status}.`);
  return reply;
}

async function dataOf(address: string): Promise<string | null> {
  try {
    const blob = await (await get(address)).blob();
    return `data:${blob.type};base64,${await encodeBlob(blob)}`;
  } catch {
    return null;
  }
}

/** A host may get at what its page may not fetch. It hands on the bytes, but not of what kind they are. */
export type DownloadOfHost = (address: string, onEnd: (dataUri?: string) => void) => void;

const askHost = (download: DownloadOfHost, address: string): Promise<string | null> =>
  new Promise<string | null>((resolve) => {
    setTimeout(resolve, PATIENCE, null);
    // Browsers see by themselves which kind of picture it is.
    download(address, (data) => resolve(data?.replace('data:;', 'data:image/png;') ?? null));
  }).catch(() => null);

/** Asks for each address once, for all at the same time. */
async function all<T>(addresses: readonly string[], ask: (address: string) => Promise<T>) {
  const asked = [...new Set(addresses)].map(async (address) => [address, await ask(address)] as const);
  return new Map(await Promise.all(asked));
}

export const FileDownloader = {
  /** Fails when one of them cannot be had. */
  txtDownload: (addresses: readonly string[]): Promise<Map<string, string>> =>
    all(addresses, async (address) => (await get(address)).text()),

  /** As data addresses; null for what cannot be had. */
  bufferDownload: (
    addresses: readonly string[],
    ofHost?: DownloadOfHost,
  ): Promise<Map<string, string | null>> =>
    all(addresses, async (address) => (await dataOf(address)) ?? (ofHost ? askHost(ofHost, address) : null)),
};
