/**
 * Two services on one folder would delete each other's drafts and overwrite each other's maps, so the first locks it.
 *
 * The lock is a plain file, which every backup can copy, with the name of the service that has the folder. That service reads the
 * file all the time, and writes its name again when it finds another. So a new service writes its own name there and waits: if
 * that stays, no other one is running. This needs nothing but the folder, so it also holds between containers that share one.
 */
import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { diskFault } from '../refusal.ts';

/** Milliseconds between two looks. */
const DELAY = 500;
/** How long a service may stand still before another one gets its folder. */
const TIMEOUT = 3000;

/** Writes over the old name without emptying the file first. All names are equally long, so this works even on a full disk. */
const OVER_THE_OLD = constants.O_WRONLY | constants.O_CREAT;

/**
 * Returns the function that unlocks the folder, or undefined when another service has it. `onLost` is called when another one
 * gets it later, while this one stands still.
 */
export async function lockFolder(
  folder: string,
  onLost: () => void,
): Promise<(() => Promise<void>) | undefined> {
  const path = join(folder, 'service.lock');
  // Of two names, the later service has the greater one.
  const name = `${new Date().toISOString()} ${randomUUID()}`;
  // A longer text may have been there, and its end still is.
  const read = async () => (await readFile(path, 'utf8').catch(() => '')).slice(0, name.length);
  const write = () => writeFile(path, name, { flag: OVER_THE_OLD });

  /** Returns whether the name stays there, so that no other service has the folder. */
  const ask = async () => {
    await write();
    for (let waited = 0; waited < TIMEOUT; waited += DELAY) {
      await setTimeout(DELAY);
      if ((await read()) !== name) return false;
    }
    return true;
  };

  let isLocked = true;
  const watch = async () => {
    let other = '';
    while (isLocked) {
      await setTimeout(DELAY, undefined, { ref: false });
      const found = await read();
      if (found === name || !isLocked) continue;
      // A service that only asks writes its name once. When the same name is there again, that service has the folder.
      if (found === other && found > name) return onLost();
      other = found;
      // Where this fails, nobody else can write either.
      await write().catch(() => {});
    }
  };

  try {
    if (!(await isFirst(path, name)) && !(await ask())) return undefined;
  } catch (error) {
    // A folder that can't be written needs no lock.
    if (diskFault(error)) return async () => {};
    throw error;
  }
  void watch();
  return async () => {
    isLocked = false;
    // If the file stays, the next service only has to wait a little.
    if ((await read()) === name) await rm(path).catch(() => {});
  };
}

async function isFirst(path: string, name: string): Promise<boolean> {
  try {
    await writeFile(path, name, { flag: 'wx' });
    return true;
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'EEXIST') return false;
    throw error;
  }
}
