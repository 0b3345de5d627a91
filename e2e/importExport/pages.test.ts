/** Maps as pages of their own: read-only, editable, and shared by a link. They are opened without a network. */
import { readFile, stat } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { call, openNewMap, waitUntilReady, wouldAsk } from '../testing/editor.ts';
import { useProduct } from '../testing/service.ts';
import { openFile as openInEditor } from './fileMenus.ts';

const product = useProduct();

const TEXTS = [
  '$& $1 !~title~! !~articleBody~!',
  `</script><script>alert(1)</script> "a" 'b' \\ <!--`,
  '~!@#$%^&*`~tessalyglobalXml64~!@#$%^&*`~ ~!@#$%^&*`~tessalyglobalJS64~!@#$%^&*`~',
];

interface SavedMap {
  name: string;
  topics: { text?: string; note: { html?: string } }[];
  mapImages: { images: { base64?: string }[] };
  viewPresentations: object[];
}

async function savedMap(page: Page): Promise<Pick<SavedMap, 'name' | 'topics' | 'viewPresentations'>> {
  const { name, topics, viewPresentations } = await call<SavedMap>(page, 'coreSaveMapJSON');
  return { name, topics, viewPresentations };
}

/** The data of the pictures in a map that holds them itself. */
const notePictures = async (page: Page) =>
  (await call<SavedMap>(page, 'coreSaveMapJSON')).mapImages.images.map(({ base64 }) => base64);

/** The file that a page saves when something is done to it. */
async function download(
  page: Page,
  act: () => Promise<unknown>,
  name = 'Plan (editable).html',
): Promise<string> {
  const [file] = await Promise.all([page.waitForEvent('download'), act()]);
  expect(file.suggestedFilename()).toBe(name);
  return file.path();
}

const exportPage = (type: string, name?: string) =>
  download(product.page, () => call(product.page, 'webExport', type), name);

/** Opens a saved page, and fails if it requests anything but its own file. */
async function openFile(path: string): Promise<Page> {
  const page = await product.context.newPage();
  page.on('request', (request) => {
    if (!/^(file|data|blob):/.test(request.url())) product.errors.push(new Error(request.url()));
  });
  // Served as HTML, since the saved file has no ending that a browser would know.
  const content = await readFile(path, 'utf8');
  await page.route('file:///plan.html', (route) =>
    route.fulfill({ contentType: 'text/html', body: content }),
  );
  await page.goto('file:///plan.html');
  await waitUntilReady(page);
  return page;
}

async function addTopic(page: Page, text: string): Promise<void> {
  await call(page, 'addTopic');
  await call(page, 'render');
  await call(page, 'changeText', text);
  await call(page, 'render');
}

beforeEach(async () => {
  const { page } = product;
  await openNewMap(page);
  for (const text of TEXTS) await addTopic(page, text);
  const [group] = await call<{ items: { value: string }[] }[]>(page, 'getGroupedIcons');
  await call(page, 'addIcon', group?.items[0]?.value);
  await call(page, 'presentationCapture');
  const picture = await page.evaluate(async () => {
    const image64 = document.createElement('canvas').toDataURL().split(',')[1];
    const id = crypto.randomUUID();
    const path = `resources\\images\\${id}`;
    const query = new URLSearchParams({ mapKey: '', anonymous: 'false', path });
    await fetch(`/Editor/UploadImageWithData?${query}`, {
      method: 'POST',
      body: JSON.stringify({ image64 }),
    });
    return `/Editor/DownloadImage?mapKey=&amp;imageid=${id}&amp;path=${path}&amp;anonymous=false`;
  });
  await call(page, 'submitNotes', `<html><body><p>Look:</p><img src="${picture}"></body></html>`);
});

test('where no scripts run, as in the previews of some phones, a page says that it needs them', async () => {
  const file = await exportPage('html_minimal', 'Plan.html');
  const page = await (await product.newContext({ javaScriptEnabled: false })).newPage();
  await page.setContent(await readFile(file, 'utf8'));
  const inMiddle = () => document.elementFromPoint(innerWidth / 2, innerHeight / 2)?.textContent;
  expect(await page.evaluate(inMiddle)).toBe('This map needs a browser that runs scripts.');
});

test('a read-only page shows the whole map, and nothing that people do changes it', async () => {
  const original = await savedMap(product.page);
  const file = await exportPage('html_minimal', 'Plan.html');
  expect((await stat(file)).size).toBeLessThan(1_500_000);

  const page = await openFile(file);
  expect(await savedMap(page)).toEqual(original);
  expect(original.topics.map(({ text }) => text)).toEqual(['Plan', ...TEXTS]);
  expect(await notePictures(page)).toHaveLength(1);
  // Places where the topics are: in the middle, and to the right of it.
  for (const x of [640, 780, 900]) {
    await page.mouse.dblclick(x, 360);
    await page.mouse.down();
    await page.mouse.move(x + 60, 400, { steps: 4 });
    await page.mouse.up();
  }
  for (const key of ['Tab', 'Enter', 'x', 'Delete', 'Backspace', 'Control+X', 'Control+V', 'Control+Z']) {
    await page.keyboard.press(key);
  }
  expect(await savedMap(page)).toEqual(original);
});

test('an editable page saves itself with what was changed, again and again, and the editor opens it', async () => {
  const first = await exportPage('html_free');
  let page = await openFile(first);
  const second = await download(page, () => page.click('#save_copy'));
  expect((await stat(second)).size).toBe((await stat(first)).size);

  page = await openFile(second);
  await addTopic(page, 'New');
  const changed = await savedMap(page);
  const third = await download(page, () => page.keyboard.press('Control+S'));
  page = await openFile(third);
  expect(await savedMap(page)).toEqual(changed);
  expect(await notePictures(page)).toEqual([expect.stringMatching(/^data:image\/png;base64,/)]);

  const editor = await product.context.newPage();
  await openNewMap(editor, '');
  await openInEditor(editor, 'Plan (editable) (2).html', await readFile(third));
  await expect.poll(() => savedMap(editor)).toEqual(changed);
});

test('one link lets others write in the map, another one shows a copy, which says what it is', async () => {
  const { page, context } = product;
  const original = await savedMap(page);
  await page.click('#social_share');
  // The test's service can't be reached from other machines, and the page says so.
  await page.getByText('These links open only on this machine').waitFor();
  const links = [await page.getByLabel('Link for writing').inputValue()];
  links.push(await page.getByLabel('Link to the copy').inputValue());
  const [shared] = await Promise.all([context.waitForEvent('page'), page.click('#overlay-shareFrame a')]);
  await waitUntilReady(shared);
  expect(await savedMap(shared)).toEqual(original);
  // No dialog covers the copy, which offers its link only when somebody asks for it.
  await shared.click('#social_share');
  expect(await shared.locator('#overlay-shareFrame input').inputValue()).toBe(links[1]);
  expect(await shared.content()).not.toContain(await call<string>(page, 'getActiveMapKey'));
  await shared.keyboard.press('Escape');
  await call(shared, 'function', 'selectCentralTopic', 'false');
  await shared.keyboard.press('Space');
  expect(await savedMap(shared)).not.toEqual(original);
  await shared.keyboard.press('Space');
  expect(await wouldAsk(shared)).toBe(false);
  await addTopic(shared, 'New');
  expect(await wouldAsk(shared)).toBe(true);
  await shared.getByText('nobody else sees what you change here').waitFor();

  await page.keyboard.press('Escape');
  const other = await context.newPage();
  await other.goto(links[0] ?? '');
  await waitUntilReady(other);
  await addTopic(other, 'Together');
  await expect.poll(() => savedMap(page)).toEqual(await savedMap(other));
});

test('links in the notes of a copy open, and no tools cover these until somebody writes there', async () => {
  const { page, context } = product;
  const address = `${product.service.address}/Help`;
  const table = '<table><tbody><tr><td>1</td></tr></tbody></table>';
  await call(page, 'function', 'selectCentralTopic', 'false');
  await call(page, 'submitNotes', `<p><a href="${address}">Help</a></p>${table}`);
  await page.click('#social_share');
  const shared = await context.newPage();
  await shared.goto(await page.getByLabel('Link to the copy').inputValue());
  await waitUntilReady(shared);
  await call(shared, 'function', 'selectCentralTopic', 'false');
  await shared.click('#icon_notes');
  await shared.waitForSelector('.jodit-wysiwyg');
  for (const key of ['PageDown', 'Control+a']) await shared.press('.jodit-wysiwyg', key);
  const [opened] = await Promise.all([context.waitForEvent('page'), shared.click('.jodit-wysiwyg a')]);
  await opened.waitForURL(address);
  await shared.click('.jodit-wysiwyg td');
  expect(await shared.locator('.jodit-popup').count()).toBe(0);
  await shared.keyboard.type('2');
  await shared.click('.jodit-wysiwyg td');
  await shared.locator('.jodit-popup').waitFor();
});

test('what somebody writes on a copy has a link of its own, and without the service a file', async () => {
  const { page, context } = product;
  await page.click('#social_share');
  const link = await page.getByLabel('Link to the copy').inputValue();
  const open = async (address: string) => {
    const other = await context.newPage();
    await other.goto(address);
    await waitUntilReady(other);
    return other;
  };
  const shareAgain = async (shared: Page) => {
    await shared.click('#social_share');
    const newLink = await shared.getByLabel('Link to the copy').inputValue();
    await shared.keyboard.press('Escape');
    return newLink;
  };

  const shared = await open(link);
  await addTopic(shared, 'New');
  const newLink = await shareAgain(shared);
  const third = await open(newLink);
  expect(await savedMap(third)).toEqual(await savedMap(shared));
  expect(await notePictures(third)).toHaveLength(1);
  await addTopic(shared, 'Newer');
  expect(await shareAgain(shared)).toBe(newLink);
  await third.reload();
  await waitUntilReady(third);
  expect(await savedMap(third)).toEqual(await savedMap(shared));

  await context.setOffline(true);
  await shared.click('#social_share');
  const copy = await download(shared, () => shared.locator('#changed_copy button').click());
  expect(await savedMap(await openFile(copy))).toEqual(await savedMap(shared));
});
