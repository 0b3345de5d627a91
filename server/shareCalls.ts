// Maps that are shared by a link: whoever has it sees the page, and nobody gets from there to the editor or to other maps.
import type { Call } from './call.ts';
import { POLICIES } from './headers.ts';
import { Refusal } from './refusal.ts';
import { parseObject } from './store/mapText.ts';
import { readPictureFormat } from './store/pictureFormat.ts';

/** A page carries the pictures of its map. */
export const MOST_SHARE_BYTES = 64 * 1024 * 1024;
const PAGE = /^\s*<!doctype html>/i;

/** Addresses without a host: only the page knows by which one people reach the service. */
export async function prepareShare(call: Call): Promise<unknown> {
  const { service } = call;
  const mapKey = call.storedMap();
  const share = await service.turns.take(mapKey, () => service.shares.prepare(mapKey));
  const htmlUrl = `/Shared/${share.htmlKey}`;
  const pngUrl = `/Shared/Picture/${share.pngKey}`;
  return { error: 0, ...share, htmlUrl, pngUrl, htmlProxyUrl: htmlUrl, pngProxyUrl: pngUrl };
}

export async function uploadShare(call: Call): Promise<unknown> {
  const { service } = call;
  const mapKey = call.storedMap();
  const { html64, png64 } = parseObject(call.text);
  const page = Buffer.from(String(html64 ?? ''), 'base64');
  if (!PAGE.test(page.toString('utf8', 0, 100))) throw new Refusal(400, 'The request holds no page.');
  // The map may be one that cannot be drawn.
  const picture = png64 ? Buffer.from(String(png64), 'base64') : undefined;
  if (picture && readPictureFormat(picture)?.type !== 'image/png') {
    throw new Refusal(415, 'The picture of the map is no PNG.');
  }
  return service.turns.take(mapKey, async () => {
    const share = await service.shares.find(mapKey);
    if (!share || share.htmlKey !== call.query('htmlKey') || share.pngKey !== call.query('pngKey')) {
      throw new Refusal(403, 'The map is not shared under these names.');
    }
    await service.shares.keep(share, page, picture);
    return { error: 0 };
  });
}

async function read({ service, rest, reply }: Call): Promise<Buffer> {
  const content = await service.shares.read(rest);
  if (!content) throw new Refusal(404, 'Nothing is shared here.');
  // It may be renewed at any time, and search engines have no business with it.
  reply.header('cache-control', 'no-cache').header('x-robots-tag', 'noindex');
  return content;
}

export async function sharedPage(call: Call): Promise<unknown> {
  const page = await read(call);
  call.reply.type('text/html; charset=utf-8').header('content-security-policy', POLICIES.shared);
  return page;
}

export async function sharedPicture(call: Call): Promise<unknown> {
  const picture = await read(call);
  call.reply.type('image/png');
  return picture;
}
