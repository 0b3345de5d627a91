import { mkdtemp, readlink, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { changeText } from '../src/model/live/commands/changeText.ts';
import { BrowserOfPages } from '../src/shell/testing/browserOfPages.ts';
import { findBrowser, TEST_SWITCHES } from '../tools/lib/testBrowser.ts';
import { call, keptTexts, openNewMap, topicTexts, waitUntilReady } from './testing/editor.ts';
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

/** Kills all processes of the browser, so that none can write anything more. */
async function kill(context: BrowserContext): Promise<void> {
  const [pid] = /\d+$/.exec(await readlink(join(profile, 'SingletonLock'))) ?? [];
  const isGone = context.waitForEvent('close');
  process.kill(-Number(pid), 'SIGKILL');
  await isGone;
}

/** Kills the browser, and opens the map in the next one. */
async function comeBack(before: BrowserContext, address: string): Promise<Page> {
  await kill(before);
  const page = await (await openBrowser()).newPage();
  await page.goto(address);
  await waitUntilReady(page);
  return page;
}

const allKept = async (page: Page) => (await keptTexts(page)).join();

test('what was written offline is there again after the browser was killed', async () => {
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
  await expect.poll(() => allKept(page)).toContain('two');
  const next = await comeBack(before, address);
  expect(await topicTexts(next)).toEqual(['Plan', 'one', 'two']);
  await next.context().close();
});

// Each with a text of its own, since the browser may still have the one from the first case.
test.each([
  ['has', 'half a thought'],
  ['has not got yet', 'half an idea'],
])('what is typed on a map that the service %s outlives a kill, until given up', async (has, typed) => {
  const before = await openBrowser();
  if (has !== 'has') await before.route('**/Editor/FirstSave*', (route) => route.abort());
  const page = await before.newPage();
  await openNewMap(page);
  const address = page.url();
  await page.keyboard.press('F2');
  await page.keyboard.type(' given up');
  await expect.poll(() => allKept(page)).toContain('Plan given up');
  await page.keyboard.press('Escape');
  await expect.poll(() => allKept(page)).not.toContain('given up');
  await page.keyboard.press('Enter');
  await page.keyboard.type(typed);
  await expect.poll(() => allKept(page)).toContain(typed);
  const next = await comeBack(before, address);
  expect(await topicTexts(next)).toEqual(['Plan', typed]);
  await next.context().close();
});

test("if another user has changed the text that was being typed, theirs stays, and a message shows one's own words", async () => {
  const before = await openBrowser();
  const page = await before.newPage();
  await openNewMap(page);
  const address = page.url();
  await page.keyboard.press('F2');
  await page.keyboard.type(' of mine');
  const [, key = ''] = /Edit\/([^/]+)/.exec(address) ?? [];
  const { controller, sharing, web } = new BrowserOfPages(service).open('ben', key);
  await web.beginFromQuery();
  if (controller.activeMap?.central) changeText(controller.activeMap.central, 'theirs');
  await expect
    .poll(() => call(page, 'function', 'getSelectedTopicText', ''))
    .toMatchObject({ text: 'theirs' });
  sharing.leave();
  await page.keyboard.type(' and more');
  await expect.poll(() => allKept(page)).toContain('Plan of mine and more');
  const next = await comeBack(before, address);
  expect(await next.locator('#map_news').textContent()).toContain('Plan of mine and more');
  expect(await topicTexts(next)).toEqual(['theirs']);
  await next.context().close();
});
