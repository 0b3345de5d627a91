// Two services on one folder would delete each other's drafts and overwrite each other's maps, so the first locks it.
import { createHash, randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { diskFault } from '../refusal.ts';

/** The longest address of a socket that all systems take. */
const MOST_BYTES = 100;
/** Milliseconds. */
const MOMENT = 100;
const PATIENCE = 2000;

/** A socket is the lock: whether anybody listens there does not depend on how the last one ended. */
function placeFor(folder: string): string {
  const place = join(folder, 'service.lock');
  const name = `tessaly-${createHash('sha256').update(resolve(folder)).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  return Buffer.byteLength(place) > MOST_BYTES ? join(tmpdir(), name) : place;
}

const listen = (place: string, id: string): Promise<() => void> =>
  new Promise((done, fail) => {
    const server = createServer((visitor) => visitor.on('error', () => {}).end(id));
    server.once('error', fail).listen(place, () => done(() => void server.close()));
    server.unref();
  });

/** What the service there calls itself; nothing when none listens. */
const holderOf = (place: string): Promise<string | undefined> =>
  new Promise((done) => {
    let said = '';
    const visit = connect(place)
      .on('data', (part) => {
        said += part;
      })
      .on('close', (failed) => done(failed ? undefined : said))
      .on('error', () => {});
    // One that is held up has the folder all the same.
    visit.setTimeout(PATIENCE, () => visit.destroy());
  });

/** Answers what unlocks the folder; undefined when another service has it. */
export async function lockFolder(folder: string): Promise<(() => void) | undefined> {
  const place = placeFor(folder);
  const id = randomUUID();
  try {
    if ((await holderOf(place)) !== undefined) return undefined;
    // Nobody listens where a killed service did.
    await rm(place, { force: true });
    const unlock = await listen(place, id);
    // Another one that starts at the same moment may have removed this lock as well: the last one has the folder.
    await setTimeout(MOMENT);
    return (await holderOf(place)) === id ? unlock : undefined;
  } catch (error) {
    if (isTaken(error)) return undefined;
    // Nobody can spoil what can only be read.
    if (diskFault(error)) return () => {};
    throw error;
  }
}

const isTaken = (error: unknown) => error instanceof Error && 'code' in error && error.code === 'EADDRINUSE';
