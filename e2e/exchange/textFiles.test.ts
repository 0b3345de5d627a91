/*
 * Brings plain text into the editor and out again through the page's own menu. The imported text
 * is read back twice, by `coreExport` and from a real download, and has to be the same to the last
 * character. Each test begins with a new map, so the exported text can only stem from the import
 * or from that new map.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { call, openNewMap } from '../testing/editor.ts';
import { useProduct } from '../testing/service.ts';

const product = useProduct();

const OUTLINE = 'Plan\r\n\tFirst\r\n\t\tStep\r\nNotes\r\n';

async function choose(page: Page, menu: '#hamb_import' | '#hamb_export', format: string): Promise<void> {
  await page.locator('#icon_hamburger').click();
  await page.locator(menu).click();
  await page.locator(format).click();
}

async function importText(page: Page, content: string): Promise<void> {
  // Waits for the chooser before the click that opens it: an event that fires before anybody waits
  // for it is lost.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    choose(page, '#hamb_import', '#importTxt'),
  ]);
  await chooser.setFiles({ name: 'Plan.txt', mimeType: 'text/plain', buffer: Buffer.from(content) });
}

test('a text file opens as a map with nothing to undo, which is kept or given up knowingly', async () => {
  const { page } = product;
  await openNewMap(page);
  await importText(page, OUTLINE);
  await expect.poll(() => call(page, 'coreExport', 'txt', 0, 0)).toBe(OUTLINE);
  expect(await call(page, 'stackIsOnZero')).toBe(true);

  const [download] = await Promise.all([
    page.waitForEvent('download'),
    choose(page, '#hamb_export', '#exportTxt'),
  ]);
  expect(download.suggestedFilename()).toBe('Plan.txt');
  expect(await readFile(await download.path(), 'utf8')).toBe(OUTLINE);

  await page.getByRole('button', { name: 'Close', exact: true }).click();
  await page.locator('#btnDiscard').click();
  await page.waitForURL('**/UserSpace/Index');
});

test('a file without any text is refused, and the open map stays', async () => {
  const { page } = product;
  await openNewMap(page);
  // Not an empty file, but one whose lines hold nothing that could become a topic.
  await importText(page, ' \n\n');
  await page.getByText('this file cannot be read').waitFor();
  expect(await call(page, 'coreExport', 'txt', 0, 0)).toBe('Central Topic\r\n');
});
