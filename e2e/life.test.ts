import { rm } from 'node:fs/promises';
import { resolve } from 'node:path';
import { chromium, type Page, type Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { mapOf } from '../src/model/live/testing/outline.ts';
import { mapSchema } from '../src/model/records/mapDocument.ts';
import { toJson } from '../src/model/records/schema.ts';
import { findBrowser } from '../tools/lib/testBrowser.ts';
import {
  call,
  closeWindow,
  keptTexts,
  openNewMap,
  topicTexts,
  waitUntilReady,
  whenConnected,
  wouldAsk,
} from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

const topicCount = async (page: Page) => (await topicTexts(page)).length;

async function close(page: Page, answer?: '#btnOK' | '#btnDiscard'): Promise<void> {
  await page.getByRole('button', { name: 'Close' }).click();
  if (answer) await page.locator(answer).click();
  await page.waitForURL('**/UserSpace/Index');
}

const openFromList = async (page: Page, name: string) => {
  await page.getByRole('link', { name }).click();
  await waitUntilReady(page);
};

test('a new map takes a topic, gives it back on undo, and opens from the list and by its address as it was saved', async () => {
  const { page } = product;
  await page.goto('/');
  await page.getByLabel('Name of the new map').fill('Autumn launch');
  await page.getByRole('button', { name: 'New map' }).click();
  await page.waitForURL('**/Editor/Edit/*/*/QXV0dW1uIGxhdW5jaA__');
  const address = page.url();
  await waitUntilReady(page);
  expect(await topicCount(page)).toBe(1);

  for (const count of [2, 3]) {
    await page.getByRole('button', { name: 'Insert' }).click();
    await page.locator('#sub-topic').click();
    expect(await topicCount(page)).toBe(count);
  }
  await page.getByRole('button', { name: 'Undo' }).click();
  expect(await topicCount(page)).toBe(2);

  await close(page, '#btnOK');
  await openFromList(page, 'Autumn launch');
  expect(await topicCount(page)).toBe(2);

  await call(page, 'addTopic');
  await close(page, '#btnDiscard');
  await openFromList(page, 'Autumn launch');
  expect(await topicCount(page)).toBe(2);
  // Without changes nothing is asked.
  await close(page);

  await page.goto(address);
  await waitUntilReady(page);
  expect(await topicCount(page)).toBe(2);
});

test('Safari 16 shows pictures, and leaves a map that is closed', async () => {
  const { page } = product;
  await page.addInitScript(() => Reflect.deleteProperty(URL, 'canParse'));
  await openNewMap(page);
  const [group] = await call<{ items: { value: string }[] }[]>(page, 'getGroupedImages');
  await call(page, 'changeTopicImage', group?.items[0]?.value);
  await close(page, '#btnOK');
});

test('only what was done or taken back since the last save is unsaved', async () => {
  const { page } = product;
  await openNewMap(page, 'Kept');
  await call(page, 'addTopic');
  await call(page, 'webSaveMap', 'false');
  await expect.poll(() => call(page, 'stackIsOnZero')).toBe(true);
  await call(page, 'undo');
  expect(await call(page, 'stackIsOnZero')).toBe(false);
  await close(page, '#btnOK');
  await openFromList(page, 'Kept');
  expect(await topicCount(page)).toBe(1);
});

test('a map that can no longer be saved is closed, and the user gets the changes as a file', async () => {
  const { page } = product;
  await openNewMap(page, 'Taken');
  await call(page, 'addTopic');
  await page.route(/Editor\/Save\?/, (route) => route.fulfill({ json: { error: 3 } }));
  const copy = page.waitForEvent('download');
  // Waits for the messages from now on, since the page leaves soon after showing them.
  const told = ['forced opening of another map instance', 'among your downloads'].map((text) =>
    page.getByText(text).waitFor(),
  );
  await call(page, 'webSaveMap', 'false');
  await Promise.all(told);
  expect((await copy).suggestedFilename()).toBe('Taken.ovmx');
  await page.waitForURL('**/UserSpace/Index');
});

test('whoever reloads the page in the middle of a text goes on with it', async () => {
  const { page } = product;
  await openNewMap(page);
  await page.keyboard.press('Insert');
  await page.keyboard.type('half');
  await page.reload();
  await waitUntilReady(page);
  await page.keyboard.type(' and half');
  await page.keyboard.press('Enter');
  await page.reload();
  await waitUntilReady(page);
  await page.keyboard.press('Enter');
  await page.keyboard.type('next');
  await page.keyboard.press('Enter');
  expect(await topicTexts(page)).toEqual(['Plan', 'half and half', 'next']);
  // What is still being typed is already on the map when the browser asks whether to leave.
  await expect.poll(() => wouldAsk(page)).toBe(false);
  await page.context().setOffline(true);
  await page.keyboard.press('F2');
  await page.keyboard.type(' one');
  // Until the page hears that the line has gone, it takes this for being on its way.
  await expect.poll(() => wouldAsk(page)).toBe(true);
  await page.context().setOffline(false);
  expect(await topicTexts(page)).toEqual(['Plan', 'half and half', 'next one']);
});

test('whoever closes the window in the middle of a word is asked nothing, and others find the word', async () => {
  const { page } = product;
  await Promise.all([whenConnected(page), openNewMap(page)]);
  const key = await call(page, 'getActiveMapKey');
  const questions: string[] = [];
  page.on('dialog', (question) => {
    questions.push(question.type());
    return question.accept();
  });
  await page.keyboard.press('Insert');
  await page.keyboard.type('last words');
  await closeWindow(page);
  expect(questions).toEqual([]);
  const other = await (await product.newContext()).newPage();
  await other.goto(`/UserSpace/Open/${key}`);
  await waitUntilReady(other);
  expect(await topicTexts(other)).toEqual(['Plan', 'last words']);
});

test('a reloaded page shows its map again, and a closed one leaves what nobody has saved', async () => {
  const { page, context } = product;
  await openNewMap(page, 'Again');
  await page.goto('/UserSpace/Index');
  // Going back opens the map that the page has made, and makes no second one.
  await page.goBack();
  await page.waitForURL('**/Editor/Edit/**');
  await page.goto('/UserSpace/Index');
  await openFromList(page, 'Again');
  await page.reload();
  await waitUntilReady(page);
  expect(await call(page, 'getActiveMapName')).toBe('Again');
  await page.keyboard.press('Insert');
  const questions: string[] = [];
  page.on('dialog', (question) => {
    questions.push(question.type());
    return question.dismiss();
  });
  await expect.poll(() => wouldAsk(page)).toBe(false);
  await page.reload();
  await waitUntilReady(page);
  expect(questions).toEqual([]);
  await context.setOffline(true);
  await page.keyboard.press('Insert');
  // Until the page hears that the line has gone, it takes this for being on its way.
  await expect.poll(() => wouldAsk(page)).toBe(true);
  await page.evaluate(() => location.reload());
  await expect.poll(() => questions).toEqual(['beforeunload']);
  await context.setOffline(false);
  await page.close();

  const other = await context.newPage();
  await other.goto('/UserSpace/Index');
  await openFromList(other, 'Again');
  await expect.poll(() => topicCount(other)).toBe(3);
  await close(other);
});

test('"Discard" drops only what was changed on this visit; without changes, the map closes as it was left', async () => {
  const { page } = product;
  const discard = async () => {
    await page.getByRole('button', { name: 'Close' }).click();
    await page.locator('#btnDiscard').click();
    await openAgain();
  };
  const openAgain = async () => {
    await page.waitForURL('**/UserSpace/Index');
    await Promise.all([whenConnected(page), openFromList(page, 'Left')]);
  };
  const add = async () => {
    await call(page, 'addTopic');
    await expect.poll(() => wouldAsk(page)).toBe(false);
  };
  await Promise.all([whenConnected(page), openNewMap(page, 'Left')]);
  await add();
  await add();
  await page.goto('/UserSpace/Index');
  await Promise.all([whenConnected(page), openFromList(page, 'Left')]);
  await add();
  await discard();
  expect(await topicCount(page)).toBe(3);

  // People take what is still there after a reload for kept.
  await add();
  await page.reload();
  await waitUntilReady(page);
  await add();
  await discard();
  expect(await topicCount(page)).toBe(4);

  // Whoever only reads folds branches, too.
  await page.keyboard.press('Space');
  expect(await call(page, 'stackIsOnZero')).toBe(false);
  await page.getByRole('button', { name: 'Close' }).click();
  await openAgain();
  expect(await topicCount(page)).toBe(4);
});

test('"Discard" keeps what was written in another tab while the question stood there', async () => {
  const { page, context } = product;
  await Promise.all([whenConnected(page), openNewMap(page, 'Forgotten')]);
  await call(page, 'addTopic');
  await page.getByRole('button', { name: 'Close' }).click();
  const other = await context.newPage();
  await Promise.all([whenConnected(other), other.goto(page.url())]);
  await call(other, 'addTopic');
  await expect.poll(() => topicCount(page)).toBe(3);
  await closeWindow(other);
  await page.locator('#btnDiscard').click();
  await page.waitForURL('**/UserSpace/Index');
  await openFromList(page, 'Forgotten');
  expect(await topicCount(page)).toBe(3);
});

test('"Discard" goes back to the last save, also when the service has lost the room of the map since', async () => {
  const { page, service } = product;
  await Promise.all([whenConnected(page), openNewMap(page, 'Safe')]);
  await call(page, 'addTopic');
  await call(page, 'webSaveMap', 'false');
  await expect.poll(() => call(page, 'stackIsOnZero')).toBe(true);
  await call(page, 'addTopic');
  await expect.poll(() => wouldAsk(page)).toBe(false);

  await service.kill();
  const folder = resolve(service.dataFolder, 'maps', await call<string>(page, 'getActiveMapKey'));
  for (const file of ['room.jsonl', 'room.values']) await rm(resolve(folder, file));
  const restored = page.waitForResponse('**/Editor/BeginAgain*');
  await service.run();
  await restored;
  await expect.poll(() => wouldAsk(page)).toBe(false);
  await close(page, '#btnDiscard');
  await openFromList(page, 'Safe');
  expect(await topicCount(page)).toBe(2);
});

test('"Discard" drops the map of a file also when it could not be stored yet', async () => {
  const { page } = product;
  await openNewMap(page, 'Before');
  await page.route('**/Editor/FirstSave*', (route) => route.abort());
  await call(page, 'coreImport', 'txt', '', 'Unwanted', 'Plan\n\tFirst');
  await expect.poll(() => keptTexts(page)).not.toEqual([]);
  await call(page, 'addTopic');
  await close(page, '#btnDiscard');
  expect(await keptTexts(page)).toEqual([]);
});

test('a page that the browser has kept in its memory goes on with its unsaved work', async () => {
  const executablePath = findBrowser() ?? '';
  // Other tests run without the browser's memory of whole pages.
  const ignoreDefaultArgs = ['--disable-back-forward-cache'];
  const browser = await chromium.launch({ executablePath, ignoreDefaultArgs });
  const page = await browser.newPage({ baseURL: product.service.address });
  page.on('dialog', (question) => question.accept());
  await page.goto('/Editor/AnonymousCreate/k9');
  await waitUntilReady(page);
  await call(page, 'addTopic');
  await page.evaluate(() => Reflect.get(globalThis, 'orvella').frontend.onProgressStarting('closing', false));
  await page.goto('/UserSpace/Index');
  await page.evaluate(() => history.back());
  await expect.poll(() => page.url()).toContain('k9');
  await waitUntilReady(page);
  expect(await topicCount(page)).toBe(2);
  await browser.close();
});

test('a file that was imported and saved is the map of the page from then on', async () => {
  const { page } = product;
  await openNewMap(page, '');
  await call(page, 'coreImport', 'txt', '', 'Imported', 'Plan\n\tFirst');
  await call(page, 'webSaveMap', 'false');
  await waitUntilReady(page);
  await call(page, 'addTopic');
  await page.reload();
  await waitUntilReady(page);
  expect(await page.title()).toBe('Imported');
  expect(await topicTexts(page)).toContain('First');
});

test('what the browser keeps is flushed to the disk, since a battery may run out', async () => {
  const { page, context } = product;
  await page.addInitScript(() => {
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = function (...sent) {
      document.title = this.transaction.durability;
      return put.apply(this, sent);
    };
  });
  await Promise.all([whenConnected(page), openNewMap(page)]);
  await context.setOffline(true);
  await call(page, 'addTopic');
  await expect.poll(() => page.title()).toBe('strict');
});

test('a map that cannot be saved stays open, the user can go on, and it is saved later', async () => {
  const { page } = product;
  await openNewMap(page, 'Offline');
  await call(page, 'addTopic');
  await page.route('**/Editor/Save*', (route) => route.abort());
  await page.keyboard.press('Control+s');
  await page.getByText('All your changes are kept').waitFor();
  await page.keyboard.press('Insert');
  await page.keyboard.type('Second');
  await page.keyboard.press('Enter');
  expect(await topicTexts(page)).toContain('Second');

  await page.unroute('**/Editor/Save*');
  await page.getByRole('button', { name: 'Close' }).click();
  // The map may have been saved automatically just before. Then the page doesn't ask.
  const save = page.locator('#btnOK');
  const listed = page.getByRole('link', { name: 'Offline' });
  await save.or(listed).waitFor();
  if (await save.isVisible()) await save.click();
  await openFromList(page, 'Offline');
  expect(await topicCount(page)).toBe(3);
});

test('a map is stored once, also when the answer to its first save is lost', async () => {
  const { page } = product;
  const loseAnswer = async (route: Route) => {
    await route.fetch();
    await route.abort();
  };
  await page.route('**/Editor/FirstSave*', loseAnswer, { times: 1 });
  await openNewMap(page, 'Only one');
  await page.getByText('All your changes are kept').waitFor();
  await call(page, 'addTopic');
  await close(page, '#btnOK');
  expect(await page.getByRole('link', { name: 'Only one' }).count()).toBe(1);
  await openFromList(page, 'Only one');
  expect(await topicCount(page)).toBe(2);
});

test('where the browser lets pages store nothing, a map opens and is saved without any message', async () => {
  const { page } = product;
  await page.addInitScript(() => {
    const refuse = () => {
      throw new DOMException('Access is denied for this document.', 'SecurityError');
    };
    Object.defineProperty(window, 'localStorage', { get: refuse });
    LockManager.prototype.request = async () => refuse();
    LockManager.prototype.query = async () => refuse();
  });
  await Promise.all([whenConnected(page), openNewMap(page, 'Private')]);
  await call(page, 'addTopic');
  await page.reload();
  await waitUntilReady(page);
  await call(page, 'addTopic');
  await close(page, '#btnOK');
  await openFromList(page, 'Private');
  expect(await topicCount(page)).toBe(3);
});

test('an error is shown once, and the map can still be saved', async () => {
  const { page, errors } = product;
  const alerts: string[] = [];
  page.on('dialog', (dialog) => {
    alerts.push(dialog.message());
    void dialog.dismiss();
  });
  await openNewMap(page, 'Faulty');
  await call(page, 'addTopic');
  await page.evaluate(() => {
    setTimeout(() => {
      throw new Error('Something broke');
    });
  });
  await expect.poll(() => alerts).toHaveLength(1);
  expect(alerts[0]).toMatch(/^Error occured: .*Something broke\n\d+\n/);
  await expect.poll(() => errors).toHaveLength(1);
  errors.length = 0;
  await close(page, '#btnOK');
  await openFromList(page, 'Faulty');
  expect(await topicCount(page)).toBe(2);
});

test('a map that is opened for reading cannot be changed', async () => {
  const { page } = product;
  await openNewMap(page, 'Read me');
  const key = await call(page, 'getActiveMapKey');
  const taken = await page.request.post(`/UserSpace/ForceOpen?mapKey=${key}&readOnly=true`);
  await page.goto((await taken.json()).result);
  await waitUntilReady(page);
  await page.keyboard.press('Insert');
  await page.locator('#myCanvas').dblclick({ position: { x: 300, y: 300 } });
  expect(await page.getByRole('button', { name: /Insert|Undo/ }).count()).toBe(0);
  expect(await topicTexts(page)).toEqual(['Read me']);
  await close(page);
});

test('somebody without an account who has the map in a file is asked no more', async () => {
  const { page } = product;
  await page.goto('/Editor/AnonymousCreate/k9');
  await waitUntilReady(page);
  await call(page, 'addTopic');
  expect(await call(page, 'stackIsOnZero')).toBe(false);
  const download = page.waitForEvent('download');
  await page.keyboard.press('Control+s');
  expect((await download).suggestedFilename()).toMatch(/\.ovmx$/);
  await expect.poll(() => call(page, 'stackIsOnZero')).toBe(true);
});

const NOT_STORED = '00000000';
const STORED = expect.stringMatching(/-/);

test.each([
  ['/Editor/', '', NOT_STORED, undefined],
  ['/Editor/Create/TXlNYXA_?central=0', '', STORED, undefined],
  ['/Editor/CreateFromTemplate/trip/TXlNYXA_', '', STORED, 'Lisbon'],
  ['/Editor/Demo', 'demo', NOT_STORED, undefined],
  ['/Editor/DemoFromTemplate/trip', 'demo', NOT_STORED, 'Lisbon'],
  ['/Editor/AnonymousCreate/k9', 'anonymous', 'k9', undefined],
  ['/Editor/AnonymousCreateFromTemplate/trip/k9', 'anonymous', 'k9', 'Lisbon'],
])('%s opens a map', async (address, user, key, text) => {
  const { page } = product;
  const template = toJson(mapSchema, mapOf('Lisbon', { name: 'MyMap' }));
  await page.route('**/Editor/GetTemplate?templateId=trip', (route) => route.fulfill({ json: template }));
  await page.goto(address);
  await waitUntilReady(page);
  expect(await topicTexts(page)).toEqual([text]);
  expect(await call(page, 'getActiveMapKey')).toEqual(key);
  // A stored map without a name is called like its central topic.
  expect(await call(page, 'getActiveMapName')).toBe((key === STORED && text) || 'MyMap');
  expect(await call(page, 'isDemoUser')).toBe(user === 'demo');
  expect(await call(page, 'isAnonymousUser')).toBe(user === 'anonymous');
});
