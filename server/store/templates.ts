/*
 * Reads starting maps from a folder of JSON files, singly by id or as a list of ids and titles.
 * The list goes through the same reading by id, so both keep to one rule for ids.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isMissing } from './files.ts';
import { isObject } from './mapText.ts';

/** A starting map. */
export interface Template {
  id: string;
  title: string;
}

/** The record of a starting map, kept as `<id>.json`. */
export async function readTemplate(folder: string, id: string): Promise<string | undefined> {
  // Without dots and slashes, an id can't lead out of the folder.
  if (!/^[a-z0-9-]{1,60}$/i.test(id)) return undefined;
  try {
    return await readFile(join(folder, `${id.toLowerCase()}.json`), 'utf8');
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
}

/** All starting maps, sorted by name. */
export async function listTemplates(folder: string): Promise<Template[]> {
  const files = await readdir(folder).catch(() => []);
  const ids = files.flatMap((file) => (file.endsWith('.json') ? file.slice(0, -'.json'.length) : []));
  const found = await Promise.all(
    ids.map(async (id) => {
      // A file whose name is no valid id reads as undefined, turns into 'null' here and so drops
      // out of the list.
      const map: unknown = JSON.parse((await readTemplate(folder, id)) ?? 'null');
      return isObject(map) ? [{ id, title: String(map.name ?? id) }] : [];
    }),
  );
  return found.flat().sort((a, b) => a.title.localeCompare(b.title));
}
