// What the service knows of a map's record: its name, its thumbnail, and that it is one.
import { knows, readRooms, readState, type SavedRoom } from '../../src/history/sharing/knowledge.ts';
import { ETopicType } from '../../src/model/properties/enums.ts';
import { Refusal } from '../refusal.ts';
import { cleanName, DEFAULT_NAME } from '../titles.ts';

export interface MapText {
  name: string;
  /** Nobody has named the map: it goes by the text in its middle. */
  isUnnamed?: true | undefined;
  /** PNG of the whole map, in Base64; empty when the map could not be drawn. */
  thumb64: string;
  /** From before the map got another name. */
  oldNames?: readonly string[] | undefined;
  /** By which the page that made the map knows it, and whose that is, as long as nobody has saved it again. */
  attempt?: string;
  /** The rooms whose work the map holds, the latest last; earlier versions have kept that one alone. */
  shared?: SavedRoom | readonly SavedRoom[] | undefined;
  /** Under which it is stored: tells a file of another map that somebody has put here. Earlier versions have left it out. */
  key?: string | undefined;
  /** Something is missing that its file once had: a whole one is better, whatever else it lacks. */
  isCut?: boolean;
  /** The record as JSON text. */
  record: string;
}

type Shared = Pick<MapText, 'shared'> | undefined;

export const savedRooms = (map: Shared): readonly SavedRoom[] => readRooms(map?.shared);

/** The map now holds this much of a room's work, too. */
export const withRoom = (map: Shared, saved: SavedRoom): readonly SavedRoom[] =>
  readRooms([...savedRooms(map).filter(({ room }) => room !== saved.room), saved]);

/** Whether they include that room, with as much of its work. */
export const holds = (rooms: readonly SavedRoom[], wanted: SavedRoom | undefined): boolean =>
  !wanted ||
  rooms.some(({ room, state }) => room === wanted.room && knows(readState(state), readState(wanted.state)));

/** Another map's file may have been put in the place of this one's. Earlier versions have not written whose they are. */
export const isOf = (key: string, file: Pick<MapText, 'key'>): boolean =>
  file.key === undefined || file.key === key;

/** The names that a map has had when it goes by another one: pages that have it open still save it under one of them. */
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
  const { topicType = ETopicType.centralElement, text } = isObject(first) ? first : {};
  return topicType === ETopicType.centralElement && typeof text === 'string' ? cleanName(text) : '';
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
