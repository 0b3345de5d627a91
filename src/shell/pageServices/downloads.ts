import { base64 } from '../../foundation/texts/codecs.ts';

async function fetchAll<T>(url: string, read: (response: Response) => Promise<T>): Promise<T | undefined> {
  try {
    const response = await fetch(url);
    return response.status === 200 ? await read(response) : undefined;
  } catch {
    return undefined;
  }
}

/** Fetches an address and calls back with the content, or with nothing if that fails. */
export function downloadBlob(url: string, onEnd: (blob?: Blob) => void): void {
  void fetchAll(url, (response) => response.blob()).then(onEnd);
}

/** Fetches an address and calls back with the content as a data address, or with nothing if that fails. */
export function downloadBuffer(url: string, onEnd: (dataUri?: string) => void): void {
  const read = async (response: Response) => {
    const bytes = new Uint8Array(await response.arrayBuffer());
    return `data:;base64,${base64.encodeFromBytes(bytes)}`;
  };
  void fetchAll(url, read).then(onEnd);
}

/** Decodes to bytes and not to text, since the data may be a picture. */
function percentDecoded(text: string): Uint8Array {
  const parts = text.split(/%([\da-f]{2})/i);
  const bytes = parts.map((part, index) =>
    index % 2 === 1 ? [Number.parseInt(part, 16)] : [...new TextEncoder().encode(part)],
  );
  return Uint8Array.from(bytes.flat());
}

export function dataURItoBlob(dataUri: string): Blob {
  const comma = dataUri.indexOf(',');
  const header = dataUri.slice(0, comma);
  const data = dataUri.slice(comma + 1);
  const bytes = header.includes('base64')
    ? (base64.decodeToBytes(data) ?? new Uint8Array())
    : percentDecoded(data);
  return new Blob([new Uint8Array(bytes)], { type: /:([^;]*)/.exec(header)?.[1] ?? '' });
}
