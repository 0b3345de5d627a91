import { mkdtemp, readlink, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findBrowser, TEST_SWITCHES } from '../tools/lib/browser.ts';
import { keptTexts, openNewMap, ready, topicTexts } from './testing/editor.ts';
import { ServiceProcess } from './testing/service.ts';

let service: ServiceProcess;
let profile: string;
beforeAll(async () => {
  [service, profile] = await Promise.all([ServiceProcess.start(), mkdtemp(join(tmpdir(), 'tessaly-'))]);
});
afterAll(async () => {
  await service.stop();
  await rm(profile, { recursive: true, force: true });
});

const openBrowser = () =>
  chromium.launchPersistentContext(profile, {
    executablePath: findBrowser() ?? '',
    args: TEST_SWITCHES,
    baseURL: service.address,
    timeout: 90_000,
  });

/** With all its processes, so that none writes anything any more. */
async function kill(context: BrowserContext): Promise<void> {
  const [pid] = /\d+$/.exec(await readlink(join(profile, 'SingletonLock'))) ?? [];
  const isGone = context.waitForEvent('close');
  process.kill(-Number(pid), 'SIGKILL');
  await isGone;
}

test('what was written without a line is there again after the browser was killed', async () => {
  const before = await openBrowser();
  const page = await before.newPage();
  await openNewMap(page);
  const address = page.url();
  await before.setOffline(true);
  for (const text of ['one', 'two']) {
    await page.keyboard.press('Enter');
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
  }
  await expect.poll(async () => (await keptTexts(page)).join()).toContain('two');
  await kill(before);
  const after = await openBrowser();
  const next = await after.newPage();
  await next.goto(address);
  await ready(next);
  expect(await topicTexts(next)).toEqual(['Plan', 'one', 'two']);
  await after.close();
});
