import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isMissing } from './files.ts';

/** The record of a starting map, kept as `<id>.json`. */
export async function readTemplate(folder: string, id: string): Promise<string | undefined> {
  if (!/^[a-z0-9-]{1,60}$/i.test(id)) return undefined;
  try {
    return await readFile(join(folder, `${id.toLowerCase()}.json`), 'utf8');
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
}
