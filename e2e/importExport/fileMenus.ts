import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';

async function choose(page: Page, menu: '#hamb_import' | '#hamb_export', format: string): Promise<void> {
  await page.locator('#icon_hamburger').click();
  await page.locator(menu).click();
  await page.locator(format).click();
}

/** Takes a file into the editor, as the entry `format` of the menu. */
export async function importFile(page: Page, format: string, name: string, content: string): Promise<void> {
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    choose(page, '#hamb_import', format),
  ]);
  await chooser.setFiles({ name, mimeType: 'text/plain', buffer: Buffer.from(content) });
}

/** Opens a file, whatever it is. */
export async function openFile(page: Page, name: string, buffer: Buffer): Promise<void> {
  await page.locator('#icon_hamburger').click();
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), page.locator('#hamb_open').click()]);
  await chooser.setFiles({ name, mimeType: 'application/octet-stream', buffer });
}

/** The file that an entry of the menu downloads. */
export async function exportFile(page: Page, format: string): Promise<{ name: string; content: string }> {
  const [download] = await Promise.all([page.waitForEvent('download'), choose(page, '#hamb_export', format)]);
  return { name: download.suggestedFilename(), content: await readFile(await download.path(), 'utf8') };
}
