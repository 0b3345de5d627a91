/*
 * Drives the 3D view of a map in the browser: entering and leaving it, recording and playing, a
 * host's own background, use of the graphics card and a failed download. The way in leads through
 * the presentation, whose icon is clicked before `enter` is called, except where a test calls the
 * entry point itself. Whether the view is open is read from the page by `isIn3D`, and the map is
 * checked through its saved form.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { MapRecord } from '../src/model/records/mapDocument.ts';
import { call, letTimeGoOn, openNewMap, stopTime, topicTexts } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

/**
 * Judges by the stacking order of the 3D canvas. A page without that canvas counts as not in 3D.
 */
const isIn3D = (page: Page) =>
  page.evaluate(() => document.getElementById('myCanvas3D')?.style.zIndex === '2001');

/**
 * Needs the presentation to be open, since the icon is clicked there. Returns when the menu is
 * there and the loading message has gone, so keys pressed next reach the view.
 */
async function enter(page: Page): Promise<void> {
  await page.click('#icon_3d_presentation');
  await page.waitForSelector('#menu_presentation_3d');
  await page.waitForSelector('#overlay-loaderFrame', { state: 'detached' });
}

test('one flies through the map, plays what was recorded, and comes back to a living map', async () => {
  const { page } = product;
  await openNewMap(page);
  await call(page, 'coreImport', 'txt', '', 'Garden', 'Garden\n\tSoil\n\tPlants');
  await page.click('#icon_presentation');
  await enter(page);
  expect(await isIn3D(page)).toBe(true);
  const start = await page.screenshot();
  await page.keyboard.press('o');
  const { viewPresentations } = await call<MapRecord>(page, 'coreSaveMapJSON');
  // One press of the key has recorded one frame, and the saved map holds its position as text.
  expect(viewPresentations[0]?.obj3DFrames.map(({ positionZ }) => positionZ)).toEqual(['800']);
  await page.keyboard.down('w');
  // The key stays down until the picture differs, however slowly the machine draws.
  await expect.poll(async () => (await page.screenshot()).equals(start)).toBe(false);
  await page.keyboard.up('w');

  // With the clock stopped, the playback can't end by itself before the stop icon is clicked.
  await stopTime(page);
  await page.click('#icon_play_presentation_3d');
  await page.click('#icon_stop_presentation_3d');
  await letTimeGoOn(page);
  await page.waitForSelector('#icon_play_presentation_3d');
  await page.click('#icon_back_presentation_3d');
  await page.click('#icon_back_presentation');
  expect(await isIn3D(page)).toBe(false);
  const count = (await topicTexts(page)).length;
  // Tab adds a topic, which shows that the keyboard belongs to the map again.
  await page.keyboard.press('Tab');
  await expect.poll(async () => (await topicTexts(page)).length).toBe(count + 1);
});

test('a host may show its own picture behind the map', async () => {
  const { page } = product;
  await openNewMap(page);
  await page.evaluate(() => {
    const asked: string[] = [];
    // Notes a name at its first call only, so functions called for each picture appear once and
    // the list shows the order of first calls.
    const note = (name: string) => [name, () => asked.includes(name) || asked.push(name)];
    const dimension3 = Object.fromEntries(['init1', 'init2', 'prepare', 'update', 'render'].map(note));
    Object.assign(Reflect.get(globalThis, 'orvella'), { dimension3, asked, global_The3DAugmented: true });
  });
  await call(page, 'presentation3DEnter', 'fly');
  const asked = () => page.evaluate(() => Reflect.get(globalThis, 'orvella').asked);
  await expect.poll(asked).toEqual(['init1', 'init2', 'prepare', 'update', 'render']);
  await call(page, 'presentation3DLeave');
  expect(await isIn3D(page)).toBe(false);
});

test('every visit gives back what it took on the graphics card', async () => {
  const { page } = product;
  // Runs before the page's own scripts at the next load, so it must come before `openNewMap` to
  // count from the first object on.
  await page.addInitScript(() => {
    const { prototype } = WebGL2RenderingContext;
    const kept = { Buffer: 0, Texture: 0, VertexArray: 0 };
    for (const kind of Object.keys(kept) as (keyof typeof kept)[]) {
      for (const [verb, change] of [
        ['create', 1],
        ['delete', -1],
      ] as const) {
        const original = Reflect.get(prototype, verb + kind);
        // Counts and then passes the call on unchanged. Six textures created and six deleted bring
        // `Texture` back to where it was.
        Reflect.set(prototype, verb + kind, function (this: WebGL2RenderingContext, ...args: unknown[]) {
          kept[kind] += change;
          return Reflect.apply(original, this, args);
        });
      }
    }
    Reflect.set(globalThis, 'keptOnCard', kept);
  });
  await openNewMap(page);
  await page.click('#icon_presentation');
  const kept = () => page.evaluate((): { Texture: number } => ({ ...Reflect.get(globalThis, 'keptOnCard') }));
  const visit = async () => {
    const before = (await kept()).Texture;
    await enter(page);
    // The sky loads a little later, and each of its six sides is a texture.
    await expect.poll(async () => (await kept()).Texture - before).toBeGreaterThanOrEqual(6);
    await page.keyboard.press('End');
    await page.waitForSelector('#menu_presentation');
    return kept();
  };
  // The first visit also makes what stays for the next ones.
  await visit();
  // The left visit ends before the right one begins. A buffer, texture or vertex array left behind
  // by the later visit would make its count higher.
  expect(await visit()).toEqual(await visit());
});

test('without a connection one stays on the map, and the next click tries again', async () => {
  const { page } = product;
  await openNewMap(page);
  await page.click('#icon_presentation');
  const isModule = /\/module-[^/]+\.js/;
  // Only the modules fail to load, while the rest of the page keeps its connection.
  await page.route(isModule, (route) => route.abort());
  await page.click('#icon_3d_presentation');
  await page.waitForSelector('#overlay-constraintFrame');
  expect(await isIn3D(page)).toBe(false);
  await page.keyboard.press('Escape');
  await page.unroute(isModule);
  await enter(page);
  expect(await isIn3D(page)).toBe(true);

  // Importing another map while in 3D must lead out of it.
  await call(page, 'coreImport', 'txt', '', 'Other', 'Other');
  expect(await isIn3D(page)).toBe(false);
});
