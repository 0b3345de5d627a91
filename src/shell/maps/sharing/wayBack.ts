/** The room of an open map is no more. What the page is to believe then: the service, or itself. */
import { knows, MOST_ROOMS, readState, type SavedRoom } from '../../../history/sharing/states.ts';
import type { RoomNews } from './roomNews.ts';

export type WayBack =
  /** The room is there after all: somebody else has come back first, or the map had only been deleted. */
  | 'stay'
  /** The page knows all that is stored: the room begins again, and nothing changes on the page. */
  | 'beginAgain'
  /** Others have saved more: the stored map takes the place of the open one, and gets what it lacks. */
  | 'openAnew';

const holds = (rooms: readonly SavedRoom[], wanted: SavedRoom | undefined) =>
  !wanted ||
  rooms.some(({ room, state }) => room === wanted.room && knows(readState(state), readState(wanted.state)));

/**
 * Whether somebody has put an old copy back. `opened` are the rooms whose work the stored map held when the page opened it;
 * a map that remembers no more rooms tells nothing.
 */
export const isOlder = ({ rooms }: RoomNews, opened: readonly SavedRoom[]): boolean =>
  rooms.length < MOST_ROOMS && !holds(rooms, opened.at(-1));

/** `known` are those rooms and the page's own, with all that the page knows of it. */
export function wayBack(
  { id, rooms, isEmpty }: RoomNews,
  known: readonly SavedRoom[],
  isWorkLost: boolean,
): WayBack {
  if (id === known.at(-1)?.room) return 'stay';
  return holds(known, rooms.at(-1)) && (isWorkLost || isEmpty) ? 'beginAgain' : 'openAnew';
}
