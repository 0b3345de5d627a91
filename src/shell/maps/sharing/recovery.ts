/**
 * Sends again what other users may lack: changes that earlier pages of this browser could not send, and those that were lost when
 * the room ended while this page was offline.
 */
import type { Resender } from '../../../sharing/recovery/resender.ts';
import { heardBefore, type KnownRoom } from '../../../sharing/recovery/unsentInMemory.ts';
import {
  EMPTY_STATE,
  readRooms,
  readState,
  type SavedRoom,
  type State,
} from '../../../sharing/transport/knowledge.ts';
import { valuesSince } from '../../../sharing/transport/sharedDocument.ts';
import { timeOf } from '../../../sharing/values.ts';
import { SHARING_VERSION as version } from '../../../sharing/version.ts';
import type { Reply } from '../service/client.ts';
import type { MapNews } from './mapNews.ts';
import type { RoomExchange } from './roomExchange.ts';
import type { SharingParts } from './sharing.ts';
import type { UnsentChanges } from './unsentChanges.ts';

interface RecoveryParts extends Pick<SharingParts, 'activity' | 'activitySignal' | 'identity' | 'service'> {
  readonly room: KnownRoom;
  /** The stored map with which this page entered the room, and which changes of earlier rooms that contained. */
  readonly beginning: { readonly record: Blob; readonly opened: unknown };
  readonly unsentChanges: UnsentChanges;
  readonly resender: Resender;
  readonly exchange: RoomExchange;
  readonly news: MapNews;
  /** What the map holds now, as a save names it to the service. */
  roomState(): SavedRoom;
  /** Called with how much of the shared values the stored map contains. */
  onSaved(state: State): void;
}

/** Pages that are only for reading have none. */
export class Recovery {
  /** How much of the values the service still had when the room was gone, and whether its map came from an older backup. */
  #remains = { kept: EMPTY_STATE, isOlder: false };
  /**
   * Resolves when the browser no longer keeps what was repeated from an earlier room. Before that, `recoverUnsent` would repeat
   * it once more.
   */
  #forgetting: Promise<void> | undefined;

  constructor(private readonly parts: RecoveryParts) {}

  /**
   * The room is gone: asks the service to restore it with what this page knows. Returns undefined when the page has to open the
   * map that is there, since others have gone on with it.
   */
  async restoreRoom(): Promise<Reply | undefined> {
    const { beginning, roomState, identity, onSaved, service } = this.parts;
    const { record, opened } = beginning;
    const said = `${JSON.stringify({ ...roomState(), opened })}\n${await record.text()}`;
    const reply = await service.call('beginAgain', { mapKey: identity.mapKey, version }, said);
    if (reply.kind !== 'done') return reply;
    const { again, saved, kept, isOlder } = reply.record;
    this.#remains = { kept: readState(String(kept)), isOlder: isOlder === true };
    if (again) return undefined;
    this.#noteLost(new Map());
    onSaved(readState(String(saved)));
    return reply;
  }

  /** Counts values as unsent that the service had confirmed and has lost, unless they are there again. */
  #noteLost(there: ReadonlyMap<string, unknown>): void {
    const { unsentChanges, news, room } = this.parts;
    const { kept, isOlder } = this.#remains;
    const lost = [...valuesSince(room.document.doc, kept)].filter(
      ([key, text]) => !unsentChanges.all.has(key) && timeOf(there.get(key)) < timeOf(text),
    );
    unsentChanges.note(new Map(lost));
    if (isOlder || lost.length > 0) news.onBroughtBack();
  }

  get #wasHeard() {
    const { beginning, room } = this.parts;
    return heardBefore(room, readRooms(beginning.opened));
  }

  /** Sends the changes that earlier pages of this browser could not send. */
  async recoverUnsent(): Promise<void> {
    const { resender, exchange, activity, activitySignal, unsentChanges, news } = this.parts;
    await activitySignal.waitUntil(() => !activity.isBusy());
    await this.#forgetting;
    await unsentChanges.takeFromClosedPages((left) => resender.resendFromClosedPage(left, this.#wasHeard));
    news.removeOutdated();
    // Changes that the room has already are not sent again, so nothing else would soon get them confirmed.
    if (unsentChanges.all.size > 0) void exchange.catchUp();
  }

  /** Repeats the changes of an earlier room that the stored map lacks. */
  repeatFrom(earlier: Recovery): void {
    const { resender, unsentChanges } = earlier.parts;
    earlier.#noteLost(new Map(this.parts.room.document.values));
    const { isOlder } = earlier.#remains;
    this.parts.resender.resendFromCopy(resender, unsentChanges.all, isOlder, this.#wasHeard);
    this.#forgetting = unsentChanges.forget();
  }
}
