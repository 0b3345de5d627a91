/**
 * A room can be lost: somebody has put an old copy of the data folder back, or removed its file. Its pages still hold everything
 * that was written there, so it begins again with them.
 */
import { MAX_ROOMS, readRooms, textOfState } from '../../src/sharing/transport/knowledge.ts';
import type { Call } from '../calls/call.ts';
import { DONE, HELD_ELSEWHERE, NOT_THERE, NOT_YET, OUTDATED } from '../calls/mapCalls.ts';
import { readId } from '../ids.ts';
import { Refusal } from '../refusal.ts';
import { includesRoom, isFileOf, parseObject, readMapText, savedRooms } from '../store/mapText.ts';

/**
 * For a page whose room is gone. The page sends how much it knows of the room, the map with which the room began, and `opened`:
 * the rooms whose work was in that map. If the page knows all that is stored, and nobody else works on the map, the room begins
 * again. Otherwise the page has to open the stored map. In the answer, `kept` is what the service still has of the room's values,
 * and `isOlder` tells that somebody has put an older map back.
 */
export async function beginAgain(call: Call): Promise<unknown> {
  if (call.isOutdated) return OUTDATED;
  const { maps, rooms, turns, windows } = call.service;
  const key = readId(call.query('mapKey'));
  const end = call.text.indexOf('\n');
  const said = parseObject(call.text.slice(0, end));
  const id = readId(String(said.room));
  if (!key || !id) throw new Refusal(400, 'The request names no room of a map.');
  const opened = readRooms(said.opened).filter(({ room }) => room !== id);
  return turns.run(key, async () => {
    const found = await maps.read(key);
    // What the page knows is better than another map that somebody has put there.
    const storedMap = found && isFileOf(key, found) ? found : undefined;
    const map = readMapText(call.text.slice(end), (name) =>
      storedMap?.isUnnamed ? '' : (storedMap?.name ?? name),
    );
    const firstMap = { ...storedMap, ...map, shared: opened };
    if (!storedMap) await maps.repair(key, firstMap);
    if (!maps.isThere(key)) return { ...NOT_THERE, isDeleted: true };
    const storedRooms = savedRooms(storedMap ?? firstMap);
    const saved = storedRooms.find(({ room }) => room === id)?.state ?? '';
    const room = await rooms.findOrResume(key);
    if (room?.id === id) return { ...DONE, saved, kept: textOfState(room.state), isOlder: false };
    if (!room && (await windows.isHeld(key))) return HELD_ELSEWHERE;
    const knowsAll = includesRoom(readRooms([...opened, said]), storedRooms.at(-1));
    // A map remembers only its latest rooms. Once it has forgotten some, a missing one doesn't mean that the map is older.
    const isOlder = !includesRoom(storedRooms, opened.at(-1)) && (knowsAll || storedRooms.length < MAX_ROOMS);
    const isFree = isOlder || !room?.pages.length;
    if (!knowsAll || !isFree) return { ...NOT_YET, saved, kept: saved, isOlder };
    if (isOlder) await maps.repair(key, firstMap);
    await rooms.beginAgain(key, id, firstMap);
    return { ...DONE, saved, kept: saved, isOlder };
  });
}
