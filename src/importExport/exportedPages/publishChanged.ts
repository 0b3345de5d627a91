/** Publishes the changed map of a published page under a new address. */

import { ownLink } from '../../foundation/browser/ownLink.ts';
import type { MindMap } from '../../model/live/map.ts';
import { type DrawThumbnail, writeXmlF64 } from './embeddedMap.ts';
import { metadataOf } from './metadata.ts';

/**
 * Sends the map to the page's own address, the only one that the page may send requests to. Returns the new address. Another call
 * with the same secret updates the map there.
 */
export async function publishChanged(
  map: MindMap,
  draw: DrawThumbnail,
  secret: string,
  timeout: number,
): Promise<string> {
  const { payload, thumbnail } = writeXmlF64(map, draw);
  const reply = await fetch(ownLink(), {
    method: 'POST',
    credentials: 'omit',
    signal: AbortSignal.timeout(timeout),
    body: JSON.stringify({
      secret,
      isSecure: ownLink().startsWith('https:'),
      texts: { ...metadataOf(map), tessalyglobalXml64: payload },
      png64: thumbnail,
    }),
  });
  if (!reply.ok) throw new Error(`The service answered ${reply.status}`);
  const { htmlUrl } = await reply.json();
  return new URL(htmlUrl, ownLink()).href;
}
