// The rooms of all maps that are open somewhere, or hold changes that nobody has saved.
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { ifWritable, replaceFile, type Turns } from '../store/files.ts';
import { type MapStore, recordOf } from '../store/maps.ts';
import { savedRooms } from '../store/mapText.ts';
import { type Member, Room } from './room.ts';
import { RoomFile, type StoredRoom } from './roomFile.ts';
import { knows, readState, type State } from './states.ts';

/** How long a room waits for somebody whose line broke, although everything is saved. */
const PATIENCE = 10 * 60_000;

interface OpenRoom {
  readonly room: Room;
  /** Whose line broke may come back, and has undo only in the same room. By a clock that nobody sets. */
  waitsUntil: number;
}

/** Calls about one map must take turns, but for `leave`, which waits for its own. */
export class Rooms {
  readonly #open = new Map<string, OpenRoom>();

  constructor(
    private readonly maps: MapStore,
    private readonly turns: Turns,
  ) {}

  /** The room of a map, if it has one. */
  async find(key: string): Promise<Room | undefined> {
    return (await this.#find(key))?.room;
  }

  /** The room in which a page has been before, unless it has ended or somebody has deleted the map. */
  async findAgain(key: string, id: string): Promise<Room | undefined> {
    const room = this.maps.isThere(key) ? await this.find(key) : undefined;
    return room?.id === id ? room : undefined;
  }

  async #find(key: string): Promise<OpenRoom | undefined> {
    const open = this.#open.get(key);
    if (open) return open;
    const file = this.#fileOf(key);
    const stored = await file.read();
    // After a restart everybody comes back.
    return stored && this.#keep(key, new Room(file, stored), performance.now() + PATIENCE);
  }

  #keep(key: string, room: Room, waitsUntil = 0): OpenRoom {
    const open = { room, waitsUntil };
    this.#open.set(key, open);
    return open;
  }

  /** The room for a page that opens the map: the one that is there, or a new one that begins with the stored map. */
  async enter(key: string): Promise<Room> {
    await this.#endWhenDone(key);
    const found = await this.find(key);
    if (found) return found;
    await ifWritable(rm(this.#beginningOf(key), { force: true }));
    return this.#begin(key, { id: randomUUID(), updates: [] });
  }

  async #begin(key: string, begun: StoredRoom, waitsUntil?: number): Promise<Room> {
    const file = this.#fileOf(key);
    await ifWritable(file.replace(begun));
    return this.#keep(key, new Room(file, begun), waitsUntil).room;
  }

  /**
   * A room that was lost takes the place of the one that is there, with these values. `beginning` is the record from which
   * everybody in it has started, unless that is the stored one.
   */
  async beginAgain(key: string, begun: StoredRoom, beginning?: string): Promise<void> {
    await this.end(key);
    // The first line of a map's file tells about it.
    if (beginning) await replaceFile(this.#beginningOf(key), `\n${beginning}\n`);
    await this.#begin(key, begun, performance.now() + PATIENCE);
  }

  /** `isLost` tells that the line broke. */
  leave(key: string, room: Room, member: Member, isLost: boolean): void {
    room.leave(member);
    const open = this.#open.get(key);
    if (open?.room !== room || room.size > 0) return;
    const end = () => this.turns.take(key, () => this.#endWhenDone(key)).catch(console.error);
    if (isLost) {
      open.waitsUntil = performance.now() + PATIENCE;
      setTimeout(end, PATIENCE).unref();
    } else void end();
  }

  /** When people last worked on a map that they have not saved since. */
  async lastWork(key: string): Promise<Date | undefined> {
    return this.#fileOf(key).changed();
  }

  /** The map's record with which its room began: everybody starts from the same one. */
  async beginning(key: string): Promise<string | undefined> {
    const kept = this.#beginningOf(key);
    return existsSync(kept) ? recordOf(await readFile(kept, 'utf8')) : this.maps.read(key);
  }

  /** To be called before a save replaces the stored map. */
  async keepBeginning(key: string): Promise<void> {
    const kept = this.#beginningOf(key);
    if (!existsSync(kept)) await replaceFile(kept, await readFile(this.maps.fileOf(key)));
  }

  /** What the stored map knows of the room's values. */
  async savedState(key: string, room: Room): Promise<State> {
    const rooms = savedRooms(await this.maps.head(key));
    return readState(rooms.find((saved) => saved.room === room.id)?.state ?? '');
  }

  /** Nobody is in the room, or expected, and the stored map holds everything. */
  async #endWhenDone(key: string): Promise<void> {
    const open = await this.#find(key);
    await open?.room.heard;
    if (!open || open.room.size > 0 || performance.now() < open.waitsUntil) return;
    if (knows(await this.savedState(key, open.room), open.room.state)) await this.end(key);
  }

  /** Forgets what has not been saved. */
  async end(key: string): Promise<void> {
    const open = this.#open.get(key);
    this.#open.delete(key);
    await open?.room.close();
    await ifWritable(this.#fileOf(key).remove());
    await ifWritable(rm(this.#beginningOf(key), { force: true }));
  }

  /** The service stops; whoever is there comes back when it runs again. */
  async close(): Promise<void> {
    await Promise.all(Array.from(this.#open.values(), ({ room }) => room.close()));
    this.#open.clear();
  }

  #fileOf(key: string): RoomFile {
    return new RoomFile(join(this.maps.folderOf(key), 'room.values'));
  }

  #beginningOf(key: string): string {
    return join(this.maps.folderOf(key), 'room.jsonl');
  }
}
