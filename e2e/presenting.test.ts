import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { mapOf } from '../src/model/live/testing/outline.ts';
import { mapSchema } from '../src/model/records/mapDocument.ts';
import { toJson } from '../src/model/records/schema.ts';
import { call, letTimeGoOn, openNewMap, stopTime, topicTexts, waitUntilReady } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

const tool = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const replays = (page: Page) => tool(page, 'Replay the creation').getAttribute('aria-pressed');

/** How many pixels of the canvas differ from its empty corner. */
const inkOn = (page: Page) =>
  page.evaluate(() => {
    const canvas = document.querySelector<HTMLCanvasElement>('#myCanvas');
    const { width = 0, height = 0 } = canvas ?? {};
    const pixels = new Uint32Array(
      canvas?.getContext('2d')?.getImageData(0, 0, width, height).data.buffer ?? new ArrayBuffer(4),
    );
    return pixels.filter((pixel) => pixel !== pixels[0]).length;
  });

test('a replay hides nothing from those who save or change the map meanwhile, and goes on', async () => {
  const { page, context } = product;
  // Without motion, the view is at its place at once. The map begins with nothing shown.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  const data = toJson(mapSchema, mapOf('Root\n  A\n  B\n  C', { name: 'Plan' }));
  const reply = await page.request.post('/Editor/FirstSave?close=true', { data });
  const { mapKey } = await reply.json();
  const other = await context.newPage();
  for (const window of [page, other]) {
    await window.goto(`/UserSpace/Open/${mapKey}`);
    await waitUntilReady(window);
  }
  // The first frame may come a moment after the map.
  await expect.poll(() => inkOn(page)).toBeGreaterThan(0);
  const all = await inkOn(page);
  await tool(page, 'Present').click();
  await stopTime(page);
  await tool(page, 'Replay the creation').click();
  await expect.poll(() => inkOn(page)).toBeLessThan(all / 2);
  await other.keyboard.press('Tab');
  await other.keyboard.type('New');
  await other.keyboard.press('Enter');
  await expect.poll(async () => (await topicTexts(page)).sort()).toEqual(['A', 'B', 'C', 'New', 'Root']);
  expect(await replays(page)).toBe('true');
  await letTimeGoOn(page);
  await expect.poll(() => replays(page)).toBe('false');
  await expect.poll(() => inkOn(page)).toBeGreaterThan(all);
});

test('a replay that a reader begins on the map shows on the button of the page, which ends it', async () => {
  const { page } = product;
  const data = toJson(mapSchema, mapOf('Root\n  A\n  B\n  C', { name: 'Plan' }));
  const reply = await page.request.post('/Editor/FirstSave?close=true', { data });
  await page.goto(`/UserSpace/Open/${(await reply.json()).mapKey}`);
  await waitUntilReady(page);
  await page.goto(page.url().replace('/Edit/', '/Read/'));
  await waitUntilReady(page);
  const button = tool(page, 'Play Creation');
  const isPressed = () => button.getAttribute('aria-pressed');
  await stopTime(page);
  await page.mouse.click(16, 176);
  await expect.poll(isPressed).toBe('true');
  await button.press('Enter');
  expect(await isPressed()).toBe('false');
});

test('another map that opens ends what is presented, and the tools are back', async () => {
  const { page } = product;
  await openNewMap(page);
  await tool(page, 'Present').click();
  await tool(page, 'Slides').click();
  await tool(page, 'Record slide').click();
  await stopTime(page);
  await tool(page, 'Play').click();
  expect(await tool(page, 'Stop').isVisible()).toBe(true);
  await call(page, 'coreNewMap', '{}', await call(page, 'getNewGuid'), 'Other');
  expect(await tool(page, 'Present').isVisible()).toBe(true);
  expect(await tool(page, 'Stop').isVisible()).toBe(false);
});
