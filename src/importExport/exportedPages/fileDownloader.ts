import { encodeBlob } from '../../foundation/texts/codecs.ts';

/** Timeout of a request in milliseconds. The map is blocked meanwhile. */
const TIMEOUT = 60_000;

async function get(address: string, options?: RequestInit): Promise<Response> {
  const reply = await fetch(address, { signal: AbortSignal.timeout(TIMEOUT), ...options }).catch(
    () => undefined,
  );
  if (!reply) throw new Error('The server does not answer. Please check your connection and try again.');
  // Any other status has an error page as its content.
  if (reply.status !== 200) throw new Error(`The server answered with error ${reply.status}.`);
  return reply;
}

async function dataOf(address: string): Promise<string | null> {
  const signal = AbortSignal.timeout(TIMEOUT);
  try {
    // Some sites let scripts read a picture, but say so only when a script asks. The browser may still have their reply from when the
    // picture was shown, which doesn't say it.
    const reply = await get(address, { signal }).catch(() => get(address, { signal, cache: 'reload' }));
    const blob = await reply.blob();
    return `data:${blob.type};base64,${await encodeBlob(blob)}`;
  } catch {
    return null;
  }
}

/** A host may be able to fetch what its page may not. It returns a data address without a media type. */
export type DownloadOfHost = (address: string, onEnd: (dataUri?: string) => void) => void;

const askHost = (download: DownloadOfHost, address: string): Promise<string | null> =>
  new Promise<string | null>((resolve) => {
    setTimeout(resolve, TIMEOUT, null);
    // Any picture type will do, since browsers detect the real one.
    download(address, (data) => resolve(data?.replace('data:;', 'data:image/png;') ?? null));
  }).catch(() => null);

/** Requests all addresses at the same time, each only once. */
async function all<T>(addresses: readonly string[], ask: (address: string) => Promise<T>) {
  const asked = [...new Set(addresses)].map(async (address) => [address, await ask(address)] as const);
  return new Map(await Promise.all(asked));
}

export const FileDownloader = {
  /** Rejects when one of them cannot be fetched. */
  txtDownload: (addresses: readonly string[]): Promise<Map<string, string>> =>
    all(addresses, async (address) => (await get(address)).text()),

  /** Resolves to data addresses, or null for those that cannot be fetched. */
  bufferDownload: (
    addresses: readonly string[],
    ofHost?: DownloadOfHost,
  ): Promise<Map<string, string | null>> =>
    all(addresses, async (address) => (await dataOf(address)) ?? (ofHost ? askHost(ofHost, address) : null)),
};
