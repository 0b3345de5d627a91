import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { useProduct } from './testing/service.ts';

const product = useProduct();

/** The editor is up, and no message of progress covers it. */
async function ready(page: Page): Promise<void> {
  await page.waitForSelector('body[data-ready=true]');
  await page.waitForSelector('#overlay-loaderFrame', { state: 'detached' });
}

const topicCount = (page: Page): Promise<number> =>
  page.evaluate(() => {
    const save = Reflect.get(globalThis, 'orvella_backend_coreSaveMap') as () => string;
    return JSON.parse(save()).topics.length;
  });

test('a new map takes a topic, gives it back on undo, and opens from the list as it was saved', async () => {
  const { page } = product;
  await page.goto('/');
  await page.getByLabel('Name of the new map').fill('Autumn launch');
  await page.getByRole('button', { name: 'New map' }).click();
  await ready(page);
  expect(await topicCount(page)).toBe(1);

  for (const count of [2, 3]) {
    await page.getByRole('button', { name: 'Insert' }).click();
    await page.locator('#sub-topic').click();
    expect(await topicCount(page)).toBe(count);
  }
  await page.getByRole('button', { name: 'Undo' }).click();
  expect(await topicCount(page)).toBe(2);

  await page.getByRole('button', { name: 'Close' }).click();
  await page.locator('#btnOK').click();
  await page.waitForURL('**/UserSpace/Index');
  await page.getByRole('link', { name: 'Autumn launch' }).click();
  await ready(page);
  expect(await topicCount(page)).toBe(2);
});
