import { expect, test } from 'vitest';
import { useProduct } from './testing/service.ts';

const product = useProduct();

test('a stored map opens by keyboard, and one that another window has opens anyway', async () => {
  const { page, service } = product;
  const map = { name: 'Trip to Lisbon', topics: [{ text: 'Lisbon' }] };
  const saved = await page.request.post('/Editor/FirstSave?close=true', { data: map });
  const { mapKey } = await saved.json();

  await page.setViewportSize({ width: 360, height: 740 });
  await page.goto('/');
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360);
  await page.getByRole('link', { name: 'Trip to Lisbon' }).focus();
  await page.keyboard.press('Enter');
  await page.waitForURL(`**/Editor/Edit/${mapKey}/*/*`);

  const taken = await page.request.post(`/UserSpace/ForceOpen?mapKey=${mapKey}&readOnly=false`);
  await page.goto(`/UserSpace/Open/${mapKey}`);
  expect(page.url()).toBe(`${service.address}/UserSpace/Index#${mapKey}`);
  await page.getByRole('button', { name: 'Open here anyway' }).click();
  await page.waitForURL(`**/Editor/Edit/${mapKey}/*/*`);
  expect(page.url()).not.toContain((await taken.json()).result);
});
