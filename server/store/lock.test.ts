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
