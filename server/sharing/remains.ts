/**
 * Three files of a map hold work: its own, the map with which its room began, and what people have written there. Each may be
 * missing, damaged, older than the others, or another map's. This reads them, and finds out which belong together.
 */
import { readTruncatedMap } from '../store/cutMap.ts';
import { readOrNothing, statOf, versionOf } from '../store/files.ts';
import { readStoredMap, readSummary } from '../store/mapLines.ts';
import type { MapStore } from '../store/maps.ts';
import { isFileOf, type MapText } from '../store/mapText.ts';
import { type FoundRoom, MAX_BYTES_WITHOUT_VALUES, readRoom } from '../store/roomUpdates.ts';
import { mapFromValues } from './mapFromValues.ts';

/** The versions of the room's files. Undefined for one that is missing, damaged, or another map's. */
export interface Versions {
  values?: string | undefined;
  beginning?: string | undefined;
}

export interface Remains {
  /** The stored map, and the one with which the room began. */
  readonly map: MapText | undefined;
  readonly beginning: MapText | undefined;
  readonly room: FoundRoom | undefined;
  readonly versions: Versions;
  /** Something that people have written is not there any more. */
  readonly isDamaged: boolean;
}

interface KeyedFile {
  readonly key?: string | undefined;
}

/**
 * The key of the map whose files are used. That is `key` if any file has it; else another map is better than nothing, but values
 * of another map alone are not. Files of earlier versions have no key.
 */
function keyOfFiles(
  key: string,
  maps: readonly (KeyedFile | undefined)[],
  room: KeyedFile | undefined,
): string | undefined {
  const keys = maps.flatMap((map) => map?.key ?? []);
  return keys.includes(key) || room?.key === key ? key : keys[0];
}

/** The name stands first in a file, so it often survives when little else does. */
async function nameLeft(paths: readonly string[]): Promise<string | undefined> {
  const files = await Promise.all(paths.map((path) => readSummary(path).catch(() => undefined)));
  return files.find((file) => file?.isDamaged && file.name)?.name;
}

export async function readRemains(maps: MapStore, key: string): Promise<Remains> {
  const paths = [maps.mapPath(key), maps.beginningPath(key)] as const;
  const files = await Promise.all([statOf(paths[1]), statOf(maps.valuesPath(key))]);
  const [stored, firstMap] = await Promise.all([readStoredMap(paths[0]), readStoredMap(paths[1])]);
  // Of damaged files, too, something may be left.
  const cut = [
    stored ? undefined : await readTruncatedMap(paths[0]),
    firstMap ? undefined : await readTruncatedMap(paths[1]),
  ];
  const bytes = await readOrNothing(maps.valuesPath(key));
  const written = bytes && readRoom(bytes);

  const wanted = keyOfFiles(
    key,
    [stored, firstMap, ...cut],
    bytes && bytes.length > MAX_BYTES_WITHOUT_VALUES ? written : undefined,
  );
  const fitting = <T extends KeyedFile>(file: T | undefined) =>
    file?.key === undefined || file.key === wanted ? file : undefined;
  const room = fitting(written);
  const found = [fitting(stored), fitting(firstMap)];
  const hasWhole = found.some((map) => map && !map.isCut);
  const [map, beginning] = found.map((map) => (hasWhole && map?.isCut ? undefined : map));

  const [beginningVersion, valuesVersion] = files.map((file) => file && versionOf(file));
  const versions: Versions = {
    beginning: beginning && isFileOf(key, beginning) ? beginningVersion : undefined,
    values: room?.isWhole && room.id && isFileOf(key, room) ? valuesVersion : undefined,
  };
  // The beginning is written with the first value. So if either file is there but no values can be read, some were lost.
  const isDamaged = room ? !room.isWhole : files.some((file) => file);
  if (map || beginning) return { map, beginning, room, versions, isDamaged };
  const fromValues = mapFromValues(room?.updates ?? [], await nameLeft(paths));
  const rest = fitting(cut[0]) ?? fitting(cut[1]) ?? fromValues ?? stored ?? firstMap;
  return { map, beginning: rest, room, versions, isDamaged: true };
}
