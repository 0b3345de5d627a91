/** Opens, saves and closes stored maps. */

import { randomUUID } from 'node:crypto';
import { toBase64 } from 'lib0/buffer';
import { base64urlsafe } from '../../src/foundation/texts/codecs.ts';
import { knows, readState, type SavedRoom, textOfState } from '../../src/sharing/transport/knowledge.ts';
import { MapError } from '../../src/shell/maps/service/errorNumbers.ts';
import { readId } from '../ids.ts';
import { metaFor } from '../person.ts';
import { Refusal } from '../refusal.ts';
import type { Room } from '../sharing/room.ts';
import { ifWritable, replaceFile } from '../store/files.ts';
import type { MapStore } from '../store/maps.ts';
import {
  type MapText,
  oldNamesOf,
  parseObject,
  readMapText,
  savedRooms,
  withRoom,
} from '../store/mapText.ts';
import { readPictureFormat } from '../store/pictureFormat.ts';
import { readTemplate } from '../store/templates.ts';
import { cleanName, DEFAULT_NAME, readPageAddress } from '../titles.ts';
import type { Call, Service } from './call.ts';

export const LIST_ADDRESS = '/UserSpace/Index';

/** The page goes back to the list of maps. */
export const NOT_THERE = { error: MapError.notThere };
export const HELD_ELSEWHERE = { error: MapError.heldElsewhere };
/** The page asks where the map opens, and goes there. */
export const OUTDATED = { error: MapError.outdated };
export const DONE = { error: 0 };

const SET_ASIDE =
  'Somebody had put another copy of this map on the server. That copy is kept beside the map as it is saved now.';

/** The page lacks something that the stored map has. It tries again when it has received that. */
export const NOT_YET = { error: 0, again: true };

export async function load(call: Call): Promise<unknown> {
  const { service } = call;
  const isShared = call.query('share') === 'true';
  if (isShared && call.isOutdated) return OUTDATED;
  const key = readId(call.query('mapKey'));
  if (!key) return NOT_THERE;
  if (!(await service.maps.head(key)))
    return { ...NOT_THERE, isDeleted: (await service.maps.deletedName(key)) !== undefined };
  const id = call.query('mapInstanceId');
  return service.turns.run(key, async () => {
    const room = isShared ? await openShared(call, key) : undefined;
    if (!room && (isShared || !(await holdAlone(service, key, id)))) return HELD_ELSEWHERE;
    const record = await service.rooms.beginning(key);
    // Only now: before the room is opened, another map's file may lie there.
    const name = (await service.maps.head(key))?.name;
    if (!record || name === undefined) return NOT_THERE;
    const _metadata_ = JSON.stringify(metaFor(call.person, key, id, name));
    const extras = JSON.stringify({ error: 0, _import_: 0, _metadata_, _room_: room });
    call.reply.type('application/json; charset=utf-8');
    // Both are JSON objects with members; joining their texts saves parsing a large map. The name stands last, so that it counts:
    // the record's own may be from before the map was renamed.
    return `${extras.slice(0, -1)},${record.slice(1, -1)},"name":${JSON.stringify(name)}}`;
  });
}

/** What a page needs to edit a map together with others. Undefined while a window that doesn't share has the map. */
async function openShared({ person, service }: Call, key: string) {
  const { maps, rooms, windows } = service;
  if (!(await rooms.findOrResume(key)) && (await windows.isHeld(key))) return undefined;
  await windows.release(key);
  const room = await rooms.findOrOpen(key);
  const saved = await rooms.savedState(key, room);
  return {
    id: room.id,
    values: toBase64(room.values),
    saved: textOfState(saved),
    now: Date.now(),
    rooms: savedRooms(await maps.head(key)),
    told: rooms.newsFor(key, person.id),
  };
}

/** For a page that does not share: false when anybody else has the map. */
async function holdAlone({ rooms, windows }: Service, key: string, id: string): Promise<boolean> {
  const isTaken = (await windows.isHeld(key)) && !(await windows.isHolder(key, id));
  if (isTaken || (await rooms.findOrResume(key))) return false;
  await windows.hold(key, id);
  return true;
}

/** Somebody comes back with work on a map that others have deleted: that brings it back, but none of its published copies. */
export async function restore(call: Call): Promise<unknown> {
  const { maps, turns } = call.service;
  const key = readId(call.query('mapKey'));
  if (!key) return NOT_THERE;
  const isBack = await turns.run(key, async () => (await maps.restore(key)) || maps.isThere(key));
  return isBack ? DONE : NOT_THERE;
}

/** The default name stands for none. */
const givenName = (name = '') => (name === DEFAULT_NAME ? '' : name);

export async function firstSave(call: Call): Promise<unknown> {
  const { service } = call;
  const { windows, turns } = service;
  const page = readPageAddress(call.request.headers.referer);
  const attempt = readId(call.query('attempt')) ?? randomUUID();
  const map = readMapText(call.postedMap(), (name) => givenName(name) || givenName(page.title));
  const wanted = [page.key, attempt].filter((key) => key !== undefined);
  // Somebody else may have begun another map at the same address, and so with the same attempt.
  const tried = { ...map, attempt: `${attempt} ${call.person.id}` };
  const key = await turns.run(`first save ${attempt}`, () => storeNew(service, tried, wanted));
  const id = randomUUID();
  const meta = metaFor(call.person, key, id, map.name);
  if (call.query('close') === 'true') return meta;
  return turns.run(key, async () => {
    if (call.query('share') === 'true') return { ...meta, _room_: await openShared(call, key) };
    await windows.hold(key, id);
    return meta;
  });
}

/** Stores a new map. If an earlier attempt has stored it already, and nobody has changed that one since, replaces it. */
async function storeNew({ maps, rooms, turns }: Service, map: MapText, wanted: string[]): Promise<string> {
  const replace = async (key: string) => {
    const before = await maps.head(key);
    if (before?.attempt !== map.attempt || before?.oldNames) return false;
    const room = await rooms.findOrResume(key);
    if (room && (room.pages.length > 0 || room.state.size > 0)) return false;
    await rooms.end(key);
    await maps.replace(key, map);
    return true;
  };
  for (const key of wanted) if (await turns.run(key, () => replace(key))) return key;
  return maps.create(map, wanted);
}

export async function save(call: Call): Promise<unknown> {
  const { maps, windows, turns } = call.service;
  // Somebody may have deleted the map meanwhile: whoever saves it brings it back. If it is gone for good, `storedMapKey` says so.
  await restore(call);
  const key = call.storedMapKey();
  const id = call.query('mapInstanceId');
  // Windows that don't share have no room. Their save gets a new id, so that other pages see that they lack it.
  const saved = { room: call.query('room') || randomUUID(), state: call.query('state') };
  const read = async (unseen?: readonly string[]) => {
    const before = await maps.head(key);
    const oldNames = before?.oldNames ?? [];
    const isNew = (name: string) => givenName(name) !== '' && !oldNames.includes(name);
    const nameBefore = before?.isUnnamed ? '' : givenName(before?.name);
    const nameFor = (name: string) => (nameBefore && isNew(name) ? name : nameBefore);
    const map = readMapText(call.postedMap(), nameFor);
    return {
      ...map,
      // Some browsers let a page draw no picture.
      thumb64: map.thumb64 || (before?.thumb64 ?? ''),
      oldNames: before ? oldNamesOf(before, map.name) : [],
      shared: withRoom(before, { ...saved, unseen }),
    };
  };
  return turns.run(key, async () => {
    // Before an outdated page tries again, it asks for its room, and learns that it is outdated.
    if (call.query('room')) return call.isOutdated ? NOT_YET : saveShared(call.service, key, saved, read);
    if (!(await windows.isHolder(key, id))) return HELD_ELSEWHERE;
    await maps.replace(key, await read());
    if (call.query('close') === 'true') await windows.close(key, id);
    else await windows.hold(key, id);
    return DONE;
  });
}

/** Never replaces a newer state by an older one: the stored map then has all that was to be saved. */
async function saveShared(
  { maps, rooms }: Service,
  key: string,
  save: SavedRoom,
  read: (unseen: readonly string[]) => Promise<MapText>,
): Promise<unknown> {
  const room = await rooms.findOrResume(key);
  const state = readState(save.state);
  if (room?.id !== save.room || !knows(room.state, state)) return NOT_YET;
  const saved = await rooms.savedState(key, room);
  if (!knows(state, saved)) return knows(saved, state) ? DONE : NOT_YET;
  // This also repairs a damaged map file, which is read next.
  await rooms.keepBeginning(key);
  const text = await read(room.unseen);
  const isForeign = await maps.isReplacedByHand(key);
  await maps.replace(key, text);
  if (isForeign) room.tell(SET_ASIDE);
  return DONE;
}

/**
 * Called when a page closes a map. Discards the changes since the last save if the page names its `room`, and nobody else has
 * made any or has the map open. A draft is removed as a whole: a map that came from a file and was never saved since. So is a new
 * one that the page has left `unchanged`, unless somebody has written there: the page may not have heard of that yet.
 */
export async function discard(call: Call): Promise<unknown> {
  const { maps, rooms, windows, turns } = call.service;
  const key = readId(call.query('mapKey'));
  if (!key) return DONE;
  return turns.run(key, async () => {
    await windows.close(key, call.query('mapInstanceId'));
    const draft = call.query('draft');
    const isDraft = /^(true|unchanged)$/.test(draft) && savedRooms(await maps.head(key)).length === 0;
    const room = isDraft || call.query('room') ? await rooms.findOrResume(key) : undefined;
    if (!isDraft) await ifWritable(noteMiddle(maps, key, cleanName(call.query('middle'))));
    if (!isDraft && (!room || room.id !== call.query('room'))) return DONE;
    const writers = room?.writersSince(await rooms.savedState(key, room)) ?? [];
    const isOwn = (page: string) => page.startsWith(call.person.id);
    if (![...(room?.pages ?? []), ...writers].every(isOwn)) return DONE;
    if (draft === 'unchanged' && [...writers].length > 0) return DONE;
    if (isDraft) await maps.remove(key);
    else if (room) await ifWritable(noteDropped(maps, key, room));
    await rooms.end(key);
    return DONE;
  });
}

/** Somebody hides or leaves a map without saving it: the list shows this picture until it is saved, or the changes are discarded. */
export async function keepPicture(call: Call): Promise<unknown> {
  const { maps, turns } = call.service;
  const key = call.storedMapKey();
  const bytes = Buffer.from(call.text, 'base64');
  if (!readPictureFormat(bytes)) throw new Refusal(400, 'The request holds no picture.');
  await turns.run(key, () => replaceFile(maps.leftPicturePath(key), bytes));
  return DONE;
}

/** An unnamed map goes by the text in its middle: stores that as its name, even when the text itself is not saved yet. */
async function noteMiddle(maps: MapStore, key: string, name: string): Promise<void> {
  const map = name ? await maps.read(key) : undefined;
  if (!map?.isUnnamed || map.name === name) return;
  const renamed = { ...map, ...readMapText(map.record, () => name), isUnnamed: true } as const;
  await maps.rename(key, { ...renamed, oldNames: oldNamesOf(map, name) });
}

/** Notes discarded changes as saved. Otherwise, other pages of the person would take the room for lost, and bring it back. */
async function noteDropped(maps: MapStore, key: string, room: Room): Promise<void> {
  const map = await maps.read(key);
  const dropped = withRoom(map, { room: room.id, state: textOfState(room.state) });
  const shared = withRoom({ shared: dropped }, { room: randomUUID(), state: '' });
  if (map) await maps.rename(key, { ...map, shared });
}

/** Takes a map from a window that doesn't share, which can no longer save it then, and returns where the map opens. */
export async function forceOpen(call: Call): Promise<unknown> {
  const { turns, windows } = call.service;
  const key = readId(call.query('mapKey'));
  const readOnly = call.query('readOnly') === 'true';
  const address = key && (await addressToOpen(call.service, key, readOnly));
  if (!address) return { result: LIST_ADDRESS };
  if (readOnly) return { result: address };
  await turns.run(key, () => windows.release(key));
  return { result: address };
}

/** The page address that opens a stored map, also one that was deleted: the browser may have more work for it. */
export async function addressToOpen(
  { maps }: Service,
  key: string,
  readOnly = false,
): Promise<string | undefined> {
  const name = (await maps.head(key))?.name ?? (await maps.deletedName(key));
  if (name === undefined) return undefined;
  return `/Editor/${readOnly ? 'Read' : 'Edit'}/${key}/${randomUUID()}/${base64urlsafe.encode(name)}`;
}

/** Answers what the map is called by now: it may have been renamed on the page of maps. */
export async function keepAlive(call: Call): Promise<unknown> {
  const { maps, windows, turns } = call.service;
  const form = new URLSearchParams(call.text);
  const key = readId(form.get('mapKey') ?? '');
  const id = form.get('mapInstanceId') ?? '';
  if (key) {
    await turns.run(key, async () => {
      if (await windows.isHolder(key, id)) await windows.hold(key, id);
    });
  }
  return { ...DONE, name: key && (await maps.head(key))?.name };
}

/** A starting map. It is a new map each time, and takes its name from the page's title when it is saved. */
export async function getTemplate(call: Call): Promise<unknown> {
  const text = await readTemplate(call.service.settings.templateFolder, call.query('templateId'));
  if (!text) return NOT_THERE;
  return { ...parseObject(text), error: 0, guid: randomUUID(), name: DEFAULT_NAME };
}

export const mapCreated = async (): Promise<unknown> => DONE;
