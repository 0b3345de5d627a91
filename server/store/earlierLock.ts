/** Earlier versions listen on a socket for as long as they have the data folder. One may still run while this one starts. */
import { createHash } from 'node:crypto';
import { lstat, rm } from 'node:fs/promises';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';

/** The longest address of a socket that all systems take. */
const MAX_BYTES = 100;

function socketPath(folder: string): string {
  const path = join(folder, 'service.lock');
  const name = `tessaly-${createHash('sha256').update(resolve(folder)).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  return Buffer.byteLength(path) > MAX_BYTES ? join(tmpdir(), name) : path;
}

const isAnswering = (path: string): Promise<boolean> =>
  new Promise((done) => {
    const visit = connect(path, () => {
      visit.destroy();
      done(true);
    }).on('error', () => done(false));
  });

/** Whether a service of an earlier version has the folder. Removes the socket that a killed one has left. */
export async function hasEarlierLock(folder: string): Promise<boolean> {
  const path = socketPath(folder);
  if (await isAnswering(path)) return true;
  const left = await lstat(path).catch(() => undefined);
  if (left?.isSocket()) await rm(path, { force: true });
  return false;
}
