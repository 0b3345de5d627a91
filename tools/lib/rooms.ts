/** The rooms of the house, from the ground up: each may import only rooms that stand before it. */
export const ROOMS = [
  'foundation',
  'model/properties',
  'model/records',
  'presentation/liveliness',
  'model/live',
  'history',
  'view2d',
  'interaction',
  'presentation',
  'exchange',
  'shell',
  'page',
] as const;

export type Room = (typeof ROOMS)[number];

/** The room of a file below `src/`; the longest matching folder wins, so liveliness is a room of its own. */
export function roomOf(path: string): Room | undefined {
  let found: Room | undefined;
  for (const room of ROOMS) {
    if (path.startsWith(`${room}/`) && room.length > (found?.length ?? 0)) found = room;
  }
  return found;
}
