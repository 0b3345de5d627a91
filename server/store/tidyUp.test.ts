/*
 * Runs the clean-up on real files in a temporary folder and compares what is left of maps and
 * pictures. File times are set by hand to lie on either side of the 30 days for which things are
 * kept. Three runs follow on the same folder, so the later ones build on what the earlier ones
 * left there.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { someMap } from '../testing/service.ts';
import { KeyedQueue } from './files.ts';
import { MapStore } from './maps.ts';
import { readMapText } from './mapText.ts';
import { PictureFiles } from './pictures.ts';
import { tidyUp } from './tidyUp.ts';

const DAY = 86_400_000;

test('maps that were deleted long ago go, and so do pictures that no map has needed since', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tessaly-'));
  const [mapFolder, pictureFolder] = [join(folder, 'maps'), join(folder, 'pictures')];
  await Promise.all([mapFolder, pictureFolder].map((path) => mkdir(path)));
  const maps = new MapStore(mapFolder);
  const pictures = new PictureFiles(pictureFolder);
  const age = (path: string, days: number) => {
    const time = new Date(Date.now() - days * DAY);
    return utimes(path, time, time);
  };

  const id = (last: number) => `aaaaaaaa-bbbb-4ccc-8ddd-00000000000${last}`;
  // Picture 5 gets no name: no map holds it and it is set to 40 days, so the second run must
  // remove it. Picture 6 is just as unused but new, so it stays until it is aged below.
  const [inNote, inRoom, ofDeleted, ofLongDeleted, ofNoneLately] = [1, 2, 3, 4, 6].map(id);
  for (let last = 1; last <= 6; last++) await writeFile(join(pictureFolder, id(last)), '');
  for (let last = 1; last <= 5; last++) await age(join(pictureFolder, id(last)), 40);
  const create = (html = '') => maps.create(readMapText(JSON.stringify(someMap('', { html }))));
  const open = await create(`<img src="/Editor/DownloadImage?imageid=${inNote}">`);
  // Large files are read in parts, and this one stands in two.
  const before = '\xff'.repeat(2 ** 16 - 10);
  // The id starts at byte 65,526, so a first part of 65,536 bytes holds 10 of its characters and
  // the next part the other 26. The capitals check that ids are found in either case.
  await writeFile(maps.valuesPath(open), `${before}${inRoom?.toUpperCase()}\0`, 'latin1');
  const [deleted, longDeleted, putBack] = [
    await create(ofDeleted),
    await create(ofLongDeleted),
    await create(),
  ];
  const record = await readFile(maps.mapPath(putBack));
  await Promise.all([deleted, longDeleted, putBack].map((key) => maps.remove(key)));
  // By hand, which leaves the deleted file beside it.
  await writeFile(maps.mapPath(putBack), record);
  // Ages are set last, because adding or renaming files in a folder renews its time.
  await age(maps.folderOf(deleted), 20);
  await age(maps.folderOf(longDeleted), 31);
  await age(maps.folderOf(putBack), 31);

  // A clock that is wrong by a year removes nothing.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 400 * DAY });
  await tidyUp(maps, pictures, new KeyedQueue());
  vi.useRealTimers();
  expect(await readdir(mapFolder)).toHaveLength(4);

  await tidyUp(maps, pictures, new KeyedQueue());
  expect((await readdir(mapFolder)).sort()).toEqual([open, deleted, putBack].sort());
  const left = [inNote, inRoom, ofDeleted, ofNoneLately];
  expect((await readdir(pictureFolder)).sort()).toEqual(left);

  // A picture that was taken out of its map may come back there for as long.
  await rm(maps.folderOf(open), { recursive: true });
  await age(join(pictureFolder, ofNoneLately ?? ''), 31);
  await tidyUp(maps, pictures, new KeyedQueue());
  // Pictures 1 and 2 stay although their map is gone: the run before still found them there and
  // called `keep`, so their old 40 days no longer count.
  expect((await readdir(pictureFolder)).sort()).toEqual([inNote, inRoom, ofDeleted]);
  await rm(folder, { recursive: true });
});
