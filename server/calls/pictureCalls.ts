import { readId } from '../ids.ts';
import { Refusal, refusalFor } from '../refusal.ts';
import { parseObject } from '../store/mapText.ts';
import type { Call } from './call.ts';
import { fetchPicture } from './fetchPicture.ts';

const UPLOAD_PATH = /^resources\\(?:images|foreground|background)\\([^\\]+)$/;

/** The identifier at the end of an upload's `path`. The rest is ignored, since all pictures are in one folder. */
function pictureId(call: Call): string {
  const id = readId(UPLOAD_PATH.exec(call.query('path'))?.[1] ?? '');
  if (!id) throw new Refusal(400, 'The picture has no proper path.');
  return id;
}

/** The editor reads the outcome from the address on which the upload ends. */
export async function uploadFile(call: Call): Promise<unknown> {
  try {
    const file = await call.request.file();
    const bytes = await file?.toBuffer();
    if (!bytes?.length) return call.reply.redirect('/Editor/UploadError', 303);
    await call.service.pictures.add(pictureId(call), bytes);
    return 'The picture is stored.';
  } catch (error) {
    // A full disk is no fault of the picture.
    if (refusalFor(error).status >= 500) throw error;
    return call.reply.redirect('/Editor/UploadErrorFormat', 303);
  }
}

export const uploadError = async (): Promise<unknown> => 'The picture is not stored.';

export async function uploadFromAddress(call: Call): Promise<unknown> {
  const id = pictureId(call);
  const address = call.query('imageUrl');
  const bytes = (await ownPicture(call, address)) ?? (await fetchPicture(address));
  return stored(call, id, bytes);
}

export async function uploadData(call: Call): Promise<unknown> {
  const { image64 } = parseObject(call.text);
  if (typeof image64 !== 'string') throw new Refusal(400, 'The request holds no picture.');
  return stored(call, pictureId(call), Buffer.from(image64, 'base64'));
}

async function stored(call: Call, id: string, bytes: Buffer): Promise<unknown> {
  const { width, height } = await call.service.pictures.add(id, bytes);
  return { error: 0, width, height };
}

export async function download(call: Call): Promise<unknown> {
  const picture = await call.service.pictures.open(call.query('imageid'));
  if (!picture) throw new Refusal(404, 'There is no such picture.');
  // A stored picture never changes.
  call.reply.type(picture.type).header('cache-control', 'private, max-age=31536000, immutable');
  call.reply.header('content-length', picture.size);
  return picture.content;
}

/** Tells a page which pictures of its map are not here, by their identifiers: it may still have them. */
export async function findLacking(call: Call): Promise<unknown> {
  const known = await call.service.pictures.ids();
  const lacking = call.text.split(' ').filter((id) => !known.has(readId(id) ?? ''));
  return { error: 0, lacking: lacking.join(' ') };
}

/** Pictures dragged from another map, or from the built-in ones, have an address of this very service. */
async function ownPicture(call: Call, address: string): Promise<Buffer | undefined> {
  const { host } = call.request;
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (url?.host !== host || !/^\/(global\/|editor\/downloadimage$)/i.test(url.pathname)) return undefined;
  const answer = await call.request.server.inject({ url: url.pathname + url.search, headers: { host } });
  return answer.statusCode === 200 ? answer.rawPayload : undefined;
}
