import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { call, letTimeGoOn, openNewMap, ready, stopTime, topicTexts } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

/** Lets the page speak as one from before an update, as long as it says so of itself. */
function speakAsBefore(): void {
  const { WebSocket: Line, fetch } = window;
  const asBefore = (address: unknown) =>
    String(address).replace(/(?<=[?&]version=)\w+/, (now) => ('isOutdated' in window ? '0' : now));
  window.fetch = (address, options) => fetch(asBefore(address), options);
  window.WebSocket = class extends Line {
    constructor(address: string | URL) {
      super(asBefore(address));
    }
  };
}

/**
 * Replaces the service by one that takes the page for one from before an update. Hands rest no longer meanwhile, until time
 * goes on: a busy machine takes longer than somebody who writes pauses.
 */
async function updateUnder(page: Page): Promise<void> {
  await stopTime(page);
  await page.evaluate(() => Object.assign(window, { isOutdated: true }));
  await product.service.kill();
  await product.service.run();
  await expect.poll(() => page.locator('#working_alone').textContent()).toContain('has been updated');
}

/** Somebody is writing the text of a new topic when the service is updated. Answers the address of the page. */
async function updateUnderWriter(page: Page): Promise<string> {
  await page.addInitScript(speakAsBefore);
  await openNewMap(page);
  await page.keyboard.press('Insert');
  await page.keyboard.type('half');
  await updateUnder(page);
  return page.url();
}

async function reloaded(page: Page, address: string): Promise<void> {
  await expect.poll(() => page.url()).not.toBe(address);
  await ready(page);
}

test('a page from before an update reloads when the hand rests, and goes on with the same topic', async () => {
  const { page } = product;
  const address = await updateUnderWriter(page);
  // Longer than a hand rests between two topics.
  await stopTime(page, 3500);
  await page.waitForTimeout(1000);
  await page.keyboard.type(' and half');
  expect(page.url()).toBe(address);

  await page.keyboard.press('Enter');
  await letTimeGoOn(page);
  await reloaded(page, address);
  expect(await topicTexts(page)).toEqual(['Plan', 'half and half']);
  const selected = () => call(page, 'function', 'getSelectedTopicText', '');
  await expect.poll(selected).toMatchObject({ text: 'half and half' });
  // The browser loses what is pressed between two pages, and that may have been Enter.
  await page.keyboard.type('next');
  await page.keyboard.press('Enter');
  expect(await topicTexts(page)).toEqual(['Plan', 'half and half', 'next']);
});

test('whoever goes on before the updated page is there stays on the old one until the next pause', async () => {
  const { page } = product;
  const address = await updateUnderWriter(page);
  const isPage = (url: URL) => url.pathname.startsWith('/Editor/Edit/');
  const going = new Promise<void>((resolve) => {
    const hold = () => resolve();
    void page.route(isPage, hold, { times: 1 });
  });
  // As long as a hand rests that writes.
  await stopTime(page, 11_000);
  await going;
  await page.keyboard.type(' and half');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await page.keyboard.type('next');
  expect(page.url()).toBe(address);
  await page.keyboard.press('Enter');
  expect(await topicTexts(page)).toEqual(['Plan', 'half and half', 'next']);
  await letTimeGoOn(page);
  await reloaded(page, address);
  expect(await topicTexts(page)).toEqual(['Plan', 'half and half', 'next']);
});

test('a save that an update holds up is done after the reload, and an open note is open again', async () => {
  const { page } = product;
  await page.addInitScript(speakAsBefore);
  await openNewMap(page);
  await page.click('#icon_notes');
  const note = page.locator('.jodit-wysiwyg');
  await note.waitFor();
  await page.keyboard.type('first');
  await updateUnder(page);
  const address = page.url();
  await page.keyboard.press('Control+S');
  await letTimeGoOn(page);
  await reloaded(page, address);
  await expect.poll(() => note.textContent()).toBe('first');
  await expect.poll(() => call(page, 'stackIsOnZero')).toBe(true);
});
