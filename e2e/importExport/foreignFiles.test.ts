import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { call, openNewMap, waitUntilReady } from '../testing/editor.ts';
import { useProduct } from '../testing/service.ts';
import { exportFile, importFile } from './fileMenus.ts';

const product = useProduct();

const FREE_MIND = `<map version="0.9.0">
<!-- To view this file, download its program -->
<node ID="a" TEXT="Trip">
<node ID="b" POSITION="right" TEXT="H&#xf4;tel"><richcontent TYPE="NOTE"><html><body><p>by <b>the</b> sea</p></body></html></richcontent>
<node TEXT="Room"/></node>
<node ID="c" POSITION="left" TEXT="Train"><arrowlink DESTINATION="b"/></node>
</node>
</map>`;

const OUTLINE = 'Trip\r\n\tHôtel\r\n\t\tRoom\r\n\tTrain\r\n';

const outline = (page: Page) => call(page, 'coreExport', 'txt', 0, 0);

/** Opens the file in a window of its own. */
async function openFile(format: string, name: string, content: string): Promise<Page> {
  const page = await product.context.newPage();
  await openNewMap(page, '');
  await importFile(page, format, name, content);
  await expect.poll(() => outline(page)).toBe(OUTLINE);
  expect(await page.locator('#undo').isDisabled()).toBe(true);
  return page;
}

test('a map of another program opens, and goes on to the next one', async () => {
  const page = await openFile('#importFree', 'Trip.mm', FREE_MIND);
  const free = await exportFile(page, '#exportFree');
  expect(free.name).toBe('Trip.mm');
  expect(free.content).toContain('<body><p>by <b>the</b> sea</p></body>');
  const opml = await exportFile(page, '#exportOPML');
  await openFile('#importOPML', opml.name, opml.content);
});

test('a MindMaster document opens', async () => {
  const hotel = { title: 'Hôtel', children: [{ title: 'Room' }] };
  const root = { title: 'Trip', children: [hotel, { title: 'Train' }] };
  await openFile('#importMind', 'Trip.json', JSON.stringify({ root }));
});

test('a file that was cut off is refused, and the open map stays', async () => {
  const { page } = product;
  await openNewMap(page);
  await importFile(page, '#importFree', 'Trip.mm', FREE_MIND.slice(0, -30));
  await page.getByText('this file cannot be read').waitFor();
  expect(await outline(page)).toBe('Plan\r\n');
});

test('a page that has rested knows all formats, also when its network is gone', async () => {
  const page = await product.context.newPage();
  const asked = [/freeMind-/, /opml-/, /laterPictures/].map((name) => page.waitForRequest(name));
  await openNewMap(page);
  const urls = (await Promise.all(asked)).map((request) => request.url());
  // Waits until these modules have loaded, with all that they import.
  await page.evaluate(`Promise.all(${JSON.stringify(urls)}.map((url) => import(url))).then(() => undefined)`);
  await product.context.setOffline(true);
  try {
    await expect.poll(() => call(page, 'coreExport', 'free', 0, 0)).toContain('TEXT="Plan"');
    expect(await call(page, 'coreExport', 'opml', 0, 0)).toContain('text="Plan"');
  } finally {
    await product.context.setOffline(false);
  }
});

test('who asks for a format before the page has rested gets it a moment later', async () => {
  const page = await product.context.newPage();
  await page.addInitScript(() => Reflect.set(globalThis, 'requestIdleCallback', () => 0));
  await openNewMap(page);
  expect(await call(page, 'coreExport', 'free', 0, 0)).toBeNull();
  await expect.poll(() => call(page, 'coreExport', 'free', 0, 0)).toContain('TEXT="Plan"');
});

test('icons of another program show also when their map is opened again', async () => {
  const { page } = product;
  await openNewMap(page);
  const isShown = () => page.waitForResponse((response) => /iconsfm\/idea\.png/.test(response.url()));
  const [atFirst] = await Promise.all([
    isShown(),
    importFile(page, '#importFree', 'Trip.mm', '<map><node TEXT="Trip"><icon BUILTIN="idea"/></node></map>'),
  ]);
  expect(atFirst.ok()).toBe(true);
  await call(page, 'webSaveMap', 'false');
  await expect.poll(() => call(page, 'stackIsOnZero')).toBe(true);
  const [again] = await Promise.all([isShown(), page.reload()]);
  await waitUntilReady(page);
  expect(again.ok()).toBe(true);
});
