/*
 * Checks that a page slowed down by `dawdle` keeps showing the old style while the mouse only
 * moves, and shows the new one once it may hurry.
 */
import { expect, test } from 'vitest';
import { dawdle, groundOf } from './testing/dawdle.ts';
import { openNewMap } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

test('who only watches a map that gets a new style does not have to wait for it', async () => {
  const { page } = product;
  await openNewMap(page);
  const before = await groundOf(page);
  const hurry = await dawdle(page);
  await page.mouse.click(200, 600);
  await page.getByRole('button', { name: 'Themes' }).click();
  await page.locator('#theme_panel_container').getByRole('radio').nth(10).click();
  // Over the map and over the page's tools.
  for (const x of [900, 640, 200, 40]) await page.mouse.move(x, 400, { steps: 3 });
  // Read once, without polling: the new style must still be pending at this moment.
  expect(await groundOf(page)).toBe(before);
  await hurry();
  await expect.poll(() => groundOf(page)).not.toBe(before);
});
