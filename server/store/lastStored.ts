/**
 * A note beside each map tells what the service has stored there last. After a restart, it shows whether somebody has replaced
 * the map's file by hand.
 */
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { readRooms, type SavedRoom } from '../../src/sharing/transport/knowledge.ts';
import { statOf } from './files.ts';
import { parseObject } from './mapText.ts';

export interface LastStored {
  /** Of the record. */
  readonly hash: string;
  /** The latest room whose changes the map holds. */
  readonly last: SavedRoom | undefined;
}

const fileIn = (folder: string): string => join(folder, 'stored.json');

/** Undefined without a note, and in a copied folder: if people worked during the copy, its files are from different moments. */
export async function readLastStored(folder: string): Promise<LastStored | undefined> {
  try {
    const { hash, last, inFolder } = parseObject(await readFile(fileIn(folder), 'utf8'));
    const isCopied = inFolder !== (await statOf(folder))?.ino;
    return isCopied ? undefined : { hash: String(hash), last: readRooms(last)[0] };
  } catch {
    return undefined;
  }
}

/** To be called as soon as the map is stored. If the note can't be written, the map does without. */
export async function noteStored(folder: string, { hash, last }: LastStored): Promise<void> {
  const inFolder = (await statOf(folder))?.ino;
  await writeFile(fileIn(folder), JSON.stringify({ hash, last, inFolder })).catch(() => {});
}

/** To be called before another map is stored: a crash between the two then leaves no note, instead of a wrong one. */
export const forgetStored = (folder: string): Promise<void> => rm(fileIn(folder), { force: true });
