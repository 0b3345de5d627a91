import { readRooms, type SavedRoom } from '../../../history/sharing/states.ts';

/** What the service tells of a room. */
export interface RoomNews {
  readonly id: string;
  /** All values, and what of them the stored map holds; both in Base64. */
  readonly values: string;
  readonly saved: string;
  /** The service's clock, in milliseconds since 1970. */
  readonly now: number;
  /** Whose work the stored map holds, the latest last. */
  readonly rooms: readonly SavedRoom[];
  /** Nobody else is there. */
  readonly isEmpty: boolean;
}

export function readNews(news: unknown): RoomNews | undefined {
  if (typeof news !== 'object' || news === null) return undefined;
  const { id, values, saved, now, rooms, isEmpty } = news as Partial<Record<keyof RoomNews, unknown>>;
  if (typeof id !== 'string' || typeof values !== 'string' || typeof saved !== 'string') return undefined;
  return {
    id,
    values,
    saved,
    now: typeof now === 'number' ? now : Date.now(),
    rooms: readRooms(rooms),
    isEmpty: isEmpty === true,
  };
}
