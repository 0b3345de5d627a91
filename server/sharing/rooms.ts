/** The rooms of all maps that are open somewhere, or hold changes that nobody has saved. */
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import {
  knows,
  readState,
  type SavedRoom,
  type State,
  textOfState,
} from '../../src/sharing/transport/knowledge.ts';
import { Refusal } from '../refusal.ts';
import { ifWritable, type KeyedQueue, statOf } from '../store/files.ts';
import { damaged } from '../store/mapLines.ts';
import type { MapStore } from '../store/maps.ts';
import { includesRoom, type MapText, savedRooms } from '../store/mapText.ts';
import { MAX_BYTES_WITHOUT_VALUES, type StoredRoom } from '../store/roomUpdates.ts';
import { type Remains, readRemains } from './remains.ts';
import { COPY_SET_ASIDE, Room, type RoomMember } from './room.ts';
import { RoomFile } from './roomFile.ts';
import { salvage } from './salvage.ts';

/** Milliseconds for which a room stays open for a page that lost its connection, even when everything is saved. */
const TIMEOUT = 10 * 60_000;

const DAMAGED_NEWS =
  'A file of this map was damaged on the server. Some of the latest changes may be missing; the damaged file is kept.';

const REPLACED_NEWS =
  'Somebody has put an earlier copy of this map on the server. What was saved later is missing there.';

interface OpenRoom {
  readonly room: Room;
  readonly file: RoomFile;
  /** Pages that lost their connection. They may come back, and can undo only in the same room. */
  readonly lostPages: Set<string>;
  /** Whether pages that this room has never seen may come back: from before a restart, or from an earlier room. */
  awaitsEarlierPages: boolean;
  /** Whether any page has connected. Until then, the one that has just loaded the map may still be about to. */
  wasJoined: boolean;
  /** Runs out when nobody has opened the map, or lost the connection, for `TIMEOUT`. */
  readonly timeout: NodeJS.Timeout;
}

/**
 * Callers run these methods in the map's turn (`turns.run`), as only one call at a time may work on a map. Only `leave` and
 * `close` take a turn themselves, and `lastWork` needs none.
 */
export class Rooms {
  readonly #open = new Map<string, OpenRoom>();
  /** For each map, a message for everybody who opens it. Kept until everybody has left the map. */
  readonly #news = new Map<string, string>();
  /** For each map, which person has already got which message. */
  readonly #readers = new Map<string, Set<string>>();
  /** By the monotonic clock, since the system's clock may be set. */
  readonly #started = performance.now();

  constructor(
    private readonly maps: MapStore,
    private readonly turns: KeyedQueue,
  ) {}

  /** The room of a map, if it has one. It is opened if it only lies on the disk, as after a restart. */
  async findOrResume(key: string): Promise<Room | undefined> {
    return (await this.#findOrResume(key))?.room;
  }

  /** The room for a page that opens the map: the one that is there, or a new one that begins with the stored map. */
  async findOrOpen(key: string): Promise<Room> {
    const earlier = this.#open.get(key);
    if (earlier && (await earlier.file.isReplacedByHand())) {
      // A map never changes while people work on it, so files put there by hand are only read when nobody is in the room.
      await (earlier.room.pages.length > 0 ? tryToFlush(earlier) : this.#reopen(key, earlier));
    } else if (earlier?.wasJoined && (await isDeserted(earlier)) && (await this.#isSaved(key, earlier)))
      await this.end(key);
    const openRoom = (await this.#findOrResume(key)) ?? (await this.#openFromFiles(key));
    if (!openRoom) throw damaged();
    // The room may have been opened anew: it still waits for pages that lost their connection.
    if (earlier) openRoom.awaitsEarlierPages ||= earlier.awaitsEarlierPages || earlier.lostPages.size > 0;
    openRoom.timeout.refresh();
    return openRoom.room;
  }

  /** Files put there by hand may hold more than the room does: closes it, and opens the map again with both. */
  async #reopen(key: string, openRoom: OpenRoom): Promise<void> {
    const { file, room } = openRoom;
    await room.whenHeard;
    try {
      await file.checkStoredMap();
    } catch {
      return;
    }
    this.#news.delete(key);
    const values = (await file.hasAll()) ? [] : [room.values];
    await this.#close(key);
    await this.#openFromFiles(key, values);
  }

  /** Lets a page into the room with this id. Returns undefined when that has ended, or somebody has deleted the map. */
  async letIn(key: string, id: string, member: RoomMember): Promise<Room | undefined> {
    const openRoom = this.maps.isThere(key) ? await this.#findOrResume(key) : undefined;
    if (openRoom?.room.id !== id) return undefined;
    openRoom.wasJoined = true;
    openRoom.room.enter(member);
    return openRoom.room;
  }

  /** `isLost`: the connection broke, so the page may come back. */
  leave(key: string, room: Room, member: RoomMember, isLost: boolean): void {
    room.leave(member);
    const openRoom = this.#open.get(key);
    if (openRoom?.room !== room) return;
    if (isLost) {
      openRoom.lostPages.add(member.page);
      openRoom.timeout.refresh();
    } else {
      openRoom.lostPages.delete(member.page);
      this.#closeIfUnused(key);
    }
  }

  async #findOrResume(key: string): Promise<OpenRoom | undefined> {
    return (
      this.#open.get(key) ?? (existsSync(this.maps.valuesPath(key)) ? this.#openFromFiles(key) : undefined)
    );
  }

  /**
   * Opens a map's room from the files that are left. The stored room goes on if it can. If the stored map has changes that the
   * room lacks, as after a power cut or when somebody has put an old copy back, a new room begins with the stored map, and takes
   * over only the values that this lacks. `values` are some that the disk may lack. Returns undefined when no map can be read.
   */
  async #openFromFiles(key: string, values: readonly Uint8Array[] = []): Promise<OpenRoom | undefined> {
    const remains = await readRemains(this.maps, key);
    const { map, beginning, room: stored, isDamaged } = remains;
    const isMapOlder = beginning && !includesRoom(savedRooms(map), savedRooms(beginning).at(-1));
    const latest = map && !isMapOlder ? map : beginning;
    if (!latest) return undefined;
    const lastSaved = await this.maps.lastSavedRoom(key);
    this.#readers.delete(key);
    const news = isDamaged ? DAMAGED_NEWS : await this.maps.takeNews(key);
    if (news) this.#news.set(key, news);
    const resumed = values.length === 0 ? this.#resume(key, remains, lastSaved) : undefined;
    if (map) await this.#noteStoredMap(key, map, lastSaved, resumed);
    // Soon after a restart, the pages from before it come back.
    if (resumed)
      return this.#add(key, { ...resumed, awaitsEarlierPages: performance.now() - this.#started < TIMEOUT });
    const isReplaced = map && !includesRoom(savedRooms(latest), lastSaved);
    // Something is missing if the map's own file is, or if a stored room can't go on. Only rooms of earlier versions have no id:
    // they never go on, but have lost nothing.
    const lacksWork = values.length === 0 && (!map || stored?.id);
    if (isReplaced) this.#news.set(key, REPLACED_NEWS);
    else if (lacksWork) this.#news.set(key, DAMAGED_NEWS);
    const updates = [...values, ...(stored?.updates ?? [])];
    return this.#openNew(key, { id: randomUUID(), updates: [salvage(updates, savedRooms(latest))] }, latest);
  }

  /** Notes which map is stored, and whether it was put there by hand while the room goes on without it. */
  async #noteStoredMap(
    key: string,
    map: MapText,
    lastSaved: SavedRoom | undefined,
    openRoom?: Pick<OpenRoom, 'room' | 'file'>,
  ): Promise<void> {
    // An earlier copy was put there, while the room has all later work: `checkStoredMap` is going to set the copy aside.
    if (
      openRoom &&
      includesRoom([workIn(openRoom.room)], lastSaved) &&
      !includesRoom(savedRooms(map), lastSaved)
    )
      return;
    const isUnseen =
      openRoom && openRoom.file.beginning !== map.record && (await this.maps.isReplacedByHand(key));
    await this.maps.noteStoredMap(key, map, { isUnseen });
  }

  /**
   * Opens the room that has these files; undefined if it can't go on, as when no whole map is left, or only one from before the
   * last save. The pages that were in it then find it gone, and send what they have (`beginAgain`).
   */
  #resume(
    key: string,
    { map, beginning, room: stored, versions }: Remains,
    lastSaved: SavedRoom | undefined,
  ) {
    const { id, updates = [] } = stored ?? {};
    const [saved, earlier] = [savedRooms(map), savedRooms(beginning)];
    const isSuperseded = [saved, earlier].some((rooms) => rooms.slice(0, -1).some(({ room }) => room === id));
    const others = saved.filter(({ room }) => room !== id);
    // If the beginning lacks the work of the room before this one, it is an older file.
    const firstMap = beginning && includesRoom(earlier, others.at(-1)) ? beginning : (map ?? beginning);
    const isMapLost = !map && !versions.beginning;
    if (!id || !firstMap || isSuperseded || isMapLost) return undefined;
    const file = new RoomFile(this.maps, key, firstMap, versions);
    const room = new Room(file, { id, updates });
    const known = saved.find(({ room }) => room === id)?.state ?? '';
    const lacksSaved =
      !knows(room.state, readState(known)) ||
      !includesRoom([...savedRooms(firstMap), workIn(room)], lastSaved);
    return room.hasGap || lacksSaved ? undefined : { room, file };
  }

  /**
   * Opens a lost room again, under its old id, in place of the current one, whose values it takes over. `map` is the map with
   * which the lost room had begun.
   */
  async beginAgain(key: string, id: string, map: MapText): Promise<void> {
    const earlier = await this.findOrResume(key);
    const updates = earlier ? [salvage([earlier.values], savedRooms(map))] : [];
    // Only closed, not ended: its file must stay until the new room's replaces it.
    await this.#close(key);
    const openRoom = await this.#openNew(key, { id, updates }, map);
    openRoom.awaitsEarlierPages = true;
    this.#news.delete(key);
  }

  /** A new room, which begins with this map. */
  #openNew(key: string, newRoom: StoredRoom, map: MapText): Promise<OpenRoom> {
    const file = new RoomFile(this.maps, key, map);
    return this.#add(key, { file, room: new Room(file, newRoom), awaitsEarlierPages: false });
  }

  async #add(key: string, found: Omit<OpenRoom, 'timeout' | 'lostPages' | 'wasJoined'>): Promise<OpenRoom> {
    // A full or read-only disk must not keep people from opening the map. The room tells its pages about it.
    await found.room.flush().catch(() => {});
    const giveUp = () => {
      openRoom.awaitsEarlierPages = false;
      openRoom.lostPages.clear();
      this.#closeIfUnused(key);
    };
    const timeout = setTimeout(giveUp, TIMEOUT).unref();
    const openRoom = { ...found, lostPages: new Set<string>(), wasJoined: false, timeout };
    this.#open.set(key, openRoom);
    return openRoom;
  }

  /** When nobody needs the room any more, ends it if everything is saved, or else closes it and leaves its files. */
  #closeIfUnused(key: string): void {
    const closeOrEnd = async () => {
      const earlier = this.#open.get(key);
      if (!earlier || !(await isDeserted(earlier))) return;
      const newsBefore = this.newsOf(key);
      const isFree = earlier.room.pages.length === 0;
      if (isFree && (await earlier.file.isReplacedByHand())) await this.#reopen(key, earlier);
      const openRoom = this.#open.get(key);
      if (!openRoom) return;
      if (await this.#isSaved(key, openRoom)) await this.end(key);
      else if (await tryToFlush(openRoom)) await this.#close(key);
      else openRoom.timeout.refresh();
      // A message that came up only here has not been shown to anybody yet, so it stays.
      if (this.newsOf(key) === newsBefore) this.#news.delete(key);
    };
    this.turns.run(key, closeOrEnd).catch(console.error);
  }

  async #isSaved(key: string, openRoom: OpenRoom): Promise<boolean> {
    return (
      (await tryToFlush(openRoom)) && knows(await this.savedState(key, openRoom.room), openRoom.room.state)
    );
  }

  newsOf(key: string): string | undefined {
    const openRoom = this.#open.get(key);
    // A page has brought changes that the room lacked, so what was missing is there again.
    if (openRoom?.room.hasRecoveredWork && this.#news.get(key) === DAMAGED_NEWS) this.#news.delete(key);
    return this.#news.get(key) ?? (openRoom?.file.hasSetCopyAside ? COPY_SET_ASIDE : undefined);
  }

  /** The message for a person who opens the map; undefined when they have already got it. */
  newsFor(key: string, person: string): string | undefined {
    const news = this.newsOf(key);
    const readers = this.#readers.get(key) ?? new Set();
    const isRead = readers.has(`${person} ${news}`);
    this.#readers.set(key, readers.add(`${person} ${news}`));
    return isRead ? undefined : news;
  }

  /** Restores what is left of a map whose files are all damaged. Returns whether it can be opened now. */
  async rescue(key: string): Promise<boolean> {
    const openRoom = (await this.#findOrResume(key)) ?? (await this.#openFromFiles(key));
    await openRoom?.room.flush().catch(() => {});
    return !(await this.maps.isDamaged(key));
  }

  /** When people last worked on a map that they have not saved since. */
  async lastWork(key: string): Promise<Date | undefined> {
    const file = await statOf(this.maps.valuesPath(key)).catch(() => undefined);
    // The file is there as soon as somebody opens the map, but then holds no values.
    return file && file.size > MAX_BYTES_WITHOUT_VALUES ? file.mtime : undefined;
  }

  /** The map's record with which its room began: everybody starts from the same one. */
  async beginning(key: string): Promise<string | undefined> {
    return this.#open.get(key)?.file.beginning ?? (await this.maps.read(key))?.record;
  }

  /** To be called before a save replaces the stored map. Throws when the disk does not take what the room holds. */
  async keepBeginning(key: string): Promise<void> {
    const openRoom = await this.#findOrResume(key);
    await openRoom?.room.flush();
    await openRoom?.file.keepBeginning();
  }

  /** How much of the room's values the stored map has. */
  async savedState(key: string, { id }: Room): Promise<State> {
    return readState((await this.#savedRooms(key)).find(({ room }) => room === id)?.state ?? '');
  }

  async #savedRooms(key: string): Promise<readonly SavedRoom[]> {
    try {
      return savedRooms(await this.maps.head(key));
    } catch (error) {
      // A damaged map counts as one that has none of them.
      if (error instanceof Refusal) return [];
      throw error;
    }
  }

  /** Ends the room, and removes its files with all that has not been saved. */
  async end(key: string): Promise<void> {
    const file = this.#open.get(key)?.file;
    await this.#close(key);
    if (file) await ifWritable(file.remove());
  }

  async #close(key: string): Promise<void> {
    const openRoom = this.#open.get(key);
    this.#open.delete(key);
    clearTimeout(openRoom?.timeout);
    await openRoom?.room.close();
    if (openRoom?.file.hasSetCopyAside) this.#news.set(key, COPY_SET_ASIDE);
  }

  /** For the end of the service. Pages connect again when it is back. */
  async close(): Promise<void> {
    const newsBefore = new Map([...this.#open.keys()].map((key) => [key, this.newsOf(key)]));
    const close = async (key: string) => {
      const openRoom = this.#open.get(key);
      if (openRoom)
        await ((await openRoom.file.isReplacedByHand()) ? this.#reopen(key, openRoom) : tryToFlush(openRoom));
      await this.#close(key);
    };
    await Promise.all([...this.#open.keys()].map((key) => this.turns.run(key, () => close(key))));
    // A message that came up only here has not been shown to anybody yet: it is stored until after the restart.
    const hasUnreadNews = ([key, news]: [string, string]) => news !== newsBefore.get(key);
    await Promise.all(
      [...this.#news].filter(hasUnreadNews).map(([key, news]) => this.maps.leaveNews(key, news)),
    );
  }
}

/** What a stored map would say of this room if it held all of the room's values. */
const workIn = ({ id, state }: Room): SavedRoom => ({ room: id, state: textOfState(state) });

/** Whether no page is connected, or expected back. */
async function isDeserted({ room, awaitsEarlierPages, lostPages }: OpenRoom): Promise<boolean> {
  await room.whenHeard;
  return room.size === 0 && !awaitsEarlierPages && lostPages.size === 0;
}

/** Whether the disk has all that the room holds. */
const tryToFlush = ({ room }: OpenRoom): Promise<boolean> =>
  room.flush().then(
    () => true,
    () => false,
  );
