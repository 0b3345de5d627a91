import { base64 } from '../../foundation/codecs.ts';

async function fetchAll<T>(url: string, read: (response: Response) => Promise<T>): Promise<T | undefined> {
  try {
    const response = await fetch(url);
    return response.status === 200 ? await read(response) : undefined;
  } catch {
    return undefined;
  }
}

/** Hands on what stands at an address; nothing when it cannot be had. */
export function downloadBlob(url: string, onEnd: (blob?: Blob) => void): void {
  void fetchAll(url, (response) => response.blob()).then(onEnd);
}

/** The same as a data address. An error page is no data. */
export function downloadBuffer(url: string, onEnd: (dataUri?: string) => void): void {
  const read = async (response: Response) => {
    const bytes = new Uint8Array(await response.arrayBuffer());
    return `data:;base64,${base64.encodeFromBytes(bytes)}`;
  };
  void fetchAll(url, read).then(onEnd);
}

export function dataURItoBlob(dataUri: string): Blob {
  const comma = dataUri.indexOf(',');
  const header = dataUri.slice(0, comma);
  const data = dataUri.slice(comma + 1);
  const bytes = header.includes('base64')
    ? (base64.decodeToBytes(data) ?? new Uint8Array())
    : new TextEncoder().encode(decodeURIComponent(data));
  return new Blob([new Uint8Array(bytes)], { type: /:([^;]*)/.exec(header)?.[1] ?? '' });
}
