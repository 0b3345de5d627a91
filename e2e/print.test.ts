import { expect, test } from 'vitest';
import { call, openNewMap } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

test('the map is printed as the window shows it, on one page and without the tools', async () => {
  const { page } = product;
  await openNewMap(page);
  const paper = (await page.pdf({ preferCSSPageSize: true })).toString('latin1');
  const pages = paper.match(/\/Type \/Page\b/g) ?? [];
  const pictures = paper.match(/\/Subtype \/Image\n\/Width \d+\n\/Height \d+/g);
  const { width = 0, height = 0 } = page.viewportSize() ?? {};
  // An empty canvas is left out, and each shadow of a tool would be a picture too.
  expect([pages.length, new Set(pictures)]).toEqual([
    1,
    new Set([`/Subtype /Image\n/Width ${width}\n/Height ${height}`]),
  ]);
});

test('what is selected on the screen leaves no mark on paper, and keeps its mark on the screen', async () => {
  const { page } = product;
  await openNewMap(page);
  const print = async () => /\/Subtype \/Image.*?endstream/s.exec((await page.pdf()).toString('latin1'))?.[0];
  const canvas = () => page.locator('#myCanvas').screenshot();
  await call(page, 'function', 'unSelectAll', '');
  const alone = await print();
  await call(page, 'function', 'selectCentralTopic', '');
  await page.waitForTimeout(500);
  const selected = await canvas();
  expect(alone).toBeTruthy();
  expect((await print()) === alone).toBe(true);
  await expect.poll(async () => selected.equals(await canvas())).toBe(true);
});
