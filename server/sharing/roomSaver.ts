/** Keeps what a room holds on the disk. When that is full or locked, it tries again until everything is there. */
import type { StoredRoom } from '../store/roomUpdates.ts';
import type { RoomFile } from './roomFile.ts';

/** Milliseconds between attempts when nobody writes or asks. */
const FIRST_DELAY = 1000;
const MAX_DELAY = 60_000;
/** The file is written anew when it has grown by so many bytes, and by several times what it would need. */
const MIN_GROWTH = 1024 * 1024;

interface RoomSaverParts {
  readonly file: RoomFile;
  /** Everything that the room holds now. */
  all(): StoredRoom;
  /** Called when the disk begins to lack something, and when it has everything again. */
  onChange(isKept: boolean): void;
  /** Called when another map, or an old copy, lay in the place of the stored one, and was replaced. */
  onCopySetAside(): void;
  /** Called when it is time for another attempt. */
  onRetry(): void;
}

export class RoomSaver {
  /** Whether the disk has everything, as the room was told last. */
  isKept = true;
  #added = 0;
  #pause = FIRST_DELAY;
  #timer: NodeJS.Timeout | undefined;

  constructor(private readonly parts: RoomSaverParts) {}

  /** Writes updates that the room has applied. If that fails, `ensureWritten` writes them later. */
  async add(updates: readonly Uint8Array[]): Promise<void> {
    await this.parts.file.add(updates).catch(() => {});
    for (const { length } of updates) this.#added += length;
  }

  /** Writes everything anew if anything is missing. Throws the disk's error. */
  async ensureWritten(): Promise<void> {
    const { file, all, onCopySetAside } = this.parts;
    try {
      if (await file.checkStoredMap()) onCopySetAside();
      if (!(await file.isWhole())) await file.replace(all());
    } catch (error) {
      if (this.isKept) console.error('Shared values could not be written:', error);
      this.#tell(false);
      this.#retryLater();
      throw error;
    }
    this.#tell(true);
    this.stop();
  }

  /** Writes everything anew if many changes have made the file far longer than it needs to be. */
  async compact(): Promise<void> {
    if (this.#added < MIN_GROWTH) return;
    const all = this.parts.all();
    const size = all.updates.reduce((sum, { length }) => sum + length, 0);
    if (this.#added < 4 * size) return;
    this.#added = 0;
    // If this fails, the long file still has everything.
    await this.parts.file.replace(all).catch(() => {});
  }

  #tell(isKept: boolean): void {
    if (this.isKept === isKept) return;
    this.isKept = isKept;
    this.parts.onChange(isKept);
  }

  #retryLater(): void {
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined;
      this.#pause = Math.min(2 * this.#pause, MAX_DELAY);
      this.parts.onRetry();
    }, this.#pause).unref();
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#pause = FIRST_DELAY;
  }
}
