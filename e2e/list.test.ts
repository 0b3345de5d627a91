/*
 * Drives the page that lists a user's maps in a browser, against a running service, and follows
 * maps from there into the editor and back. Tests get their maps by posting to FirstSave, which is
 * quick, or by opening a new map in the editor where its live state matters, and then act through
 * links, keys and fields. Everything hangs on `product`, which gives the page, its context,
 * further contexts and the service with its data folder. Waits for a connection, response or
 * download start before the action that causes them. What the service or another window changes in
 * its own time is polled for.
 */
import { rm, truncate } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { accessibilityFaults } from './testing/accessibility.ts';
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

test('a stored map opens by keyboard, also while another window has it open', async () => {
  const { page, context } = product;
  const map = { name: 'Trip to Lisbon', topics: [{ text: 'Lisbon' }] };
  // `page.request` shares the cookies of the page's context, so the service takes this map as
  // coming from the same browser that opens the list next.
  const saved = await page.request.post('/Editor/FirstSave?close=true', { data: map });
  const { mapKey } = await saved.json();

  await page.setViewportSize({ width: 360, height: 740 });
  await page.goto('/');
  // A wider value than the 360 of the window would mean that the page scrolls sideways on a phone.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360);
  await page.getByRole('link', { name: 'Trip to Lisbon' }).focus();
  await page.keyboard.press('Enter');
  await page.waitForURL(`**/Editor/Edit/${mapKey}/*/*`);

  // The first page stays in the editor meanwhile. Both addresses must hold the same `mapKey`, so
  // the second window gets the same map and not a copy.
  const other = await context.newPage();
  await other.goto('/');
  await other.getByRole('link', { name: 'Trip to Lisbon' }).click();
  await other.waitForURL(`**/Editor/Edit/${mapKey}/*/*`);
});

test('a map is renamed, deleted and brought back by keys alone', async () => {
  const { page } = product;
  const map = { name: 'Draft', topics: [{ text: 'Lisbon' }] };
  await page.request.post('/Editor/FirstSave?close=true', { data: map });
  await page.goto('/');
  // The label contains the present name of the map, so after a rename this must be called with the
  // new one. Both Enter and Space are tried, as a button has to answer to either.
  const openMenu = async (name: string, key = 'Enter') => {
    await page.getByLabel(`Rename or delete ${name}`).focus();
    await page.keyboard.press(key);
  };
  // The menu opens below the window, and is scrolled into view.
  await page.setViewportSize({ width: 360, height: 330 });
  await openMenu('Draft');
  const bottom = async () => {
    const row = await page.getByRole('button', { name: 'Delete', exact: true }).boundingBox();
    return row && row.y + row.height;
  };
  // The box is measured from the top of the window, which is 330 high here, so this passes once
  // the page has scrolled far enough to show the whole Delete button. It is polled because
  // scrolling may take a moment.
  await expect.poll(bottom).toBeLessThan(330);
  expect(await accessibilityFaults(page)).toEqual([]);
  // Tab into the field selects the old name, so typing replaces it. Were it not selected, the
  // result would hold "Draft" as well, and the exact comparison below would fail.
  await page.keyboard.press('Tab');
  await page.keyboard.type('Plan B');
  await page.keyboard.press('Enter');
  // Reads the text of whatever has the focus, so one check covers both that the name has changed
  // and that the focus has come back to that map.
  const focused = () => page.evaluate(() => document.activeElement?.textContent);
  await expect.poll(focused).toBe('Plan B');

  await openMenu('Plan B', 'Space');
  // Delete is the third stop after the button that opens the menu. Another control that takes the
  // focus before it would shift this count, here and in the second deletion below.
  for (const key of ['Tab', 'Tab', 'Tab', 'Enter']) await page.keyboard.press(key);
  await page.getByText('Plan B is deleted.').waitFor();
  // The message and its way back must outlast a reload, and the focus must be on "Undo" again
  // afterwards, since the next Enter goes to whatever has it.
  await page.reload();
  await page.getByText('Plan B is deleted.').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  // "Undo" has the focus.
  await page.keyboard.press('Enter');
  await expect.poll(focused).toBe('Plan B');

  const other = await product.context.newPage();
  await other.goto('/');
  await other.getByRole('link', { name: 'Plan B' }).click();
  // The map has to be really open in the other tab before it is deleted here, or the service would
  // have no reason to refuse.
  await waitUntilReady(other);
  await openMenu('Plan B');
  for (const key of ['Tab', 'Tab', 'Tab', 'Enter']) await page.keyboard.press(key);
  await page.getByText('Plan B is open somewhere.').waitFor();
  await expect.poll(focused).toBe('Plan B');
});

test('the page shows a map as it was left, also unsaved, and as it was before once that is discarded', async () => {
  const { page } = product;
  // Goes to the list first, so each call also leaves the editor, and each round of a poll loads
  // the list anew. Base64 turns the bytes of the picture into a string that can be compared.
  const pictureInList = async () => {
    await page.goto('/UserSpace/Index');
    const card = page.getByRole('listitem').filter({ hasText: 'Shown' });
    const picture = await page.request.get((await card.locator('img').getAttribute('src')) ?? '');
    return (await picture.body()).toString('base64');
  };
  // Needs the list on the page, so it follows `pictureInList` or a wait for the address of the
  // list. The wait for the connection starts before the click, or a quick connection could be
  // missed.
  const open = async () => {
    await Promise.all([whenConnected(page), page.getByRole('link', { name: 'Shown' }).click()]);
    await waitUntilReady(page);
  };
  await Promise.all([whenConnected(page), openNewMap(page, 'Shown')]);
  const first = await pictureInList();
  await open();
  await call(page, 'addTopic');
  await expect.poll(pictureInList).not.toBe(first);
  const left = await pictureInList();

  await open();
  await call(page, 'addTopic');
  // The browser tells that the page may be left, and then it stays.
  await wouldAsk(page);
  await page.getByRole('button', { name: 'Close' }).click();
  await page.locator('#btnDiscard').click();
  await page.waitForURL('**/UserSpace/Index');
  // The topic added since `left` was taken is discarded, so the list has to return to that very
  // picture, which itself shows a change that was left unsaved.
  await expect.poll(pictureInList).toBe(left);
  await open();
  await call(page, 'webSaveMap', 'true');
  await page.waitForURL('**/UserSpace/Index');
  const kept = await pictureInList();

  await open();
  const address = `/UserSpace/Thumbnail/${await call(page, 'getActiveMapKey')}`;
  // Fetches the picture by its address while the editor stays open. `pictureInList` would leave
  // the page, and with it the change that is undone below.
  const picture = async () => (await (await page.request.get(address)).body()).toString('base64');
  await call(page, 'addTopic');
  await wouldAsk(page);
  await expect.poll(picture).not.toBe(kept);
  const withTopic = await picture();
  // With the change undone, Close leads straight to the list, without the question that had to be
  // answered with `#btnDiscard` above. The picture sent while the topic was there must not stay
  // behind.
  await call(page, 'undo');
  await page.getByRole('button', { name: 'Close' }).click();
  await page.waitForURL('**/UserSpace/Index');
  expect(await pictureInList()).not.toBe(withTopic);

  await open();
  // Taken before the import, since another map is on the page afterwards, while the picture and
  // the folder below belong to this one.
  const key = await call<string>(page, 'getActiveMapKey');
  const unchanged = await picture();
  await call(page, 'addTopic');
  // The map of a file takes its place on the page. Until the service has that map, the list offers to go on with it, and reloads for that.
  await Promise.all([whenConnected(page), call(page, 'coreImport', 'txt', '', 'Other', 'Root')]);
  await expect.poll(picture).not.toBe(unchanged);
  const replaced = await pictureInList();
  // As if the connection had been broken when the map was left. The next visit changes nothing.
  await rm(resolve(product.service.dataFolder, 'maps', key, 'left.jpg'));
  expect(await pictureInList()).not.toBe(replaced);
  // Opening the map and leaving it again without a change is enough to bring the lost picture
  // back.
  await open();
  await expect.poll(pictureInList).toBe(replaced);
});

test('the page tells in the time zone of its user when maps were changed', async () => {
  const map = { name: 'Hours', topics: [{ text: 'Lisbon' }] };
  await product.page.request.post('/Editor/FirstSave?close=true', { data: map });
  // The time zone belongs to a browser context, so each zone needs its own. Tokyo is 13 or 14
  // hours ahead of New York: noon UTC is 21:00 in the one and 7:00 or 8:00 in the other.
  const changedIn = async (timezoneId: string) => {
    const page = await (await product.newContext({ timezoneId })).newPage();
    await page.goto('/');
    return page.locator('time').first().textContent();
  };
  // Wherever the service runs, it is another hour in one of these.
  expect(await changedIn('Asia/Tokyo')).not.toBe(await changedIn('America/New_York'));
});

test('with large text, a phone has room for the name of a new map, and for one’s own', async () => {
  const { page } = product;
  await page.setViewportSize({ width: 360, height: 740 });
  await page.goto('/');
  // Doubles the root font size, as a user's setting would, so lengths in rem grow while the window
  // stays 360 wide.
  await page.addStyleTag({ content: 'html { font-size: 200% }' });
  const field = await page.getByLabel('Name of the new map').boundingBox();
  expect(field?.width).toBeGreaterThan(250);
  const ownName = page.getByText('You are').locator('b');
  // The difference is how much of the name is cut off or must be scrolled to. Both widths are
  // rounded to whole pixels, so a difference of 1 is let pass.
  expect(await ownName.evaluate((name) => name.scrollWidth - name.clientWidth)).toBeLessThan(2);
});

test('the button that brings a deleted map back stands beside the message, also on a phone', async () => {
  const { page } = product;
  await page.setViewportSize({ width: 360, height: 740 });
  const map = { name: 'Bus', topics: [{ text: 'Lisbon' }] };
  await page.request.post('/Editor/FirstSave?close=true', { data: map });
  await page.goto('/');
  await page.getByLabel('Rename or delete Bus').click();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  const message = await page.getByText('Bus is deleted.').boundingBox();
  const button = await page.getByRole('button', { name: 'Undo' }).boundingBox();
  // A button that had wrapped below the message would have the greater y. Without a box for the
  // message the limit is 0, which a button in view does not pass either.
  expect(button?.y).toBeLessThan(message?.y ?? 0);
});

test('the link on the card of a damaged map gives its file', async () => {
  const { page, service } = product;
  const map = { name: 'Torn', topics: [{ text: 'Lisbon' }, { text: 'Porto' }] };
  const saved = await page.request.post('/Editor/FirstSave?close=true', { data: map });
  const { mapKey } = await saved.json();
  // Cuts the file on disk before the list is loaded, so the card is made from a map that can no
  // longer be read in full.
  await truncate(`${service.dataFolder}/maps/${mapKey}/map.jsonl`, 200);
  await page.goto('/');
  // Not awaited here: the download begins only with the click, and waiting before it would never
  // end.
  const download = page.waitForEvent('download');
  await page.getByRole('link', { name: 'Download it' }).click();
  expect((await download).suggestedFilename()).toBe('map.jsonl');
});

test('the page stays where it was when a map in sight is renamed', async () => {
  const { page } = product;
  for (let i = 0; i < 20; i++) {
    const map = { name: `Map ${i}`, topics: [{ text: 'A' }] };
    await page.request.post('/Editor/FirstSave?close=true', { data: map });
  }
  await page.goto('/');
  await page.getByLabel('Rename or delete Map 19', { exact: true }).click();
  await page.getByLabel('Name of the map').first().fill('House');
  await page.keyboard.press('Enter');
  await page.getByRole('link', { name: 'House' }).waitFor();
  // The address has got a fragment, which would normally make the browser jump to its target, yet
  // the page must still be at its very top.
  expect(await page.evaluate(() => [location.hash !== '', scrollY])).toEqual([true, 0]);
});

// Without script the forms and links have to do all the work by themselves. The flag is part of
// each name, which keeps the maps of the two runs apart.
test.each([true, false])(
  'each of many maps is there, and is renamed in its place (script: %s)',
  async (javaScriptEnabled) => {
    const { page: opened } = product;
    for (let i = 0; i < 70; i++) {
      const map = { name: `Map ${i} of ${javaScriptEnabled}`, topics: [{ text: 'A' }] };
      await opened.request.post('/Editor/FirstSave?close=true', { data: map });
    }
    // Script can only be switched off for a whole context, so the maps are stored through the
    // first page and looked at in a new one.
    const page = await (await product.newContext({ javaScriptEnabled })).newPage();
    await page.goto('/');
    // The signs `<`, `>` and `&` must come back as plain text, both in the link and in the search
    // below.
    const name = `Oldest <R&D> (${javaScriptEnabled})`;
    const oldest = `Map 0 of ${javaScriptEnabled}`;
    await page.getByLabel(`Rename or delete ${oldest}`).click();
    await page.getByLabel('Name of the map').fill(name);
    await page.keyboard.press('Enter');
    const renamed = page.getByRole('link', { name });
    // y counts from the top of the window, not of the page, so a map far down the list passes only
    // when the page has come back to its place after the rename.
    await expect.poll(async () => (await renamed.boundingBox())?.y).toBeLessThan(700);
    if (javaScriptEnabled) {
      // The search has a leading space, small letters and a bracket that is never closed. It must
      // still find "Oldest <R&D> (true)", so the space and the case do not count, and the bracket
      // is taken literally.
      await page.getByRole('searchbox').fill(` <r&d> (${javaScriptEnabled}`);
      await page.getByText('1 map', { exact: true }).waitFor();
      await page.getByRole('searchbox').fill('');
      await page.getByRole('link', { name: `Map 1 of ${javaScriptEnabled}` }).waitFor();
      expect(await accessibilityFaults(page)).toEqual([]);
    }
    await renamed.click();
    await page.waitForURL('**/Editor/Edit/**');
  },
);

test('a map that is renamed on the first page gets its new title where it is open', async () => {
  const { page, context } = product;
  await openNewMap(page, 'Garden');
  const other = await context.newPage();
  await other.goto('/');
  await other.getByLabel('Rename or delete Garden').click();
  await other.getByLabel('Name of the map').first().fill('Porto');
  await other.keyboard.press('Enter');
  await other.getByRole('link', { name: 'Porto' }).waitFor();
  // The old title must still be there, which shows that the change below comes from the focus
  // event.
  expect(await page.title()).toBe('Garden');
  // Under test, all pages believe that they have the focus, so the event is sent by hand.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await expect.poll(() => page.title()).toBe('Porto');
  expect(await call(page, 'getActiveMapName')).toBe('Porto');
  // After a reload the title comes from the service and no longer from what the open page had been
  // told.
  await page.reload();
  await waitUntilReady(page);
  expect(await page.title()).toBe('Porto');
});

test('a deleted map for which the browser still has work is told of once, and comes back with it', async () => {
  const { page, context, service } = product;
  await openNewMap(page, 'Plan');
  // Takes the part of the address between "Edit/" and the next slash, which is the key of the map.
  const [, mapKey = ''] = /Edit\/([^/]+)/.exec(page.url()) ?? [];
  // From here on the topic and its text can be kept in the browser alone, as nothing reaches the
  // service.
  await context.setOffline(true);
  await call(page, 'addTopic');
  await page.keyboard.type('written alone');
  const next = await context.newPage();
  await closeWindow(page);
  // Sent from the test process, so it gets through while the browser is offline. With `manual`,
  // the redirect is not followed and its `location` tells whether the map was deleted or refused.
  const remove = () =>
    fetch(`${service.address}/UserSpace/Delete`, {
      method: 'POST',
      body: new URLSearchParams({ map: mapKey }),
      redirect: 'manual',
    });
  // A window that closes is online again for a moment, and may still call the service, which then expects it for 75 s.
  await expect
    .poll(async () => (await remove()).headers.get('location'), { timeout: 100_000 })
    .toContain('deleted');

  // Only now, with the map deleted, may the browser reach the service, so that its waiting work
  // meets a map that is gone.
  await context.setOffline(false);
  await next.goto('/');
  const back = next.getByRole('link', { name: 'Bring it back' });
  await back.waitFor();
  expect(await accessibilityFaults(next)).toEqual([]);
  await next.reload();
  // The offer is made once. After the reload the link is gone, so the map is opened by its key
  // instead.
  expect(await back.count()).toBe(0);
  await next.goto(`/UserSpace/Open/${mapKey}`);
  await waitUntilReady(next);
  expect(await topicTexts(next)).toContain('written alone');
});

test('a file that is opened in a new map takes its place in the list, and the name that somebody has given it', async () => {
  const { page } = product;
  await openNewMap(page, 'Supper');
  const [, newMap = ''] = /Edit\/([^/]+)/.exec(page.url()) ?? [];
  // Reads the HTML of the list without leaving the editor.
  const list = async () => (await page.request.get('/')).text();
  // The tab makes "Onion" a child of "Soups", so the text becomes a map with two topics.
  const file = { name: 'Recipes.txt', mimeType: 'text/plain', buffer: Buffer.from('Soups\n\tOnion') };
  await page.setInputFiles('#emOpenFile', file);
  await expect.poll(() => topicTexts(page)).toContain('Onion');
  // The key of the untouched new map must vanish from the list, while the name given to it,
  // "Supper", passes on to the map of the file.
  await expect.poll(list).not.toContain(newMap);
  await expect.poll(list).toContain('>Supper</a>');
});

test('a new map in which somebody has written in another tab stays when a file is opened in its place', async () => {
  const { page, context } = product;
  await Promise.all([whenConnected(page), openNewMap(page, 'Dinner')]);
  const other = await context.newPage();
  await Promise.all([whenConnected(other), other.goto(page.url())]);
  await call(other, 'addTopic');
  // The file may only be opened once this page has heard of the other tab's topic: the root and
  // the new one make two.
  await expect.poll(() => topicTexts(page)).toHaveLength(2);
  await other.close();
  const file = { name: 'Recipes.txt', mimeType: 'text/plain', buffer: Buffer.from('Soups\n\tOnion') };
  await page.setInputFiles('#emOpenFile', file);
  await expect.poll(() => topicTexts(page)).toContain('Onion');
  await page.goto('/');
  await page.getByRole('link', { name: 'Dinner' }).click();
  await waitUntilReady(page);
  expect(await topicTexts(page)).toHaveLength(2);
});

test('a new map in which somebody has written in another tab stays also if this one has not heard of that yet', async () => {
  const { page, context } = product;
  // A routed socket that is not connected to the server looks open to the page but brings nothing.
  // With Exchange aborted as well, this page learns nothing of other tabs. Both routes are set on
  // this page alone, so the tabs below work as usual.
  await page.routeWebSocket('**/Editor/Share/**', () => {});
  await page.route('**/Editor/Exchange*', (route) => route.abort());
  await openNewMap(page, 'Breakfast');
  const address = page.url();
  const [other, reader] = [await context.newPage(), await context.newPage()];
  for (const tab of [other, reader]) await Promise.all([whenConnected(tab), tab.goto(address)]);
  await call(other, 'addTopic');
  // The reader is the witness: once it shows two topics, the change has reached the service,
  // though the first page still has one.
  await expect.poll(() => topicTexts(reader)).toHaveLength(2);
  for (const tab of [other, reader]) await tab.close();
  expect(await topicTexts(page)).toHaveLength(1);
  const file = { name: 'Recipes.txt', mimeType: 'text/plain', buffer: Buffer.from('Soups\n\tOnion') };
  // The service must have answered the request to discard the new map before the visitor looks
  // whether the map is still there.
  const closed = page.waitForResponse('**/Editor/Discard*');
  await page.setInputFiles('#emOpenFile', file);
  await closed;
  // This browser may still have the change, and would bring the map back.
  const visitor = await (await product.newContext()).newPage();
  await visitor.goto(address);
  await waitUntilReady(visitor);
  expect(await topicTexts(visitor)).toHaveLength(2);
});

test('a new map that could not be stored before its page crashed waits on the page of maps', async () => {
  const { page, context } = product;
  // The refusal holds for this page only, so the page that goes on with the map later can store
  // it.
  await page.route('**/Editor/FirstSave*', (route) => route.fulfill({ status: 507, json: {} }));
  await openNewMap(page, 'Harvest');
  await call(page, 'addTopic');
  await page.keyboard.type('Apples');
  await page.keyboard.press('Enter');
  // A crash gives the page no chance to save anything, so the text must be in the browser's
  // storage before it.
  await expect.poll(async () => (await keptTexts(page)).join()).toContain('Apples');
  const next = await context.newPage();
  // Chromium ends the process of the page at this address, so the navigation fails, and that
  // failure is expected.
  await page.goto('chrome://crash').catch(() => {});
  await next.goto('/');
  await next.getByRole('link', { name: 'Go on with it' }).click();
  await waitUntilReady(next);
  expect(await topicTexts(next)).toEqual(['Harvest', 'Apples']);
  await next.goto('/');
  await next.getByRole('link', { name: 'Harvest' }).waitFor();
});

test.each([
  ['HTTPS', true],
  ['HTTP', false],
])('a new map that could not be stored keeps what two tabs write, over %s', async (_, hasLocks) => {
  const { page, context } = product;
  // Browsers offer `navigator.locks` only in secure contexts. Removing it before any script of the
  // page runs gives the same state as plain HTTP, without a second service.
  if (!hasLocks) await context.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'locks'));
  // Set on the context, so neither tab can store the map and both must share what the browser
  // keeps.
  await context.route('**/Editor/FirstSave*', (route) => route.fulfill({ status: 507, json: {} }));
  const write = async (tab: Page, text: string) => {
    await tab.keyboard.press('Escape');
    await call(tab, 'addTopic');
    await tab.keyboard.type(text);
    await tab.keyboard.press('Enter');
    await expect.poll(async () => (await keptTexts(tab)).join()).toContain(text);
  };
  await openNewMap(page, 'Cellar');
  await write(page, 'Apples');
  const next = await context.newPage();
  await next.goto('/');
  await next.getByRole('link', { name: 'Go on with it' }).click();
  await waitUntilReady(next);
  await write(next, 'Pears');
  // The first tab writes again after the second has written. If it put back only its own state,
  // "Pears" would be lost.
  await write(page, 'Plums');
  expect((await keptTexts(page)).join()).toContain('Pears');
});

test('a new map that another page has gone on with and stored stays when the browser shows the first page again', async () => {
  const { page, context } = product;
  // Neither sees the other, as when the browser has the first page in its memory.
  await context.addInitScript(() => {
    Reflect.deleteProperty(Navigator.prototype, 'locks');
    BroadcastChannel.prototype.postMessage = () => {};
  });
  await page.route('**/Editor/FirstSave*', (route) => route.abort());
  await openNewMap(page, 'Cellar');
  await call(page, 'addTopic');
  await expect.poll(() => keptTexts(page)).toHaveLength(1);
  const next = await context.newPage();
  // The service would keep the map apart as long as it has not noticed that this page has left.
  await next.routeWebSocket('**/Editor/Share/**', () => {});
  await next.route('**/Editor/Exchange*', (route) => route.abort());
  await next.goto('/');
  await next.getByRole('link', { name: 'Go on with it' }).click();
  await waitUntilReady(next);
  // This address means that the service now has the map, stored by the second page, before that
  // page closes.
  await next.waitForURL('**/Editor/Edit/**');
  await closeWindow(next);
  // Tells the first page what a browser tells one that it brings back from memory: `persisted` is
  // true, and the scripts go on with their old state.
  await page.evaluate(() => window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true })));
  await page.unroute('**/Editor/FirstSave*');
  await call(page, 'webSaveMap', 'false');
  await page.waitForURL('**/Editor/Edit/**');
  await page.goto('/');
  // One map is from the second page and one from the first, which had to store its own beside it
  // instead of writing over it.
  expect(await page.getByRole('link', { name: 'Cellar' }).count()).toBe(2);
});

test('a Hebrew name is read from the right, with the Latin words and signs in it', async () => {
  const { page } = product;
  const map = { name: 'מסיבה (Tel Aviv)!', topics: [{ text: 'A' }] };
  await page.request.post('/Editor/FirstSave?close=true', { data: map });
  await page.goto('/');
  // Measures three characters of the link's text: 0 is the first Hebrew letter, 7 the "T" of "Tel"
  // and 16 the closing "!".
  const places = await page.getByRole('link', { name: map.name }).evaluate(({ firstChild: name }) =>
    [0, 7, 16].map((at) => {
      const range = new Range();
      range.setStart(name as Text, at);
      range.setEnd(name as Text, at + 1);
      return range.getBoundingClientRect().x;
    }),
  );
  // Read from the right, each later character stands further left, so x must fall. In a line that
  // runs from the left, the "!" would end up at the far right.
  expect(places).toEqual(places.toSorted((a, b) => b - a));
});

test('a double click on one’s name lets one type another, also by an input method that cancels a word', async () => {
  const { page } = product;
  await page.goto('/');
  await page.getByText('You are').dblclick();
  await page.locator('.person input:focus').waitFor();
  // The keyboard of Playwright cannot send a key together with a foreign key code, so the event
  // goes through the DevTools protocol.
  const session = await page.context().newCDPSession(page);
  // Browsers report key code 229 while an input method handles a key. This Escape cancels a word
  // in the input method and must not close the field, or the name typed next would have nowhere to
  // go.
  await session.send('Input.dispatchKeyEvent', {
    type: 'rawKeyDown',
    key: 'Escape',
    windowsVirtualKeyCode: 229,
  });
  await page.keyboard.type('Anna');
  await page.keyboard.press('Enter');
  await page.getByText('You are Anna').waitFor();
});
