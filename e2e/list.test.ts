import { expect, test } from 'vitest';
import { useProduct } from './testing/service.ts';

const product = useProduct();

test('a stored map opens by keyboard, also while another window has it open', async () => {
  const { page, context } = product;
  const map = { name: 'Trip to Lisbon', topics: [{ text: 'Lisbon' }] };
  const saved = await page.request.post('/Editor/FirstSave?close=true', { data: map });
  const { mapKey } = await saved.json();

  await page.setViewportSize({ width: 360, height: 740 });
  await page.goto('/');
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360);
  await page.getByRole('link', { name: 'Trip to Lisbon' }).focus();
  await page.keyboard.press('Enter');
  await page.waitForURL(`**/Editor/Edit/${mapKey}/*/*`);

  const other = await context.newPage();
  await other.goto('/');
  await other.getByRole('link', { name: 'Trip to Lisbon' }).click();
  await other.waitForURL(`**/Editor/Edit/${mapKey}/*/*`);
});
