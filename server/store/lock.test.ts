import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { lockFolder } from './lock.ts';

test.each(['data', 'a-long-name-'.repeat(10)])('a folder belongs to one service at a time', async (name) => {
  const parent = await mkdtemp(join(tmpdir(), 'tessaly-'));
  const unlock = await lockFolder(join(parent, name));
  expect(await lockFolder(join(parent, name))).toBeUndefined();
  unlock?.();
  (await lockFolder(join(parent, name)))?.();
  await rm(parent, { recursive: true });
});

test('of several services that start at the same moment, one gets the folder', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tessaly-'));
  const locks = await Promise.all(Array.from({ length: 5 }, () => lockFolder(folder)));
  expect(locks.filter(Boolean)).toHaveLength(1);
  await rm(folder, { recursive: true });
});
