import { randomUUID } from 'node:crypto';
import { constants, type Stats, stat } from 'node:fs';
import { access, copyFile, link, mkdir, open, readdir, readFile, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { diskFault } from '../refusal.ts';

const DRAFT = /\.[0-9a-f-]{36}\.part$/;

/**
 * Writes a new file beside the old one, flushes it, and renames it over the old one: readers, also after a crash, find either
 * the old content or the new. `atLast` runs just before the old content is replaced.
 */
export async function replaceFile(
  path: string,
  content: string | Uint8Array,
  { keepsOld = false, atLast }: { keepsOld?: boolean; atLast?: () => Promise<void> } = {},
): Promise<void> {
  const draft = `${path}.${randomUUID()}.part`;
  try {
    const file = await open(draft, 'wx');
    try {
      await file.writeFile(content);
      await file.sync();
    } finally {
      await file.close();
    }
    // Only now: on a full disk the caller retries, and each attempt would leave one more copy.
    if (keepsOld) await keepBeside(path);
    await atLast?.();
    await rename(draft, path);
  } catch (error) {
    await rm(draft, { force: true });
    throw error;
  }
  await flushFolder(dirname(path));
}

/** The name under which a damaged file, or one that was put here by hand, is kept for people to look at. */
export const nameBeside = (path: string): string =>
  `${path}.${new Date().toISOString().replaceAll(':', '-')}.aside`;

async function keepBeside(path: string): Promise<void> {
  const beside = nameBeside(path);
  // Some file systems have no hard links.
  await link(path, beside).catch(() => copyFile(path, beside));
}

/** Makes new names in a folder survive a power cut; systems that cannot open a folder see to that themselves. */
export async function flushFolder(folder: string): Promise<void> {
  const opened = await open(folder, 'r').catch(() => undefined);
  await opened?.sync().catch(() => undefined);
  await opened?.close();
}

/**
 * Makes a folder and its parents. Node's `recursive` option never returns where the system reports a parent as missing although
 * it is there, as below /proc.
 */
export async function makeFolder(folder: string): Promise<void> {
  const isThere = async () => (await statOf(folder).catch(() => undefined))?.isDirectory() === true;
  if (await isThere()) return;
  const above = dirname(folder);
  if (above !== folder) await makeFolder(above);
  await mkdir(folder).catch(async (error: unknown) => {
    // Another service may have been faster.
    if (!(await isThere())) throw error;
  });
}

/** Makes a folder for files, or removes what a killed service left half-written there. */
export async function prepareFolder(folder: string): Promise<void> {
  try {
    await mkdir(folder, { recursive: true });
    await removeDrafts(folder);
    await expectWritable(folder);
  } catch (error) {
    if (!diskFault(error)) throw error;
    console.warn(`Something in "${folder}" can only be read: ${error}`);
  }
}

/** Also checks the folders in it: another account may have put back a single map. */
async function expectWritable(folder: string): Promise<void> {
  const entries = await readdir(folder, { withFileTypes: true });
  const inside = entries.filter((entry) => !entry.isFile()).map(({ name }) => join(folder, name));
  await mapInParallel([folder, ...inside], (path) =>
    // A link may lead nowhere.
    access(path, constants.W_OK).catch((error: unknown) => {
      if (diskFault(error)) throw error;
    }),
  );
}

async function removeDrafts(folder: string): Promise<void> {
  for (const name of await readdir(folder, { recursive: true })) {
    if (DRAFT.test(name)) await rm(join(folder, name), { force: true });
  }
}

/** Ignores a full or read-only disk, for work without which maps can still be opened. */
export async function ifWritable(work: Promise<unknown>): Promise<void> {
  try {
    await work;
  } catch (error) {
    if (!diskFault(error)) throw error;
  }
}

export function isMissing(error: unknown): boolean {
  return error instanceof Error && 'code' in error && error.code === 'ENOENT';
}

export async function readOrNothing(path: string): Promise<Buffer | undefined> {
  try {
    return await readFile(path);
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
}

/** Returns false when the file is missing. */
export async function moveFile(from: string, to: string): Promise<boolean> {
  try {
    await rename(from, to);
    return true;
  } catch (error) {
    if (isMissing(error)) return false;
    throw error;
  }
}

/** Undefined for a missing file. Not `stat` of `node:fs/promises`, which takes several times as long on thousands of files. */
export const statOf = (path: string): Promise<Stats | undefined> =>
  new Promise((done, fail) => {
    stat(path, (error, stats) => {
      if (error && !isMissing(error)) fail(error);
      else done(error ? undefined : stats);
    });
  });

/** Changes whenever somebody writes the file, even if it is as long as before. */
export const versionOf = ({ ino, size, mtimeMs }: Pick<Stats, 'ino' | 'size' | 'mtimeMs'>): string =>
  `${ino} ${size} ${mtimeMs}`;

/** Limits how many files are open, and how much memory they take. */
const MAX_PARALLEL = 16;

/** Does the work on thousands of items, a few at a time. The results stand in the order of the items. */
export async function mapInParallel<T, R>(items: readonly T[], work: (item: T) => Promise<R>): Promise<R[]> {
  const results: R[] = [];
  const left = items.entries();
  const worker = async () => {
    for (const [at, item] of left) results[at] = await work(item);
  };
  await Promise.all(Array.from({ length: MAX_PARALLEL }, worker));
  return results;
}

/** Runs the work under one key strictly one after the other; different keys don't wait for each other. */
export class KeyedQueue {
  readonly #last = new Map<string, Promise<unknown>>();

  run<T>(key: string, work: () => Promise<T>): Promise<T> {
    const turn = (this.#last.get(key) ?? Promise.resolve()).then(work);
    const settled = turn
      .catch(() => undefined)
      .then(() => {
        if (this.#last.get(key) === settled) this.#last.delete(key);
      });
    this.#last.set(key, settled);
    return turn;
  }
}
