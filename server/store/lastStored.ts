// Beside each map lies a note of what the service has stored there last. After a restart it tells of a map that somebody has
// put there by hand.
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { readRooms, type SavedRoom } from '../../src/history/sharing/knowledge.ts';
import { statOf } from './files.ts';
import { parseObject } from './mapText.ts';

export interface LastStored {
  /** Of the record. */
  readonly hash: string;
  /** The last work that the map holds. */
  readonly last: SavedRoom | undefined;
}

const fileIn = (folder: string): string => join(folder, 'stored.json');

/** Nothing without a note, or in a copied folder: when people worked meanwhile, its files are from different moments. */
export async function readLastStored(folder: string): Promise<LastStored | undefined> {
  try {
    const { hash, last, inFolder } = parseObject(await readFile(fileIn(folder), 'utf8'));
    const isCopied = inFolder !== (await statOf(folder))?.ino;
    return isCopied ? undefined : { hash: String(hash), last: readRooms(last)[0] };
  } catch {
    return undefined;
  }
}

/** To be called as soon as the map is stored. A map can do without. */
export async function noteStored(folder: string, { hash, last }: LastStored): Promise<void> {
  const inFolder = (await statOf(folder))?.ino;
  await writeFile(fileIn(folder), JSON.stringify({ hash, last, inFolder })).catch(() => {});
}

/** To be called before another map is stored: a crash between the two then leaves no note, instead of a wrong one. */
export const forgetStored = (folder: string): Promise<void> => rm(fileIn(folder), { force: true });
