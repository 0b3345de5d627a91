import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { lockFolder } from './lock.ts';

test.each(['data', 'a-long-name-'.repeat(10)])('a folder belongs to one service at a time', async (name) => {
  const folder = await mkdtemp(join(tmpdir(), name));
  const unlock = await lockFolder(folder);
  expect(await lockFolder(folder)).toBeUndefined();
  unlock?.();
  (await lockFolder(folder))?.();
  await rm(folder, { recursive: true });
});

test('of several services that start at the same moment, one gets the folder', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tessaly-'));
  const locks = await Promise.all(Array.from({ length: 5 }, () => lockFolder(folder)));
  expect(locks.filter(Boolean)).toHaveLength(1);
  await rm(folder, { recursive: true });
});
