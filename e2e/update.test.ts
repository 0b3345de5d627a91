import { expect, test } from 'vitest';
import { openNewMap, ready, topicTexts } from './testing/editor.ts';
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

test('a page from before an update reloads when the hand rests, with all that was written there', async () => {
  const { page, service } = product;
  await page.addInitScript(speakAsBefore);
  await openNewMap(page);
  await page.keyboard.press('Insert');
  await page.keyboard.type('half');

  await page.evaluate(() => Object.assign(window, { isOutdated: true }));
  await service.kill();
  await service.run();
  const note = page.locator('#working_alone');
  await expect.poll(() => note.textContent()).toContain('has been updated');
  const address = page.url();
  // Longer than a hand rests between two topics.
  await page.waitForTimeout(1500);
  await page.keyboard.type(' and half');
  expect(page.url()).toBe(address);

  await page.keyboard.press('Enter');
  await expect.poll(() => page.url()).not.toBe(address);
  await ready(page);
  expect(await topicTexts(page)).toEqual(['Plan', 'half and half']);
});
