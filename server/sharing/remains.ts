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
  const mapPath = maps.mapPath(key);
  const beginningPath = maps.beginningPath(key);
  const valuesPath = maps.valuesPath(key);
  const [beginningFile, valuesFile] = await Promise.all([statOf(beginningPath), statOf(valuesPath)]);
  const [storedMap, storedBeginning] = await Promise.all([
    readStoredMap(mapPath),
    readStoredMap(beginningPath),
  ]);
  // Of damaged files, too, something may be left.
  const cutMap = storedMap ? undefined : await readTruncatedMap(mapPath);
  const cutBeginning = storedBeginning ? undefined : await readTruncatedMap(beginningPath);
  const bytes = await readOrNothing(valuesPath);
  const written = bytes && readRoom(bytes);

  const wanted = keyOfFiles(
    key,
    [storedMap, storedBeginning, cutMap, cutBeginning],
    bytes && bytes.length > MAX_BYTES_WITHOUT_VALUES ? written : undefined,
  );
  const fitting = <T extends KeyedFile>(file: T | undefined) =>
    file?.key === undefined || file.key === wanted ? file : undefined;
  const room = fitting(written);
  const found = [fitting(storedMap), fitting(storedBeginning)];
  const hasWhole = found.some((map) => map && !map.isCut);
  const [map, beginning] = found.map((map) => (hasWhole && map?.isCut ? undefined : map));

  const versions: Versions = {
    beginning: beginning && beginningFile && isFileOf(key, beginning) ? versionOf(beginningFile) : undefined,
    values: room?.isWhole && room.id && valuesFile && isFileOf(key, room) ? versionOf(valuesFile) : undefined,
  };
  // The beginning is written with the first value. So if either file is there but no values can be read, some were lost.
  const isDamaged = room ? !room.isWhole : Boolean(beginningFile ?? valuesFile);
  if (map || beginning) return { map, beginning, room, versions, isDamaged };
  const fromValues = mapFromValues(room?.updates ?? [], await nameLeft([mapPath, beginningPath]));
  const rest = fitting(cutMap) ?? fitting(cutBeginning) ?? fromValues ?? storedMap ?? storedBeginning;
  return { map, beginning: rest, room, versions, isDamaged: true };
}
