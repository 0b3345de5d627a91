import { expect, test } from 'vitest';
import { openNewMap } from './testing/editor.ts';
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
