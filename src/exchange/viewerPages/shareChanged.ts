/** A shared page on which somebody has written is shared again, under an address of its own. */

import { ownLink } from '../../foundation/ownLink.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { type DrawThumbnail, writeXmlF64 } from './carriedMap.ts';
import { metadataOf } from './metadata.ts';

/**
 * Sends the map to the page's own address, the only one that it may ask for anything, and answers the new one. The same
 * secret renews what that shows.
 */
export async function shareChanged(
  map: PMapDocument,
  draw: DrawThumbnail,
  secret: string,
  patience: number,
): Promise<string> {
  const { payload, thumbnail } = writeXmlF64(map, draw);
  const reply = await fetch(ownLink(), {
    method: 'POST',
    credentials: 'omit',
    signal: AbortSignal.timeout(patience),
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
