/*
 * Lets several people work on one map at the same time, each in a browser context of their own,
 * against the real service. A test stores a map with `store`, lets people `join` it, changes it by
 * mouse and keyboard, and ends with `expectAll`, which waits until the pages agree. Topics are
 * addressed by their name in the first outline, whatever their text is later. Some tests kill the
 * service, cut the line or remove the file of the shared room, so the order of their steps decides
 * what is being proved.
 */
import { existsSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { BrowserContextOptions, Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { Point } from '../src/foundation/geometry/point.ts';
import { mapOf } from '../src/model/live/testing/outline.ts';
import { mapSchema } from '../src/model/records/mapDocument.ts';
import { toJson } from '../src/model/records/schema.ts';
import { idOf } from '../src/model/records/testing/fullMap.ts';
import { call, closeWindow, waitUntilReady, whenConnected } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

/** In milliseconds. */
const PATIENCE = 30_000;

/**
 * What pages are compared by. `topicsOn` turns an absent text or `refId` into an empty one, so
 * that absent and empty count as equal.
 */
interface SavedTopic {
  guid: string;
  text?: string;
  posReal: string;
  refId?: string;
}

/** Stores a map whose topics have their names as text; returns its key. */
async function store(outline: string): Promise<string> {
  // Indentation makes the tree: "C\n  A\n  B" is the central topic C with A and B under it.
  const data = toJson(mapSchema, mapOf(outline, { name: 'Plan' }));
  const reply = await product.page.request.post('/Editor/FirstSave?close=true', { data });
  return (await reply.json()).mapKey;
}

/** Somebody with a browser of their own opens the map. */
async function join(key: string, name: string, options?: BrowserContextOptions): Promise<Page> {
  // A context of its own keeps name, cookies and storage apart from those of the other people in
  // the test.
  const page = await (await product.newContext(options)).newPage();
  await page.goto('/UserSpace/Index');
  await page.getByText('You are').click();
  await page.getByLabel('Your name').fill(name);
  await page.getByRole('button', { name: 'Change' }).click();
  // The listening has to begin before the page is left for the map, or the socket could open
  // unnoticed and the wait would never end.
  await Promise.all([whenConnected(page), page.goto(`/UserSpace/Open/${key}`)]);
  await waitUntilReady(page);
  return page;
}

async function topicsOn(page: Page): Promise<SavedTopic[]> {
  const { topics } = await call<{ topics: SavedTopic[] }>(page, 'coreSaveMapJSON');
  return topics.map(({ guid, text = '', posReal, refId = '' }) => ({ guid, text, posReal, refId }));
}

/**
 * Sorted, because the order of topics is not what is tested. Capitals come before small letters,
 * so expected lists have "C" before "by Ada".
 */
const textsOn = async (page: Page) => (await topicsOn(page)).map(({ text = '' }) => text).sort();

/** Everybody ends with these texts, and with the same map. */
async function expectAll(pages: readonly Page[], texts: readonly string[]): Promise<void> {
  for (const page of pages) await expect.poll(() => textsOn(page)).toEqual(texts);
  // Positions may arrive a moment after the texts.
  await vi.waitFor(async () => {
    // Compares ids, positions and `refId`, too, with those of the first page. With a single page,
    // only the texts above are really tested.
    const maps = await Promise.all(pages.map(topicsOn));
    for (const topics of maps) expect(topics).toEqual(maps[0]);
  }, PATIENCE);
}

/** Near the left top corner of a topic, in page pixels. */
async function placeOf(page: Page, name: string): Promise<Point> {
  // The id comes from the name in the outline. "A" still finds its topic after its text has become
  // "by Ada".
  const topic = (await topicsOn(page)).find(({ guid }) => guid === idOf(name));
  const { width, height } = page.viewportSize() ?? { width: 0, height: 0 };
  // Positions count from the middle of the window. In a window of 940 by 700, a topic at zero and
  // zero gives 482 and 360. Scrolling and zoom are not considered, so the map must not have been
  // moved.
  return Point.parse(topic?.posReal ?? '').plus(new Point(width / 2 + 12, height / 2 + 10));
}

async function select(page: Page, name: string): Promise<void> {
  // A click on the selected topic would deselect it.
  if ((await call(page, 'getLastSelectedTopicID')) === idOf(name)) return;
  const { x, y } = await placeOf(page, name);
  await page.mouse.click(x, y);
}

/**
 * Typing on a selected topic replaces its whole text, and Enter completes it.
 */
async function write(page: Page, name: string, text: string): Promise<void> {
  await select(page, name);
  await page.keyboard.type(text);
  await page.keyboard.press('Enter');
}

/**
 * Waits until a change by others has reached a page that doesn't show it yet: a guest who sees the change leaves, and the page
 * is told of that after the change.
 */
async function letArrive(page: Page, key: string, texts: readonly string[]): Promise<void> {
  const guest = await join(key, 'Guest');
  const names = () => call(page, 'getCollaborators');
  await expect.poll(names).toContain('Guest');
  // What the guest sees has come through the service, so the news of the guest's leaving is sent
  // after the change.
  await expect.poll(() => textsOn(guest)).toEqual(texts);
  await guest.close();
  await expect.poll(names).not.toContain('Guest');
}

test('people see what the others do and who does it, and take back only their own steps', async () => {
  const key = await store('C\n  A\n  B');
  // They join one after the other, since each `await` ends before the next one starts.
  const [ada, ben, cara] = [await join(key, 'Ada'), await join(key, 'Ben'), await join(key, 'Cara')];
  await expect.poll(() => call(ada, 'getCollaborators')).toEqual(['Ada', 'Ben', 'Cara']);
  await write(ada, 'A', 'by Ada');
  await write(ben, 'B', 'by Ben');
  await expectAll([ada, ben, cara], ['C', 'by Ada', 'by Ben']);
  await write(cara, 'A', 'by Cara');
  await expectAll([ada, ben, cara], ['C', 'by Ben', 'by Cara']);
  // Cara has written over Ada's text since, so Ada's undo must not touch it. Ben's step is still
  // the latest on B, and his undo brings "B" back.
  await call(ada, 'undo');
  await call(ben, 'undo');
  await expectAll([ada, ben, cara], ['B', 'C', 'by Cara']);

  // Ben's page stores what all have done, without asking.
  await ben.getByRole('button', { name: 'Close' }).click();
  await ben.waitForURL('**/UserSpace/Index');
  const bea = await join(key, 'bea');
  await expectAll([ada, cara, bea], ['B', 'C', 'by Cara']);

  // Topics tell who has changed them, except when only one person is left.
  const wordsOf = async (name: string) => {
    // Selecting C first makes the next selection a real click. `select` does nothing for a topic
    // that is already selected, and the spoken text could be an old one.
    await select(bea, 'C');
    await select(bea, name);
    return bea.locator('#spoken').textContent();
  };
  await write(ada, 'C', 'Plan');
  await expectAll([ada, cara, bea], ['B', 'Plan', 'by Cara']);
  await write(cara, 'B', 'together');
  await expect.poll(() => wordsOf('B')).toMatch(/together, .*last changed by Cara: text$/);
  await bea.hover('#collab_many');
  // The list is sorted without regard to capitals, which puts "bea" between the other two.
  expect(await bea.locator('#collab_menu li').allTextContents()).toEqual(['Ada', 'bea (you)', 'Cara']);
  // Waits for the message from now on, since it is soon removed.
  const isTold = bea.getByText('Everybody else has left.').waitFor({ state: 'attached' });
  await Promise.all([ada.close(), cara.close(), isTold]);
  expect(await call(bea, 'getCollaborators')).toBeNull();
  await write(bea, 'A', 'alone');
  // The pattern ends right after the count, so no author may be named any more.
  await expect.poll(() => wordsOf('A')).toMatch(/alone, under Plan, \d of 2$/);
});

test('whoever writes is not disturbed by somebody who names a line, deletes what else is selected, or folds the branch', async () => {
  const key = await store('C\n  A\n  B\n  D');
  const [ada, ben] = [await join(key, 'Ada'), await join(key, 'Ben')];
  await select(ben, 'A');
  // The relationship starts at the selected A, and the click on B gives it its other end.
  await call(ben, 'addRelationship');
  await select(ben, 'B');
  const lines = () => call<{ relationships?: { textNode?: unknown }[] }>(ada, 'coreSaveMapJSON');
  await expect.poll(async () => (await lines()).relationships).toHaveLength(1);

  await ada.keyboard.down('Control');
  // A is clicked last and is therefore the topic that gets the text. D is merely selected with it,
  // and is the one that Ben deletes.
  for (const name of ['D', 'A']) await select(ada, name);
  await ada.keyboard.up('Control');
  await ada.keyboard.type('The old barn');
  // The relationship is still selected.
  await ben.keyboard.type('near');
  await ben.keyboard.press('Enter');
  await expect.poll(async () => (await lines()).relationships?.[0]?.textNode).toBeDefined();
  await select(ben, 'D');
  await ben.keyboard.press('Delete');
  // The deletion has reached Ada while she is typing, so the rest of her words tests an input that
  // lived through it.
  await expect.poll(() => topicsOn(ada)).toHaveLength(3);
  await ada.keyboard.type(' by the lake');
  await ada.keyboard.press('Enter');
  await expectAll([ada, ben], ['B', 'C', 'The old barn by the lake']);

  // Ben folds a branch in which Ada works. On her page, it stays open until she has finished.
  for (const name of ['B', 'A']) await select(ada, name);
  // Tab adds a topic under A, and the letters stay in an input that is not completed yet.
  for (const key of ['Tab', 'L', 'o', 'f', 't']) await ada.keyboard.press(key);
  await expect.poll(() => topicsOn(ben)).toHaveLength(4);
  await select(ben, 'A');
  await ben.keyboard.press('Space');
  await write(ben, 'B', 'Bees');
  // Ada's page has received Ben's earlier changes, too.
  await expect.poll(() => textsOn(ada)).toContain('Bees');
  // The first Enter completes "Loft", the second adds a topic, and the last completes "Hay".
  for (const key of ['Enter', 'Enter', 'H', 'a', 'y', 'Enter']) await ada.keyboard.press(key);
  await expectAll([ada, ben], ['Bees', 'C', 'Hay', 'Loft', 'The old barn by the lake']);
  // Arrow keys only lead to topics that can be seen.
  await ada.keyboard.press('ArrowUp');
  // "Attic" replaces "Loft" in the list below, so the arrow has led there and the branch is still
  // open.
  await ada.keyboard.type('Attic');
  await ada.keyboard.press('Enter');
  await expectAll([ada, ben], ['Attic', 'Bees', 'C', 'Hay', 'The old barn by the lake']);
});

test('nothing is lost when the service is killed, when the line breaks, and when everybody goes', async () => {
  const { service } = product;
  const key = await store('C\n  A\n  B');
  const [ada, ben] = [await join(key, 'Ada'), await join(key, 'Ben')];
  // Killed without warning, the service has no chance to store anything at its end.
  await service.kill();
  await write(ada, 'A', 'one');
  await write(ben, 'B', 'two');
  await ada.getByText('working alone').waitFor();
  // The service returns on the same port and data folder, so the open pages can find it again.
  await service.run();
  await expectAll([ada, ben], ['C', 'one', 'two']);
  await ada.getByText('working alone').waitFor({ state: 'detached' });

  await ben.context().setOffline(true);
  await write(ben, 'B', 'three');
  await write(ada, 'A', 'four');
  await ben.context().setOffline(false);
  await expectAll([ada, ben], ['C', 'four', 'three']);
  // Takes back "three", which Ben wrote while offline, and gives "two" again. Ada's "four" stays.
  await call(ben, 'undo');
  await expectAll([ada, ben], ['C', 'four', 'two']);

  await ada.context().close();
  await ben.context().close();
  // Both earlier browsers are gone, so Cara can have these texts from the service alone.
  const cara = await join(key, 'Cara');
  await expectAll([cara], ['C', 'four', 'two']);

  // The page closes before the service is back.
  await service.kill();
  await write(cara, 'A', 'five');
  // A page of the same context shares Cara's storage, the one place where "five" can wait while
  // the service is down.
  const next = await cara.context().newPage();
  await cara.close();
  await service.run();
  await next.goto(`/UserSpace/Open/${key}`);
  await waitUntilReady(next);
  // Dora has a storage of her own. If she sees "five", the change has reached the service.
  await expectAll([next, await join(key, 'Dora')], ['C', 'five', 'two']);
});

/** While a page is offline, the service loses the room, and Ben opens the map without it, saves it and leaves. */
async function goOnWithout(page: Page, key: string): Promise<void> {
  const { service } = product;
  await page.context().setOffline(true);
  await service.kill();
  const room = resolve(service.dataFolder, 'maps', key, 'room.values');
  // The file is removed while no service runs, so that no process can have the room in use and
  // write it again.
  await rm(room);
  await service.run();
  const ben = await join(key, 'Ben');
  await write(ben, 'B', 'by Ben');
  await ben.getByRole('button', { name: 'Close' }).click();
  await ben.locator('#btnOK').click();
  await ben.waitForURL('**/UserSpace/Index');
  // The page may come back only when Ben's room has gone as well. Otherwise it would find that
  // room instead of a map stored without one.
  await expect.poll(() => existsSync(room)).toBe(false);
  await page.context().setOffline(false);
}

test('typing goes on when the map is opened anew under it, and is kept when the page goes', async () => {
  const { service } = product;
  const key = await store('C\n  A\n  B');
  const ada = await join(key, 'Ada');
  await select(ada, 'A');
  await ada.keyboard.type('half a ');
  await goOnWithout(ada, key);
  // The pauses between the letters spread the typing over the time in which the map is opened
  // anew.
  await ada.keyboard.type('sentence ', { delay: 100 });
  // Ben's text was never in the room that Ada knew, so its presence shows that her page has taken
  // over the stored map.
  await expect.poll(() => call(ada, 'coreSaveMapJSON').then(JSON.stringify)).toContain('by Ben');
  await ada.keyboard.type('goes on', { delay: 100 });
  expect(await ada.locator('#userInput').inputValue()).toBe('half a sentence goes on');

  await service.kill();
  await ada.keyboard.type(' and on');
  const next = await ada.context().newPage();
  // A plain close would skip what the page does before it is left.
  await closeWindow(ada);
  await service.run();
  await next.goto(`/UserSpace/Open/${key}`);
  await waitUntilReady(next);
  await expectAll([next], ['C', 'by Ben', 'half a sentence goes on and on']);
});

test('what was typed before its writer looked at something else can be replaced by others, and taken back', async () => {
  const key = await store('C\n  A\n  B');
  const [ada, ben] = [await join(key, 'Ada'), await join(key, 'Ben')];
  // Chromium without a window never hides a page, so the test says that it is hidden.
  const lookElsewhere = () =>
    ada.evaluate(() => {
      // The property on the document itself hides the browser's own one. It must be configurable,
      // or it could not be deleted again after the event.
      Object.defineProperty(document, 'hidden', { configurable: true, value: true });
      document.dispatchEvent(new Event('visibilitychange'));
      Reflect.deleteProperty(document, 'hidden');
    });
  await select(ada, 'A');
  await ada.keyboard.type('Faro');
  await lookElsewhere();
  // Ben gets "Faro" although Ada has not pressed Enter: looking elsewhere is enough to share it.
  await expectAll([ben], ['B', 'C', 'Faro']);
  await write(ben, 'A', 'Porto');
  await expectAll([ada], ['B', 'C', 'Porto']);
  // Ada's input was still open. Completing it without further typing must not bring "Faro" back
  // over Ben's "Porto".
  await ada.keyboard.press('Enter');
  await write(ben, 'B', 'Braga');
  await expectAll([ada, ben], ['Braga', 'C', 'Porto']);

  await ada.keyboard.press('F2');
  await ada.keyboard.type('!');
  await lookElsewhere();
  // The "!" may already be shared at this point. Removing it must restore "Porto" for both, as if
  // nothing had been typed.
  await ada.keyboard.press('Backspace');
  await ada.keyboard.press('Enter');
  await expectAll([ada, ben], ['Braga', 'C', 'Porto']);
});

test('a map is saved while a note is open, also when it has to be opened anew for that', async () => {
  const key = await store('C\n  A\n  B');
  const ada = await join(key, 'Ada');
  await select(ada, 'A');
  await ada.click('#icon_notes');
  await ada.locator('.jodit-wysiwyg').pressSequentially('first words');
  await goOnWithout(ada, key);
  await ada.keyboard.type(' and more');
  // Nine steps to the left put the caret right behind "first words".
  for (let letter = 0; letter < ' and more'.length; letter++) await ada.keyboard.press('ArrowLeft');
  await ada.keyboard.press('Control+s');
  const stored = () => readFile(resolve(product.service.dataFolder, 'maps', key, 'map.jsonl'), 'utf8');
  // The dot matches no line break, so the note and Ben's text must stand in the same line of the
  // file, the note first.
  await expect.poll(stored).toMatch(/first words and more.*by Ben/);
  await ada.locator('.jodit-wysiwyg').getByText('first words and more').waitFor();
  await waitUntilReady(ada);
  await ada.keyboard.type(' here');
  // The words went in where the caret had been, so its place has outlived the opening of the map.
  expect((await ada.locator('.jodit-wysiwyg').innerText()).trim()).toBe('first words here and more');
  expect(await ada.locator('#overlay-constraintFrame').count()).toBe(0);
});

test('a page whose WebSocket is not let through shares its changes by calls', async () => {
  const key = await store('C\n  A\n  B');
  const [ada, ben] = [await join(key, 'Ada'), await join(key, 'Ben')];
  await ada.addInitScript(() => {
    window.WebSocket = class extends WebSocket {
      constructor() {
        // Whatever address the page asks for, the socket goes to another port of this machine and
        // doesn't reach the service.
        super('ws://127.0.0.1:9');
      }
    };
  });
  // The script above takes effect at the next load. No `whenConnected` here, since no message
  // would come through a socket.
  await ada.reload();
  await waitUntilReady(ada);
  await write(ben, 'B', 'by Ben');
  await write(ada, 'A', 'by Ada');
  await expectAll([ada, ben], ['C', 'by Ada', 'by Ben']);
  await ada.getByRole('button', { name: 'Close' }).click();
  await ada.waitForURL('**/UserSpace/Index');
});

test('a drag goes on whatever others change, and typing on a topic that somebody deletes brings it back', async () => {
  const key = await store('C\n  A\n  B');
  const [ada, ben] = [await join(key, 'Ada'), await join(key, 'Ben')];
  const start = await placeOf(ada, 'A');
  await ada.mouse.move(start.x, start.y);
  await ada.mouse.down();
  // Several small moves, as a hand makes them, with the button still down.
  await ada.mouse.move(400, 200, { steps: 5 });
  await write(ben, 'B', 'meanwhile');
  await letArrive(ada, key, ['A', 'C', 'meanwhile']);
  // The change has arrived, as `letArrive` made sure, but the page holds it back while the drag
  // lasts.
  expect(await textsOn(ada)).toEqual(['A', 'B', 'C']);
  await ada.mouse.up();
  await expectAll([ada, ben], ['A', 'C', 'meanwhile']);

  await select(ada, 'B');
  await ada.keyboard.type('still here');
  // B is still selected on Ben's page since he wrote there, so this deletes the topic in which Ada
  // is typing.
  await ben.keyboard.press('Delete');
  await letArrive(ada, key, ['A', 'C']);
  await ada.keyboard.press('Enter');
  await expectAll([ada, ben], ['A', 'C', 'still here']);

  // Ben is told as long as it is true, even if others change and close the map before he opens it again.
  const message = ben.getByText('so it is back: “still here”');
  await message.waitFor();
  await ben.goto('/UserSpace/Index');
  await select(ada, 'B');
  // With B deleted again, the message that it is back is no longer true, and Ben must not meet it
  // when he returns.
  await ada.keyboard.press('Delete');
  await call(ada, 'webSaveMap', 'true');
  await ada.waitForURL('**/UserSpace/Index');
  await ben.goto(`/UserSpace/Open/${key}`);
  await waitUntilReady(ben);
  expect(await textsOn(ben)).toEqual(['A', 'C']);
  await expect.poll(() => message.count()).toBe(0);
});

test('words that were replaced by others can be read until the message is closed, also after the map was opened again', async () => {
  const key = await store('C\n  A');
  const [ada, ben] = [await join(key, 'Ada'), await join(key, 'Ben')];
  await select(ada, 'A');
  await ada.keyboard.type('by Ada');
  await write(ben, 'A', 'by Ben');
  // Ben's text must be on Ada's page before she presses Enter. Only then is hers surely the later
  // one, which replaces his.
  await expect
    .poll(() => call(ada, 'function', 'getSelectedTopicText', ''))
    .toMatchObject({ text: 'by Ben' });
  await ada.keyboard.press('Enter');
  const message = ben.getByText('You had written: “by Ben”');
  await message.waitFor();
  await ben.goto(`/UserSpace/Open/${key}`);
  await message.waitFor();
  await ben.getByRole('button', { name: 'Hide this message' }).click();
  // Loading the page again shows that the hiding is remembered, not just the message removed from
  // view.
  await ben.reload();
  await waitUntilReady(ben);
  expect(await message.count()).toBe(0);
});

test('a page that reads follows the others; unsaved changes are dropped by their only author alone', async () => {
  const key = await store('C\n  A');
  const [ada, ben] = [await join(key, 'Ada'), await join(key, 'Ben')];
  // The same address with another word in its path opens the map for reading.
  await Promise.all([whenConnected(ben), ben.goto(ben.url().replace('/Edit/', '/Read/'))]);
  await waitUntilReady(ben);
  await write(ada, 'A', 'new');
  await expectAll([ada, ben], ['C', 'new']);
  // Readers have no changes that could follow.
  await ben.context().setOffline(true);
  await expect.poll(() => ben.locator('#working_alone').textContent()).toContain('what others change');

  await ben.context().close();
  // After the reload, "new" belongs to the map as it was opened, so discarding drops "newer" and
  // keeps "new".
  await ada.reload();
  await waitUntilReady(ada);
  await expectAll([ada], ['C', 'new']);
  await write(ada, 'A', 'newer');
  await ada.getByRole('button', { name: 'Close' }).click();
  await ada.locator('#btnDiscard').click();
  await ada.waitForURL('**/UserSpace/Index');
  await expectAll([await join(key, 'Cara')], ['C', 'new']);
});

test('styles that several people choose at the same moment, or just before they leave, reach everybody', async () => {
  const key = await store('C\n  A\n  B');
  const [ada, ben] = [await join(key, 'Ada'), await join(key, 'Ben')];
  const styleOf = async (page: Page) =>
    (await call<{ mapStyles: { guid: string } }>(page, 'coreSaveMapJSON')).mapStyles.guid;
  const haveOneStyle = async () => (await styleOf(ada)) === (await styleOf(ben));
  await call(ben, 'changeMapStyle', '10');
  // Ada doesn't wait for Ben's style to arrive. Either may win, so the test asks only that both
  // pages end with the same one.
  await call(ada, 'changeMapStyle', '3');
  await expect.poll(haveOneStyle).toBe(true);

  const common = await styleOf(ada);
  await call(ben, 'changeMapStyle', '19');
  // The reload follows at once, so the change has to get out while the page is being left.
  await ben.reload();
  await waitUntilReady(ben);
  // Both pages still agree on the old style at first, so a change on Ada's page has to be seen
  // before they are compared.
  await expect.poll(() => styleOf(ada)).not.toBe(common);
  await expect.poll(haveOneStyle).toBe(true);
});

test('topics in view stay in view when somebody else chooses a style, but not while the user is typing', async () => {
  const key = await store('C\n  A topic with a longer text\n    B\n      Far away');
  const size = { width: 940, height: 700 };
  const joinHere = (name: string) => join(key, name, { viewport: size });
  const [ada, ben, cara] = [await joinHere('Ada'), await joinHere('Ben'), await joinHere('Cara')];
  // Ada and Ben select the topic farthest out, which the new style would push beyond the narrow
  // window. Cara selects B, and F2 then opens it for typing.
  for (const page of [ada, ben, cara])
    await call(page, 'function', 'selectItemByID', idOf(page === cara ? 'B' : 'Far away'));
  await cara.keyboard.press('F2');
  const geometry = (page: Page, item: string) =>
    call<{ x: number; w: number }>(page, 'function', `get${item}Geometry`, '');
  // Rounded, so that fractions of a pixel don't count as movement.
  const startOn = async (page: Page) => Math.round((await geometry(page, 'CentralTopic')).x);
  const start = await startOn(cara);
  const hasMadeRoom = async (page: Page) => {
    const { x, w } = await geometry(page, 'SelectedItem');
    // The map has moved to the left, and the selected topic ends inside the window: with x at 800
    // and a width of 120 it ends at 920, below 940.
    return (await startOn(page)) < start && x + w < size.width;
  };
  await call(ada, 'changeMapStyle', '7');
  for (const page of [ada, ben]) await expect.poll(() => hasMadeRoom(page)).toBe(true);
  await call(ada, 'undo');
  // Undoing the style must also take back the movement, to the very place where the map began.
  for (const page of [ada, ben]) await expect.poll(() => startOn(page)).toBe(start);
  await call(ada, 'redo');
  for (const page of [ada, ben]) await expect.poll(() => hasMadeRoom(page)).toBe(true);
  // Cara has been typing all the time, so her map has stayed where it was through all three
  // changes.
  expect(await startOn(cara)).toBe(start);
});
