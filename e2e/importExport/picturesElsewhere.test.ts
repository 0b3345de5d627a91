/** Copies of maps whose notes have pictures that other websites keep, as when a part of a page was pasted. */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { call, openNewMap, waitUntilReady } from '../testing/editor.ts';
import { useProduct } from '../testing/service.ts';

const product = useProduct();

const PICTURE = '<svg xmlns="http://www.w3.org/2000/svg" width="10" height="10"/>';

/** Lets scripts of other sites read `open.svg`, but says so only to them. */
const otherSite = createServer(({ url, headers }, response) => {
  response.setHeader('content-type', 'image/svg+xml').setHeader('cache-control', 'max-age=3600');
  if (url === '/open.svg' && headers.origin) response.setHeader('access-control-allow-origin', '*');
  response.end(PICTURE);
});
let site = '';
beforeAll(async () => {
  await once(otherSite.listen(0, '127.0.0.1'), 'listening');
  site = `http://127.0.0.1:${(otherSite.address() as AddressInfo).port}`;
});
afterAll(() => otherSite.close());

/** Shows the note, so that the browser has its pictures already, and then shares a copy. */
async function shareNote(note: string): Promise<void> {
  const { page } = product;
  await openNewMap(page);
  await call(page, 'function', 'selectCentralTopic', 'false');
  await call(page, 'submitNotes', note);
  await page.click('#icon_notes');
  await page.waitForFunction(
    () => document.querySelector<HTMLImageElement>('.jodit-wysiwyg img')?.naturalWidth,
  );
  await page.keyboard.press('Escape');
  await page.click('#social_share');
}

/** Returns the note in the copy. */
async function openCopy() {
  const { page, context } = product;
  const copy = await context.newPage();
  await copy.goto(await page.getByLabel('Link to the copy').inputValue());
  await waitUntilReady(copy);
  await call(copy, 'function', 'selectCentralTopic', 'false');
  await copy.click('#icon_notes');
  return copy.locator('.jodit-wysiwyg');
}

test('a copy has the pictures of websites that let others read them', async () => {
  await shareNote(`<p><img src="${site}/open.svg"></p>`);
  const note = await openCopy();
  const data = `data:image/svg+xml;base64,${btoa(PICTURE)}`;
  expect(await note.locator('img').getAttribute('src')).toBe(data);
});

test('where a website does not let others read a picture, whoever shares the map is told, and readers get a link', async () => {
  const picture = `${site}/closed.svg`;
  await shareNote(
    `<p><img src="${picture}" alt="A map"> <a href="https://a.example/"><img src="${picture}"></a></p>`,
  );
  // The message is gone after a few seconds.
  await product.page.getByText('Left out of the copy: some pictures from other websites.').waitFor();
  const note = await openCopy();
  const links = note.locator('a');
  expect(await links.first().getAttribute('href')).toBe(picture);
  expect(await links.allInnerTexts()).toEqual(['A map', 'Picture']);
  expect(await note.locator('img').count()).toBe(0);
});
