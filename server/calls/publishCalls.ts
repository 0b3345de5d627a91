/** Maps that are shared by a link: whoever has it sees the page, and nobody gets from there to the editor or to other maps. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fillTemplate } from '../../src/importExport/exportedPages/fillTemplate.ts';
import { publishedPolicy } from '../headers.ts';
import { readId } from '../ids.ts';
import { Refusal } from '../refusal.ts';
import { isObject, parseObject } from '../store/mapText.ts';
import { readPictureFormat } from '../store/pictureFormat.ts';
import type { CopyNames } from '../store/publishedCopies.ts';
import type { Call, Service } from './call.ts';

/** A page carries the pictures of its map. */
export const MAX_COPY_BYTES = 64 * 1024 * 1024;
const isPage = (content: Buffer): boolean => /^\s*<!doctype html>/i.test(content.toString('utf8', 0, 100));
const NOTHING_HERE = new Refusal(404, 'Nothing is shared here.');

export async function expectPublished({ published }: Service, name: string): Promise<void> {
  if (!(await published.mapOf(name))) throw NOTHING_HERE;
}

/** Without an origin, the page adds its own: only the page knows by which one people reach the service. */
function addressesOf({ htmlKey, pngKey }: CopyNames, origin = '') {
  const htmlUrl = `${origin}/Shared/${htmlKey}`;
  const pngUrl = `${origin}/Shared/Picture/${pngKey}`;
  return { htmlUrl, pngUrl, htmlProxyUrl: htmlUrl, pngProxyUrl: pngUrl };
}

/** Undefined if there is none: some maps can't be drawn. */
function readThumbnail(png64: unknown): Buffer | undefined {
  if (!png64) return undefined;
  const picture = Buffer.from(String(png64), 'base64');
  if (readPictureFormat(picture)?.type === 'image/png') return picture;
  throw new Refusal(415, 'The picture of the map is no PNG.');
}

export async function preparePublishing(call: Call): Promise<unknown> {
  const { service } = call;
  const mapKey = call.storedMapKey();
  const share = await service.turns.run(mapKey, () => service.published.prepare(mapKey));
  const { htmlKey, pngKey } = share;
  return { error: 0, htmlKey, pngKey, ...addressesOf(share) };
}

export async function publish(call: Call): Promise<unknown> {
  const { service } = call;
  const mapKey = call.storedMapKey();
  const { html64, png64 } = parseObject(call.text);
  const page = Buffer.from(String(html64 ?? ''), 'base64');
  if (!isPage(page)) throw new Refusal(400, 'The request holds no page.');
  const picture = readThumbnail(png64);
  return service.turns.run(mapKey, async () => {
    const share = await service.published.find(mapKey);
    if (!share || share.htmlKey !== call.query('htmlKey') || share.pngKey !== call.query('pngKey')) {
      throw new Refusal(403, 'The map is not shared under these names.');
    }
    await service.published.keep(mapKey, share, page, picture);
    return { error: 0 };
  });
}

/** What may stand in any place of a template: Base64, and texts that are ready for HTML. */
const isPlain = (text: unknown): text is string => typeof text === 'string' && !/[<>"'\\]/.test(text);

/**
 * Stores what somebody has written on a published page, under an address of its own. Anybody who has a link can call this, so it
 * takes no page, but only the texts with which the service fills its own template. Shared pages are never updated, so those of
 * earlier versions call this, too.
 */
export async function publishChanged(call: Call): Promise<unknown> {
  const { service, request, reply, rest } = call;
  const { published, turns } = service;
  // The page runs in a sandbox, where its origin is 'null', but may read this response.
  reply.header('access-control-allow-origin', 'null');
  const { secret, isSecure, texts, png64 } = parseObject(call.text);
  const id = readId(String(secret));
  if (!id || !isObject(texts) || !Object.values(texts).every(isPlain)) {
    throw new Refusal(400, 'The request holds something else than a map.');
  }
  const picture = readThumbnail(png64);
  const mapKey = await published.mapOf(rest);
  return turns.run(mapKey ?? '', async () => {
    // Its copies may have ended meanwhile.
    if (!mapKey || !(await published.mapOf(rest))) throw NOTHING_HERE;
    const share = await published.prepareChanged(mapKey, id, call.text.length);
    if (!share) throw new Refusal(413, 'There is no room for another copy of this map.');
    const origin = `${isSecure ? 'https' : 'http'}://${request.headers.host}`;
    await published.keep(mapKey, share, JSON.stringify({ ...texts, ...addressesOf(share, origin) }), picture);
    return { error: 0, ...addressesOf(share) };
  });
}

async function read({ service, rest, reply }: Call): Promise<Buffer> {
  const content = await service.published.read(rest);
  if (!content) throw NOTHING_HERE;
  // The map may be published again at any time, so browsers ask for a new copy. Search engines must not list it.
  reply.header('cache-control', 'no-cache').header('x-robots-tag', 'noindex');
  return content;
}

export async function publishedPage(call: Call): Promise<unknown> {
  const { service, request, reply, rest } = call;
  const content = await read(call);
  reply
    .type('text/html; charset=utf-8')
    .header('content-security-policy', publishedPolicy(`${request.headers.host}/Shared/${rest}`));
  if (isPage(content)) return content;
  const template = await readFile(
    join(service.settings.builtFolder, 'page', 'TessalySocialBig.html'),
    'utf8',
  );
  return fillTemplate(template, JSON.parse(content.toString()));
}

export async function publishedPicture(call: Call): Promise<unknown> {
  const picture = await read(call);
  call.reply.type('image/png');
  return picture;
}
