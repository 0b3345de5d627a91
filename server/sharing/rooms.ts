// The rooms of all maps that are open somewhere, or hold changes that nobody has saved.
import { randomUUID } from 'node:crypto';
import { Refusal } from '../refusal.ts';
import { ifWritable, type Turns } from '../store/files.ts';
import { linesOf, recordIn } from '../store/mapLines.ts';
import type { MapStore } from '../store/maps.ts';
import { type MapText, savedRooms } from '../store/mapText.ts';
import { type Member, Room } from './room.ts';
import { RoomFile, type StoredRoom } from './roomFile.ts';
import { salvage } from './salvage.ts';
import { knows, readState, type SavedRoom, type State } from './states.ts';

/** Milliseconds for which a room waits for somebody whose line broke, although everything is saved. */
const PATIENCE = 10 * 60_000;

interface OpenRoom {
  readonly room: Room;
  readonly file: RoomFile;
  /** Pages whose line broke: they may come back, and have undo only in the same room. */
  readonly lost: Set<string>;
  /** So may those who were there before the service began. */
  isAwaited: boolean;
  /** Runs out when for long nobody has opened the map, or lost a line to the room. */
  readonly patience: NodeJS.Timeout;
}

/** Calls about one map must take turns, but for `leave`, which waits for its own. */
export class Rooms {
  readonly #open = new Map<string, OpenRoom>();
  /** By a clock that nobody sets. */
  readonly #started = performance.now();

  constructor(
    private readonly maps: MapStore,
    private readonly turns: Turns,
  ) {}

  /** The room of a map, if it has one. */
  async find(key: string): Promise<Room | undefined> {
    return (await this.#find(key))?.room;
  }

  /** The room for a page that opens the map: the one that is there, or a new one that begins with the stored map. */
  async enter(key: string): Promise<Room> {
    const found = await this.#find(key);
    if (found && (await isDeserted(found)) && (await this.#isSaved(key, found))) await this.end(key);
    const open = (await this.#find(key)) ?? (await this.#begin(key));
    open.patience.refresh();
    return open.room;
  }

  /** Lets a page into the room that it knows, unless that has ended or somebody has deleted the map. */
  async letIn(key: string, id: string, member: Member): Promise<Room | undefined> {
    const room = this.maps.isThere(key) ? await this.find(key) : undefined;
    if (room?.id !== id) return undefined;
    room.enter(member);
    return room;
  }

  /** `isLost` tells that the line broke. */
  leave(key: string, room: Room, member: Member, isLost: boolean): void {
    room.leave(member);
    const open = this.#open.get(key);
    if (open?.room !== room) return;
    if (isLost) {
      open.lost.add(member.page);
      open.patience.refresh();
    } else {
      open.lost.delete(member.page);
      this.#rest(key);
    }
  }

  /**
   * Two files of a map hold work, and this tells which one wins. As long as the room's file lacks nothing, that one does:
   * its values go on top of the map with which the room began, and the result is never older than the stored map. After a
   * power cut, or when somebody has put an old copy back, the stored map may know more, or hold the work of later rooms. Then
   * it wins, and only those values go on top that it doesn't have.
   */
  async #find(key: string): Promise<OpenRoom | undefined> {
    const open = this.#open.get(key);
    if (open) return open;
    const file = this.#fileOf(key);
    const stored = await file.read();
    if (!stored) return undefined;
    const { id, updates } = stored;
    const saved = await this.#saved(key);
    const isOver = saved.slice(0, -1).some(({ room }) => room === id);
    const room = id && !isOver && new Room(file, { id, updates });
    if (room && !room.hasGap && knows(room.state, await this.savedState(key, room))) {
      // After a restart everybody comes back.
      return this.#add(key, { room, file, isAwaited: performance.now() - this.#started < PATIENCE });
    }
    return this.#begin(key, salvage(updates, saved));
  }

  /** A new room, with these values on top of the stored map. */
  async #begin(key: string, ...updates: Uint8Array[]): Promise<OpenRoom> {
    return this.#fill(key, { id: randomUUID(), updates });
  }

  /**
   * A room that was lost takes the place of the one that is there, with all that was written in that meanwhile. `map` is the
   * one with which everybody in the lost room had started.
   */
  async beginAgain(key: string, id: string, map: MapText): Promise<void> {
    const there = await this.find(key);
    const updates = there ? [salvage([there.values], savedRooms(map))] : [];
    // Its file stays until another one takes its place.
    await this.#close(key);
    const open = await this.#fill(key, { id, updates }, linesOf(map));
    open.isAwaited = true;
  }

  async #fill(key: string, begun: StoredRoom, map?: string): Promise<OpenRoom> {
    const file = this.#fileOf(key);
    await file.begin(map);
    const room = new Room(file, begun);
    // A disk that is full, or can only be read, must not keep the map shut. The room tells its pages of it.
    await room.keep().catch(() => {});
    return this.#add(key, { room, file, isAwaited: false });
  }

  #add(key: string, found: Omit<OpenRoom, 'patience' | 'lost'>): OpenRoom {
    const giveUp = () => {
      open.isAwaited = false;
      open.lost.clear();
      this.#rest(key);
    };
    const open = { ...found, lost: new Set<string>(), patience: setTimeout(giveUp, PATIENCE).unref() };
    this.#open.set(key, open);
    return open;
  }

  /** If nobody needs the room any more it ends, or what nobody has saved waits on the disk alone. */
  #rest(key: string): void {
    const rest = async () => {
      const open = this.#open.get(key);
      if (!open || !(await isDeserted(open))) return;
      if (await this.#isSaved(key, open)) await this.end(key);
      else if (await isKept(open)) await this.#close(key);
      else open.patience.refresh();
    };
    this.turns.take(key, rest).catch(console.error);
  }

  async #isSaved(key: string, { room }: OpenRoom): Promise<boolean> {
    return knows(await this.savedState(key, room), room.state);
  }

  /** When people last worked on a map that they have not saved since. */
  async lastWork(key: string): Promise<Date | undefined> {
    return this.#fileOf(key).changed();
  }

  /** The map's record with which its room began: everybody starts from the same one. */
  async beginning(key: string): Promise<string | undefined> {
    const kept = this.#open.get(key)?.file.beginning;
    return kept === undefined ? this.maps.read(key) : recordIn(kept);
  }

  /** To be called before a save replaces the stored map. Throws when the disk does not take what the room holds. */
  async keepBeginning(key: string): Promise<void> {
    const open = await this.#find(key);
    await open?.room.keep();
    await open?.file.keepBeginning();
  }

  /** What the stored map knows of the room's values. */
  async savedState(key: string, { id }: Room): Promise<State> {
    return readState((await this.#saved(key)).find(({ room }) => room === id)?.state ?? '');
  }

  async #saved(key: string): Promise<readonly SavedRoom[]> {
    try {
      return savedRooms(await this.maps.head(key));
    } catch (error) {
      // A damaged map tells nothing.
      if (error instanceof Refusal) return [];
      throw error;
    }
  }

  /** Forgets what has not been saved. */
  async end(key: string): Promise<void> {
    await this.#close(key);
    await ifWritable(this.#fileOf(key).remove());
  }

  async #close(key: string): Promise<void> {
    const open = this.#open.get(key);
    this.#open.delete(key);
    clearTimeout(open?.patience);
    await open?.room.close();
  }

  /** The service stops; whoever is there comes back when it runs again. */
  async close(): Promise<void> {
    await Promise.all([...this.#open.values()].map(isKept));
    await Promise.all([...this.#open.keys()].map((key) => this.#close(key)));
  }

  #fileOf(key: string): RoomFile {
    return new RoomFile(this.maps, key);
  }
}

/** Nobody is there, or expected. */
async function isDeserted({ room, isAwaited, lost }: OpenRoom): Promise<boolean> {
  await room.heard;
  return room.size === 0 && !isAwaited && lost.size === 0;
}

/** Whether the disk has all that the room holds. */
const isKept = ({ room }: OpenRoom): Promise<boolean> =>
  room.keep().then(
    () => true,
    () => false,
  );
