/** The room of an open map is no more. What the page is to believe then: the service, or itself. */
import { knows, MOST_ROOMS, readState, type SavedRoom } from '../../../history/sharing/states.ts';
import type { RoomNews } from './roomNews.ts';

export interface WayBack {
  readonly way: /** The room is there after all: somebody else has come back first, or the map had only been deleted. */
    | 'stay'
    /** The page knows all that is stored: the room begins again, and nothing changes on the page. */
    | 'beginAgain'
    /** Others have saved more: the stored map takes the place of the open one, and gets what it lacks. */
    | 'openAnew';
  /** The stored map is older than the one that the page had opened: somebody has put an old copy back. */
  readonly isOlder: boolean;
}

interface Visit {
  readonly readOnly: boolean;
  /** The page's room, and all that the page knows of it. */
  readonly here: SavedRoom;
  /** The rooms whose work the stored map held when the page opened it. */
  readonly opened: readonly SavedRoom[];
  /** The room there lacks something that had been confirmed. */
  readonly isWorkLost: boolean;
}

const holds = (rooms: readonly SavedRoom[], wanted: SavedRoom | undefined) =>
  !wanted ||
  rooms.some(({ room, state }) => room === wanted.room && knows(readState(state), readState(wanted.state)));

export function wayBack({ readOnly, here, opened, isWorkLost }: Visit, stored: RoomNews): WayBack {
  const { id, rooms, isEmpty } = stored;
  if (id === here.room) return { way: 'stay', isOlder: false };
  // A stored map that remembers no more rooms tells nothing.
  const isOlder = !readOnly && rooms.length < MOST_ROOMS && !holds(rooms, opened.at(-1));
  const knowsAll = !readOnly && holds([...opened, here], rooms.at(-1));
  return { way: knowsAll && (isWorkLost || isOlder || isEmpty) ? 'beginAgain' : 'openAnew', isOlder };
}
