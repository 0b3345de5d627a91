import { readFileSync, writeFileSync } from 'node:fs';
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lockFolder } from './lock.ts';

let folder: string;
let place: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tessaly-'));
  place = join(folder, 'service.lock');
});
afterEach(() => rm(folder, { recursive: true }));

const lock = (onLost = () => {}) => lockFolder(folder, onLost);

test('a folder belongs to one service at a time', async () => {
  const unlock = await lock();
  expect(await lock()).toBeUndefined();
  await unlock?.();
  expect(await readdir(folder)).toEqual([]);
  await (await lock())?.();
});

test.each(['an empty folder', 'what a killed service has left'])(
  'of several services that start at the same moment on %s, one gets it',
  async (left) => {
    if (left !== 'an empty folder') await writeFile(place, 'somebody '.repeat(10));
    const onLost = vi.fn();
    const locks = await Promise.all(Array.from({ length: 5 }, () => lock(onLost)));
    expect(locks.filter(Boolean)).toHaveLength(1);
    expect(onLost).not.toHaveBeenCalled();
    for (const unlock of locks) await unlock?.();
  },
);

test('a service hears when another one got the folder while it stood still', async () => {
  const onLost = vi.fn();
  const unlock = await lock(onLost);
  const later = `${new Date(Date.now() + 1000).toISOString()} somebody`;
  const another = setInterval(() => writeFileSync(place, later), 50);
  await expect.poll(() => onLost.mock.calls.length, { timeout: 10_000 }).toBe(1);
  clearInterval(another);
  await unlock?.();
  // It takes nothing from the one that has the folder now.
  expect(readFileSync(place, 'utf8')).toBe(later);
});
