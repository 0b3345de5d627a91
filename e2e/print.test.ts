/*
 * Checks what a print of the open map contains, mostly by comparing prints with each other instead
 * of with stored samples. A test prints in a known state, then changes what the window shows
 * (selection, zoom, typing, replay, 3D), and expects the same print again. Each test opens a new
 * map first, on the page that `useProduct` renews.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { call, openNewMap, stopTime, topicTexts, waitOnPage } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

/** The content of the printed page. */
const print = async (page: Page) => /stream.*?endstream/s.exec((await page.pdf()).toString('latin1'))?.[0];

test('the map is printed sharp, on one page and without the tools', async () => {
  const { page } = product;
  await openNewMap(page);
  const paper = (await page.pdf({ preferCSSPageSize: true })).toString('latin1');
  // The word boundary keeps `/Type /Pages`, the node above the pages, out of the count.
  const pages = paper.match(/\/Type \/Page\b/g) ?? [];
  // Letters are drawn as text, which is sharp at any size. A tool's shadow would be an image.
  const parts = [/\/BaseFont/, /\/Subtype \/Image/].map((part) => part.test(paper));
  expect([pages.length, ...parts]).toEqual([1, true, false]);
});

test('all of the map is printed, whatever the window shows of it and whatever is selected there', async () => {
  const { page } = product;
  await openNewMap(page);
  const canvas = () => page.locator('#myCanvas').screenshot();
  /** The canvas when nothing moves there any more. */
  const canvasAtRest = async () => {
    // Ends when two pictures taken at least 100 ms apart are equal, so a map that keeps moving
    // runs into the test's time limit.
    for (let before = await canvas(); ; ) {
      await waitOnPage(page, 100);
      const now = await canvas();
      if (now.equals(before)) return now;
      before = now;
    }
  };
  await call(page, 'function', 'unSelectAll', '');
  const alone = await print(page);
  await call(page, 'function', 'selectCentralTopic', '');
  const selected = await canvasAtRest();
  // `print` gives undefined when it finds no stream, and two missing streams would count as equal.
  expect(alone).toBeTruthy();
  expect((await print(page)) === alone).toBe(true);
  // Printing must also leave the window as it was, though the canvas may need a moment to be drawn
  // again.
  await expect.poll(async () => selected.equals(await canvas())).toBe(true);
  await call(page, 'viewZoom', '5');
  // Without a visible effect of the zoom, the comparison below would prove nothing.
  expect((await canvasAtRest()).equals(selected)).toBe(false);
  expect((await print(page)) === alone).toBe(true);
});

test('the print stays as it is when the mouse moves while the browser prepares it', async () => {
  const { page } = product;
  await openNewMap(page);
  await page.emulateMedia({ media: 'print' });
  // The emulation only switches the styles, so the event of a real print is sent by hand.
  await page.evaluate(() => window.dispatchEvent(new Event('beforeprint')));
  const sheet = await page.screenshot();
  await page.mouse.move(640, 360);
  await call(page, 'render');
  // Lets the next frame and the task after it pass, so that a picture asked for by the move or by
  // `render` would show.
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
  expect((await page.screenshot()).equals(sheet)).toBe(true);
});

test('what is still being typed is printed, and typing goes on', async () => {
  const { page } = product;
  await openNewMap(page);
  await page.keyboard.press('Insert');
  await page.keyboard.type('half');
  const whileTyping = await print(page);
  await page.keyboard.press('Enter');
  // Enter completes the topic, so an equal print means that "half" was already on paper before.
  expect((await print(page)) === whileTyping).toBe(true);
  await page.keyboard.press('Insert');
  await page.keyboard.type('next');
  await print(page);
  // If printing ended the input, these letters would not join "next" in one topic.
  await page.keyboard.type(' one');
  await page.keyboard.press('Enter');
  expect(await topicTexts(page)).toEqual(['Plan', 'half', 'next one']);
});

test('all of the map is printed during a replay, too, and in 3D', async () => {
  const { page } = product;
  await openNewMap(page);
  for (let i = 0; i < 3; i++) await call(page, 'addTopic');
  const alone = await print(page);
  expect(alone).toBeTruthy();
  await page.click('#icon_presentation');
  // With time stopped, no topic has come back yet. Later, a line may end slightly beside its old place: only the file can tell.
  await stopTime(page);
  await call(page, 'creationEnter');
  expect((await print(page)) === alone).toBe(true);
  await page.click('#icon_3d_presentation');
  await page.waitForSelector('#menu_presentation_3d');
  await page.waitForSelector('#overlay-loaderFrame', { state: 'detached' });
  expect((await print(page)) === alone).toBe(true);
});
