/*
 * Runs the real service on a small built product in a temporary folder and asks it for pages and
 * scripts over HTTP. The tests cover the time around an update, when files lie in both `page` and
 * `before`, and what a browser is told about a page it has kept. Each test has its own folder and
 * service, and stops the service before it removes the folder.
 */
import { mkdir, mkdtemp, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { runService } from './testing/service.ts';

test('a page that was open before an update still gets the scripts of its own version', async () => {
  const builtFolder = await mkdtemp(join(tmpdir(), 'tessaly-'));
  // Each file holds the name of its folder, so the text of a response shows which folder it came
  // from.
  for (const [version, file] of Object.entries({ page: 'new.js', before: 'old.js' })) {
    await mkdir(join(builtFolder, version, 'assets'), { recursive: true });
    await writeFile(join(builtFolder, version, 'assets', file), version);
  }
  const service = await runService(undefined, { builtFolder });
  const read = async (file: string) => (await service.get(`/assets/${file}`)).text();
  // `old.js` lies only in `before`, so it is found after `page` has been searched in vain. The
  // query `?1` plays no part in finding the file.
  expect([await read('old.js?1'), await read('new.js')]).toEqual(['before', 'page']);
  expect((await service.get('/assets/older.js')).status).toBe(404);
  await service.stop();
  await rm(builtFolder, { recursive: true });
});

test('while an update is built, the running service goes on with its own page and scripts', async () => {
  const builtFolder = await mkdtemp(join(tmpdir(), 'tessaly-'));
  const [page, before] = [join(builtFolder, 'page'), join(builtFolder, 'before')];
  const build = async (version: string) => {
    await mkdir(join(page, 'assets'), { recursive: true });
    for (const file of ['editor.html', `assets/${version}.js`]) await writeFile(join(page, file), version);
  };
  await build('old');
  const service = await runService(undefined, { builtFolder });
  // From here on, until the new build is written, `page` does not exist. The service was started
  // before this and must still answer with 'old' afterwards.
  await rename(page, before);
  await build('new');
  const read = async (path: string) => (await service.get(path)).text();
  expect([await read('/Editor/Create'), await read('/assets/old.js')]).toEqual(['old', 'old']);
  await service.stop();
  await rm(builtFolder, { recursive: true });
});

test('a page that a browser has kept, and that is still the same, may go on running its scripts', async () => {
  const builtFolder = await mkdtemp(join(tmpdir(), 'tessaly-'));
  await mkdir(join(builtFolder, 'page'));
  await writeFile(join(builtFolder, 'page', 'host.html'), '<script src="/scripts/core.js"></script>');
  const service = await runService(undefined, { builtFolder });
  const policyOf = ({ headers }: Response) => headers.get('content-security-policy');
  const page = await service.get('/host.html');
  expect(policyOf(page)).toContain("default-src 'self'");
  // `fetch` adds `no-cache` to a request that brings its own `if-none-match`, unless
  // `cache-control` is set, and the file would then be sent whole instead of a 304.
  const again = await service.get('/host.html', {
    headers: { 'if-none-match': page.headers.get('etag') ?? '', 'cache-control': 'max-age=0' },
  });
  // A browser takes over the headers of a 304 for the page it has kept, so a policy sent here
  // would replace the one the page came with.
  expect([again.status, policyOf(again)]).toEqual([304, null]);
  await service.stop();
  await rm(builtFolder, { recursive: true });
});
