import { expect, test } from 'vitest';
import { call, openNewMap, topicTexts, waitUntilReady } from '../testing/editor.ts';
import { useProduct } from '../testing/service.ts';
import { exportFile, importFile } from './fileMenus.ts';

const product = useProduct();

const OUTLINE = 'Plan\r\n\tFirst\r\n\t\tStep\r\nNotes\r\n';

test('a text file opens as a map with nothing to undo, which is kept or given up knowingly', async () => {
  const { page } = product;
  const outline = OUTLINE.replace('Plan', 'Journey');
  await openNewMap(page, 'Journey');
  await importFile(page, '#importTxt', 'Journey.txt', outline);
  await expect.poll(() => call(page, 'coreExport', 'txt', 0, 0)).toBe(outline);
  expect(await page.locator('#undo').isDisabled()).toBe(true);
  expect(await exportFile(page, '#exportTxt')).toEqual({ name: 'Journey.txt', content: outline });

  await page.getByRole('button', { name: 'Close', exact: true }).click();
  await page.locator('#btnDiscard').click();
  await page.waitForURL('**/UserSpace/Index');
  // The imported map had taken the place of the new one.
  expect(await page.getByRole('listitem').filter({ hasText: 'Journey' }).count()).toBe(0);
});

test('what is unsaved when a file opens stays with a stored map, or is dropped, as the question says', async () => {
  const { page } = product;
  const importWithoutSaving = async (name: string, question: string) => {
    await importFile(page, '#importTxt', `${name}.txt`, name);
    expect(await page.locator('#overlay-closeFrame').textContent()).toContain(question);
    await page.locator('#btnDiscard').click();
    await expect.poll(() => call(page, 'coreExport', 'txt', 0, 0)).toBe(`${name}\r\n`);
  };
  await openNewMap(page, 'Harvest');
  await call(page, 'addTopic');
  await importWithoutSaving('First', 'your map keeps them');
  await importWithoutSaving('Second', 'Discard drops');
  await page.getByRole('button', { name: 'Close', exact: true }).click();
  await page.locator('#btnDiscard').click();
  await page.waitForURL('**/UserSpace/Index');
  const ownMaps = page.getByRole('listitem').filter({ hasText: /Harvest|First|Second/ });
  expect(await ownMaps.allTextContents()).toEqual([expect.stringContaining('Harvest')]);
  await page.getByRole('link', { name: 'Harvest' }).click();
  await waitUntilReady(page);
  await expect.poll(() => topicTexts(page)).toHaveLength(2);
});

test('a file without any text is refused, and the open map stays', async () => {
  const { page } = product;
  await openNewMap(page);
  await importFile(page, '#importTxt', 'Plan.txt', ' \n\n');
  await page.getByText('this file cannot be read').waitFor();
  expect(await call(page, 'coreExport', 'txt', 0, 0)).toBe('Plan\r\n');
});

test('a map from a file that was shared stays when it is closed', async () => {
  const { page } = product;
  await openNewMap(page);
  await importFile(page, '#importTxt', 'Plan.txt', OUTLINE);
  await expect.poll(() => call(page, 'coreExport', 'txt', 0, 0)).toBe(OUTLINE);
  await page.click('#social_share');
  const link = await page.getByLabel('Link to the copy').inputValue();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Close', exact: true }).click();
  await page.waitForURL('**/UserSpace/Index');
  await page.goto(link);
  await waitUntilReady(page);
  expect(await call(page, 'coreExport', 'txt', 0, 0)).toBe(OUTLINE);
});
