/** What people do on the page of maps. Each call leads back to the page, so that it works without a script. */
import { readId } from '../ids.ts';
import { diskFault, Refusal } from '../refusal.ts';
import { oldNamesOf, readMapText } from '../store/mapText.ts';
import { cleanName } from '../titles.ts';
import type { Call } from './call.ts';
import { LIST_ADDRESS } from './mapCalls.ts';

/** The kinds of message that the page can show after such a call. */
export type NoticeKind = 'deleted' | 'ended' | 'left' | 'new' | 'open' | 'damaged' | 'unwritten';

const back = ({ reply }: Call, key: string, news?: NoticeKind): unknown =>
  reply.redirect(news ? `${LIST_ADDRESS}?${news}=${key}` : `${LIST_ADDRESS}#${key}`, 303);

/** Runs the work on the map that the form names, in its turn. */
async function onMap(
  call: Call,
  work: (key: string, form: URLSearchParams) => Promise<NoticeKind | undefined>,
) {
  const form = new URLSearchParams(call.text);
  const key = readId(form.get('map') ?? '');
  if (!key) throw new Refusal(400, 'The form names no map.');
  try {
    return back(call, key, await call.service.turns.run(key, () => work(key, form)));
  } catch (error) {
    if (!diskFault(error)) throw error;
    return back(call, key, 'unwritten');
  }
}

export const renameMap = (call: Call): Promise<unknown> =>
  onMap(call, async (key, form) => {
    const { maps } = call.service;
    const name = cleanName(form.get('name') ?? '');
    const map = await maps.read(key);
    if (!map) return 'damaged';
    if (!name || name === map.name) return undefined;
    await maps.rename(key, {
      ...map,
      ...readMapText(map.record, () => name),
      oldNames: oldNamesOf(map, name),
    });
    return undefined;
  });

export const deleteMap = (call: Call): Promise<unknown> =>
  onMap(call, async (key) => {
    const { maps, rooms, windows } = call.service;
    const room = await rooms.findOrResume(key);
    if (room?.pages.length || (await windows.isHeld(key))) return 'open';
    return (await maps.remove(key)) ? 'deleted' : undefined;
  });

/** Takes a deletion back. Published copies that were ended with the map stay so. */
export const restoreMap = (call: Call): Promise<unknown> =>
  onMap(call, async (key) => {
    await call.service.maps.restore(key);
    return undefined;
  });

/** Ends the published copies of a map that has just been deleted. */
export const endCopies = (call: Call): Promise<unknown> =>
  onMap(call, async (key) => {
    const { maps, published } = call.service;
    if (maps.isThere(key)) return undefined;
    await published.end(key);
    return 'ended';
  });

/** The file of a damaged map as it is. */
export async function downloadMapFile({ service, rest, reply }: Call): Promise<unknown> {
  const file = await service.maps.readRaw(rest);
  if (!file) throw new Refusal(404, 'There is no such map.');
  return reply
    .type('application/octet-stream')
    .header('content-disposition', 'attachment; filename="map.jsonl"')
    .send(file);
}
