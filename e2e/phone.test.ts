import { expect, test } from 'vitest';
import { call, openNewMap } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

test('the tools of a phone cover no part of the map, neither of a new one nor after "Fit"', async () => {
  const { page } = product;
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.setViewportSize({ width: 360, height: 740 });
  await openNewMap(page, 'Our trip to Lisbon');
  const tools = await page.locator('#menu').boundingBox();
  const distance = async () => {
    const { x } = await call<{ x: number }>(page, 'function', 'getSelectedItemGeometry', '');
    return x - (tools ? tools.x + tools.width : Number.NaN);
  };
  expect(await distance()).toBeGreaterThan(0);
  for (const key of ['Tab', 'Tab', 'Tab', 'Tab', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft'])
    await page.keyboard.press(key);
  await call(page, 'viewReset');
  expect(await distance()).toBeGreaterThan(0);
});
