import { mkdtemp, readdir, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { makeFolder, mapInParallel, prepareFolder } from './files.ts';

test('of thousands of items only a few are handled at once, and the results keep their order', async () => {
  const things = Array.from({ length: 1000 }, (_, at) => at);
  let underWay = 0;
  let most = 0;
  const results = await mapInParallel(things, async (thing) => {
    underWay += 1;
    most = Math.max(most, underWay);
    if (thing % 100 === 0) await setTimeout(1);
    underWay -= 1;
    return thing;
  });
  expect(results).toEqual(things);
  expect(most).toBeLessThan(50);
});

test('a folder is made with those above it, or the reason is told', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tessaly-'));
  await Promise.all([1, 2].map(() => makeFolder(join(folder, 'all', 'maps'))));
  expect(await readdir(folder, { recursive: true })).toEqual(['all', join('all', 'maps')]);

  await writeFile(join(folder, 'file'), '');
  // A link that leads nowhere, as for a disk that is not connected.
  await symlink(join(folder, 'nowhere'), join(folder, 'link'));
  // Here Linux says that the folder above is missing.
  const others = process.platform === 'linux' ? ['/proc/maps/all'] : [];
  for (const name of [join(folder, 'file', 'maps'), join(folder, 'link'), ...others])
    await expect(makeFolder(name)).rejects.toThrow('mkdir');
  await rm(folder, { recursive: true });
});

// Not even the administrator may write in this folder.
const READ_ONLY = '/proc/sys/fs';

test.runIf(process.platform === 'linux')(
  'a folder that can only be read is told of at the start, and so is that of a single map',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'tessaly-'));
    const warn = vi.spyOn(console, 'warn').mockReturnValue();
    await symlink('nowhere', join(folder, 'lost'));
    await prepareFolder(folder);
    expect(warn).not.toHaveBeenCalled();
    await symlink(READ_ONLY, join(folder, 'map'));
    for (const each of [folder, READ_ONLY]) {
      await prepareFolder(each);
      expect(warn.mock.lastCall?.join()).toContain(`Something in "${each}" can only be read`);
    }
    warn.mockRestore();
    await rm(folder, { recursive: true });
  },
);
