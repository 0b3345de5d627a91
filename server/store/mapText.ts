/** What the service reads from a map's record: its name, its thumbnail, and whether it is a map at all. */
import { TopicType } from '../../src/model/properties/enums.ts';
import { knows, readRooms, readState, type SavedRoom } from '../../src/sharing/transport/knowledge.ts';
import { Refusal } from '../refusal.ts';
import { cleanName, DEFAULT_NAME } from '../titles.ts';

export interface MapText {
  name: string;
  /** Nobody has named the map: it goes by the text in its middle. */
  isUnnamed?: true | undefined;
  /** PNG of the whole map, in Base64; empty when the map could not be drawn. */
  thumb64: string;
  /** The names that the map had before it was renamed. */
  oldNames?: readonly string[] | undefined;
  /** The id of the request that created the map, and of the person behind it, until the map is saved again. */
  attempt?: string;
  /** The rooms whose changes the map holds, the latest last. Earlier versions have stored only the latest, without a list. */
  shared?: SavedRoom | readonly SavedRoom[] | undefined;
  /** The key under which it is stored, to notice when another map's file was put here. Earlier versions have left it out. */
  key?: string | undefined;
  /** A part of its file is lost. A whole map is better, even an older one. */
  isCut?: boolean;
  /** The record as JSON text. */
  record: string;
}

type Shared = Pick<MapText, 'shared'> | undefined;

export const savedRooms = (map: Shared): readonly SavedRoom[] => readRooms(map?.shared);

/** The map's rooms, after it has taken in this state of one. */
export const withRoom = (map: Shared, saved: SavedRoom): readonly SavedRoom[] =>
  readRooms([...savedRooms(map).filter(({ room }) => room !== saved.room), saved]);

/** Whether the rooms include the wanted one, with at least as much of its changes. */
export const includesRoom = (rooms: readonly SavedRoom[], wanted: SavedRoom | undefined): boolean =>
  !wanted ||
  rooms.some(({ room, state }) => room === wanted.room && knows(readState(state), readState(wanted.state)));

/** Whether the file belongs to this map: somebody may have put another map's there. Those of earlier versions don't tell. */
export const isFileOf = (key: string, file: Pick<MapText, 'key'>): boolean =>
  file.key === undefined || file.key === key;

/** The old names of a map that is called `now` from now on: pages that still have it open may save it under one of them. */
export const oldNamesOf = (
  { name, oldNames = [] }: Omit<MapText, 'record'>,
  now: string,
): readonly string[] => (name === now ? oldNames : [...oldNames, name]);

/** Members that travel with a reply and are no part of the map. */
const OF_REPLIES = ['error', '_import_', '_metadata_', '_room_', 'met'];

export const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export function parseObject(text: string): Record<string, unknown> {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    throw new Refusal(400, 'The request holds no readable JSON.');
  }
  if (!isObject(value)) throw new Refusal(400, 'The request holds no JSON object.');
  return value;
}

/** The editor writes at least a hidden topic, so a record without any is no map, and must not replace one. */
export function parseMap(text: string): Record<string, unknown> {
  const map = parseObject(text);
  if (!Array.isArray(map.topics) || map.topics.length === 0) throw new Refusal(400, 'This is no map.');
  return map;
}

/** The text of the central topic, which stands first. Maps without one have a hidden one there. */
function textInMiddle({ topics }: Record<string, unknown>): string {
  const [first] = Array.isArray(topics) ? topics : [];
  const { topicType = TopicType.centralElement, text } = isObject(first) ? first : {};
  return topicType === TopicType.centralElement && typeof text === 'string' ? cleanName(text) : '';
}

/** Reads a posted map. `nameFor` may give it another name than the one it carries; an empty one stands for none. */
export function readMapText(text: string, nameFor: (name: string) => string = (name) => name): MapText {
  const map = parseMap(text);
  for (const member of OF_REPLIES) delete map[member];
  const name = nameFor(typeof map.name === 'string' ? cleanName(map.name) : '');
  map.name = name || textInMiddle(map) || DEFAULT_NAME;
  const drawn = isObject(map._metaobj_) ? map._metaobj_.thumb64 : '';
  return {
    name: String(map.name),
    isUnnamed: name === '' || undefined,
    thumb64: typeof drawn === 'string' ? drawn : '',
    record: textOf(map),
  };
}

/** What can be read may still be nested too deeply to be written. */
function textOf(map: object): string {
  try {
    return JSON.stringify(map);
  } catch {
    throw new Refusal(400, 'This is no map.');
  }
}
