import { readdir, rm } from 'node:fs/promises';
import { resolve } from 'node:path';
import { expect, test } from 'vitest';
import { dropPicture, type Places } from './testing/drop.ts';
import { call, openNewMap, waitUntilReady } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

/** A photo with many details, as large as those of today's cameras. */
async function photo(): Promise<Buffer> {
  const data = await product.page.evaluate(() => {
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { width: 2400, height: 1200 });
    const pen = canvas.getContext('2d');
    for (let part = 0; part < 20_000; part++) {
      if (pen) pen.fillStyle = `hsl(${part % 360} 70% ${20 + (part % 60)}%)`;
      pen?.fillRect((part * 97) % 2400, (part * 61) % 1200, 30, 30);
    }
    return canvas.toDataURL('image/jpeg', 0.95);
  });
  return Buffer.from(data.slice(data.indexOf(',') + 1), 'base64');
}

interface ImageState {
  readonly hasimg: boolean;
  readonly imurl: string;
}
const topicImage = () => call<ImageState>(product.page, 'getMenuImage_States');

test('a photo goes onto a topic, is edited, comes back with undo, and is there when the map is opened again', async () => {
  const { page } = product;
  await openNewMap(page);
  const buffer = await photo();
  expect(buffer.length).toBeGreaterThan(400_000);
  await call(page, 'function', 'selectCentralTopic', '');
  await page.click('#icon_library');
  await page.setInputFiles('#emUploadTopicImage', { name: 'photo.jpg', mimeType: 'image/jpeg', buffer });
  await page.waitForSelector('#btnRemoveTopicImage:visible');
  const { imurl } = await topicImage();
  const stored = await page.request.get(imurl);
  expect((await stored.body()).length).toBeLessThanOrEqual(51_200);

  // The picture can be edited only when it has loaded.
  await expect
    .poll(async () => {
      await call(page, 'editImage', 'images');
      return page.locator('.photo').count();
    })
    .toBe(1);
  await page.click('.photo [value=right]');
  await page.click('.photo [name=save]:enabled');
  await expect.poll(async () => (await topicImage()).imurl).not.toBe(imurl);
  await call(page, 'undo');
  await expect.poll(async () => (await topicImage()).imurl).toBe(imurl);

  await page.keyboard.press('Escape');
  await call(page, 'webSaveMap', 'false');
  await waitUntilReady(page);
  await page.reload();
  await waitUntilReady(page);
  await call(page, 'function', 'selectCentralTopic', '');
  await expect.poll(async () => (await topicImage()).hasimg).toBe(true);
  expect((await topicImage()).imurl).toBe(imurl);
});

const drop = async (...places: Places) =>
  dropPicture(await product.context.newCDPSession(product.page), ...places);

const topics = async () =>
  (await call<{ topics: { imageId?: string }[] }>(product.page, 'coreSaveMapJSON')).topics;

test('pictures dropped from the desktop become topics; beside the map nothing happens', async () => {
  const { page } = product;
  await openNewMap(page);
  const address = page.url();
  await drop({ x: 200, y: 500 });
  await expect.poll(async () => (await topics())[1]?.imageId).toBeTruthy();
  await waitUntilReady(page);
  await drop({ x: 30, y: 100 });
  expect([(await topics()).length, page.url()]).toEqual([2, address]);
});

test('a picture that is dragged over the map to an open note becomes a part of the note', async () => {
  const { page } = product;
  await openNewMap(page);
  await call(page, 'function', 'selectCentralTopic', '');
  await page.click('#icon_notes');
  const box = await page.locator('.jodit-wysiwyg').boundingBox();
  const { x = 0, y = 0 } = box ?? {};
  const onMap = { x: 900, y: 600 };
  await drop(onMap, { x: x + 20, y: y + 20 });
  await page.locator('.jodit-wysiwyg img').waitFor();
  expect((await topics()).length).toBe(1);
  // Dropped on the map, the next picture becomes a topic there, and the note stays open.
  await drop(onMap);
  await expect.poll(async () => (await topics())[1]?.imageId).toBeTruthy();
  await waitUntilReady(page);
  await page.keyboard.type('Our garden');
  expect(await page.locator('.jodit-wysiwyg').innerText()).toContain('Our garden');
});

test('a picture that the service has lost is there again when somebody who has seen it comes back', async () => {
  const { page, service } = product;
  await openNewMap(page);
  await call(page, 'function', 'selectCentralTopic', '');
  await page.click('#icon_library');
  const buffer = await page.screenshot();
  await page.setInputFiles('#emUploadTopicImage', { name: 'photo.png', mimeType: 'image/png', buffer });
  await page.waitForSelector('#btnRemoveTopicImage:visible');
  const { imurl } = await topicImage();
  const isThere = async () => (await fetch(new URL(imurl, service.address))).ok;
  expect(await isThere()).toBe(true);
  await service.kill();
  const pictures = resolve(service.dataFolder, 'pictures');
  for (const name of await readdir(pictures)) await rm(resolve(pictures, name));
  await service.run();
  await expect.poll(isThere).toBe(true);
});

test('patterns come when somebody looks for one before the page has rested, and with a map that has one', async () => {
  const { page } = product;
  await page.addInitScript(() => Reflect.set(globalThis, 'requestIdleCallback', () => 0));
  await openNewMap(page);
  await page.keyboard.press('Escape');
  await page.click('#icon_photos');
  const isShown = () => page.waitForResponse((response) => /global\/backgroundImages/.test(response.url()));
  const [atFirst] = await Promise.all([isShown(), page.click('#map_pattern_library_container button')]);
  expect(atFirst.ok()).toBe(true);
  await call(page, 'webSaveMap', 'false');
  await expect.poll(() => call(page, 'stackIsOnZero')).toBe(true);
  const [again] = await Promise.all([isShown(), page.reload()]);
  expect(again.url()).toBe(atFirst.url());
});
