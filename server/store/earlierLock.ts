/** Earlier versions listen on a socket for as long as they have the data folder. One may still run while this one starts. */
import { createHash } from 'node:crypto';
import { lstat, rm } from 'node:fs/promises';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';

/** The longest address of a socket that all systems take. */
const MAX_BYTES = 100;

function placeFor(folder: string): string {
  const place = join(folder, 'service.lock');
  const name = `tessaly-${createHash('sha256').update(resolve(folder)).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  return Buffer.byteLength(place) > MAX_BYTES ? join(tmpdir(), name) : place;
}

const isAnswering = (place: string): Promise<boolean> =>
  new Promise((done) => {
    const visit = connect(place, () => {
      visit.destroy();
      done(true);
    }).on('error', () => done(false));
  });

/** Whether a service of an earlier version has the folder. Removes the socket that a killed one has left. */
export async function hasEarlierLock(folder: string): Promise<boolean> {
  const place = placeFor(folder);
  if (await isAnswering(place)) return true;
  const left = await lstat(place).catch(() => undefined);
  if (left?.isSocket()) await rm(place, { force: true });
  return false;
}
