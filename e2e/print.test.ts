import { expect, test } from 'vitest';
import { call, openNewMap } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

test('the map is printed sharp, on one page and without the tools', async () => {
  const { page } = product;
  await openNewMap(page);
  const paper = (await page.pdf({ preferCSSPageSize: true })).toString('latin1');
  const pages = paper.match(/\/Type \/Page\b/g) ?? [];
  // Letters are sharp at any size. Each shadow of a tool would be a picture.
  const parts = [/\/BaseFont/, /\/Subtype \/Image/].map((part) => part.test(paper));
  expect([pages.length, ...parts]).toEqual([1, true, false]);
});

test('all of the map is printed, whatever the window shows of it and whatever is selected there', async () => {
  const { page } = product;
  await openNewMap(page);
  const print = async () => /stream.*?endstream/s.exec((await page.pdf()).toString('latin1'))?.[0];
  const canvas = () => page.locator('#myCanvas').screenshot();
  /** Once nothing moves there any more. */
  const canvasAtRest = async () => {
    for (let before = await canvas(); ; ) {
      await page.waitForTimeout(100);
      const now = await canvas();
      if (now.equals(before)) return now;
      before = now;
    }
  };
  await call(page, 'function', 'unSelectAll', '');
  const alone = await print();
  await call(page, 'function', 'selectCentralTopic', '');
  const selected = await canvasAtRest();
  expect(alone).toBeTruthy();
  expect((await print()) === alone).toBe(true);
  await expect.poll(async () => selected.equals(await canvas())).toBe(true);
  await call(page, 'viewZoom', '5');
  expect((await canvasAtRest()).equals(selected)).toBe(false);
  expect((await print()) === alone).toBe(true);
});
