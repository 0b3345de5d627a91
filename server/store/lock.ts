// Two services on one folder would delete each other's drafts and overwrite each other's maps, so the first locks it.
import { createHash } from 'node:crypto';
import { mkdir, rm } from 'node:fs/promises';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { diskFault } from '../refusal.ts';

/** Systems take no longer addresses. */
const MOST_BYTES = 100;

/** A socket is the lock: whether anybody listens there does not depend on how the last one ended. */
function placeFor(folder: string): string {
  const place = join(folder, 'service.lock');
  const name = `tessaly-${createHash('sha256').update(resolve(folder)).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  return Buffer.byteLength(place) > MOST_BYTES ? join(tmpdir(), name) : place;
}

const listen = (place: string): Promise<() => void> =>
  new Promise((done, fail) => {
    const server = createServer((visitor) => visitor.destroy());
    server.once('error', fail).listen(place, () => done(() => void server.close()));
    server.unref();
  });

const isAlive = (place: string): Promise<boolean> =>
  new Promise((done) => {
    const visit = connect(place, () => done(true)).on('error', () => done(false));
    visit.unref();
  });

/** Answers what unlocks the folder; undefined when another service has it. */
export async function lockFolder(folder: string): Promise<(() => void) | undefined> {
  const place = placeFor(folder);
  try {
    await mkdir(folder, { recursive: true });
    if (await isAlive(place)) return undefined;
    // Nobody listens where a killed service did.
    await rm(place, { force: true });
    return await listen(place);
  } catch (error) {
    // Nobody can spoil what can only be read.
    if (diskFault(error)) return () => {};
    throw error;
  }
}
