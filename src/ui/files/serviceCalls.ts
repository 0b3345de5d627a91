/** The page's own calls to the hosting service. */
import { NETWORK_LIMIT_MESSAGE, PAYLOAD_TOO_LARGE } from '../../foundation/browser/networkLimit.ts';
import type { UploadFolder } from '../../foundation/browser/uploadAddress.ts';
import { backend } from '../backend.ts';

/** Milliseconds after which a request fails, so that the progress message over the page doesn't stay. */
export const TIMEOUT = 60_000;

export async function post(path: string, body: string, mapKey?: string | null): Promise<Response> {
  const query = mapKey === undefined ? '' : `?mapKey=${encodeURIComponent(mapKey ?? '')}`;
  const reply = await fetch(`${path}${query}`, {
    method: 'POST',
    body,
    headers: { 'Content-Type': 'application/x-www-form-urlencoded; charset=UTF-8' },
    cache: 'no-store',
    signal: AbortSignal.timeout(TIMEOUT),
  });
  checkLength(reply);
  if (!reply.ok) throw new Error(`${path} answered ${reply.status}`);
  return reply;
}

/** A request was refused for its length. The message tells the user why. */
export class TooLong extends Error {}

export function checkLength({ status }: Response): void {
  if (status === PAYLOAD_TOO_LARGE) throw new TooLong(NETWORK_LIMIT_MESSAGE);
}

/** Tells the service where to keep a new picture of the open map. */
export const pictureQuery = (folder: UploadFolder, id: string): URLSearchParams =>
  new URLSearchParams({
    mapKey: backend.getActiveMapKey() ?? '',
    anonymous: String(backend.isAnonymousUser()),
    path: `resources\\${folder}\\${id}`,
  });
