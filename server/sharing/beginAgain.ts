// A room can be lost: somebody has put an old copy of the data folder back, or removed its file. Its pages still hold
// everything that was written there, so it begins again with them.
import { SharedDocument, valuesSince } from '../../src/history/sharing/sharedDocument.ts';
import type { Call } from '../call.ts';
import { readId } from '../ids.ts';
import { DONE, NOT_YET } from '../mapCalls.ts';
import { Refusal } from '../refusal.ts';
import { linesOf } from '../store/mapLines.ts';
import { parseObject, readMapText, savedRooms } from '../store/mapText.ts';
import type { Room } from './room.ts';
import { isSameRoom, readRooms, readState, type SavedRoom } from './states.ts';

/**
 * For a page that knows all that the stored map holds. It brings the record from which everybody in its room had started,
 * `opened` with the rooms whose work was in that, and in `last` the last one in the map that it has just found here. When
 * there is no map, that record takes its place, and the page looks again.
 */
export async function beginAgain(call: Call): Promise<unknown> {
  const { maps, rooms, turns } = call.service;
  const key = readId(call.query('mapKey'));
  const end = call.text.indexOf('\n');
  const said = parseObject(call.text.slice(0, end));
  const id = readId(String(said.room));
  if (!key || !id) throw new Refusal(400, 'The request names no room of a map.');
  const opened = readRooms(said.opened);
  return turns.take(key, async () => {
    const before = await maps.head(key);
    if (!before) {
      const map = readMapText(call.text.slice(end));
      await maps.bringBack(key, linesOf({ ...map, shared: opened }));
      return NOT_YET;
    }
    const room = await rooms.find(key);
    if (room?.id === id) return DONE;
    const last = savedRooms(before).at(-1);
    if (!isSameRoom(last, readRooms(said.last).at(-1))) return NOT_YET;
    const map = readMapText(call.text.slice(end), () => before.name);
    const isSavedSince = last?.room === id;
    const isOlder = !isSavedSince && !isSameRoom(last, opened.at(-1));
    const begun = { ...before, ...map, shared: opened };
    if (isOlder) await maps.replace(key, begun);
    const updates = room ? [newsIn(room, opened)] : [];
    await rooms.beginAgain(key, { id, updates }, isSavedSince ? linesOf(begun) : undefined);
    return DONE;
  });
}

/** What people have written in the room that is there meanwhile, unless the map holds it. */
function newsIn(room: Room, saved: readonly SavedRoom[]): Uint8Array {
  const [all, news] = [new SharedDocument(), new SharedDocument()];
  all.take(room.values);
  news.write(valuesSince(all.doc, readState(saved.find(({ room: id }) => id === room.id)?.state ?? '')));
  return news.since();
}
