/*
 * Drives the editor in a browser with mouse, keyboard and finger, then compares what the page
 * reports about its selection, texts and saved topics. Three tests open the same outline through
 * `MapOnPage`, take the coordinates of a topic from its name, act there and read the state back.
 * The last one makes and saves a map of its own, opens it again under a reading address and tries
 * to change it.
 */
import { expect, test } from 'vitest';
import { Point } from '../../src/foundation/geometry/point.ts';
import { idOf } from '../../src/model/records/testing/fullMap.ts';
import { call, openNewMap, topicTexts, waitUntilReady } from '../testing/editor.ts';
import { useProduct } from '../testing/service.ts';
import { Finger } from './finger.ts';
import { MapOnPage } from './mapOnPage.ts';

const product = useProduct();
const OUTLINE = 'C\n  A\n    A1\n  B\nF';
const EMPTY = new Point(300, 600);

/**
 * Gives a pair of the selected item's id and the number of selected items; with nothing selected
 * it is null and 0.
 */
const selection = async () => {
  const { count } = await call<{ count: number }>(product.page, 'getSelectionStates');
  return [await call(product.page, 'getSelectedItemID'), count];
};

test('the mouse selects, with Ctrl also several, whose commands come from the keyboard', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, OUTLINE);
  const click = async (name: string) => {
    const { x, y } = await map.placeOf(name);
    await page.mouse.click(x, y);
  };
  await click('A');
  await page.keyboard.down('Control');
  await click('F');
  await page.keyboard.up('Control');
  // The id is that of the topic clicked last, while the count covers both.
  expect(await selection()).toEqual([idOf('F'), 2]);
  await page.keyboard.press('Delete');
  // A takes its child A1 along, so deleting A and F leaves two of the five topics.
  await expect.poll(() => topicTexts(page)).toEqual(['C', 'B']);
  await page.keyboard.press('Control+z');
  await expect.poll(async () => (await topicTexts(page)).length).toBe(5);
  await page.keyboard.press('Control+a');
  expect((await selection())[1]).toBe(5);
  await page.mouse.click(EMPTY.x, EMPTY.y);
  expect(await selection()).toEqual([null, 0]);
});

test('a double click names a topic; a press elsewhere keeps the name, Escape does not', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, OUTLINE);
  const { x, y } = await map.placeOf('A');
  await page.mouse.dblclick(x, y);
  await page.keyboard.type('Alpha');
  await page.mouse.click(EMPTY.x, EMPTY.y);
  expect((await map.topic('A')).text).toBe('Alpha');
  await page.keyboard.type('New here');
  await page.keyboard.press('Escape');
  expect((await map.saved()).topics.map(({ text }) => text)).not.toContain('New here');
  // The cancelled text must leave no trace: after two undos the texts are those of the opened
  // outline, with A in place of Alpha.
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+z');
  expect(await topicTexts(page)).toEqual(['C', 'F', 'A', 'B', 'A1']);
});

test('fingers select, open the menu, pan, and select several when the host says so', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, OUTLINE);
  const finger = await Finger.on(page);
  const menu = () => call<{ ok: number; r?: number }>(page, 'function', 'getQuickMenuGeometry', '');
  await finger.tap(await map.placeOf('F'));
  expect([await selection(), await menu()]).toMatchObject([[idOf('F'), 1], { ok: 1, r: 44 }]);
  await finger.tap(EMPTY);
  expect([await selection(), await menu()]).toMatchObject([[null, 0], { ok: 0 }]);

  const way = new Point(-60, 40);
  await finger.drag(EMPTY, EMPTY.plus(way));
  await finger.lift();
  await call(page, 'enterMultiSimpleSelectState');
  // The drag has moved the map by (-60, 40), so each place is shifted by the same amount before
  // the tap.
  for (const name of ['A', 'B', 'F']) await finger.tap((await map.placeOf(name)).plus(way));
  expect(await selection()).toEqual([idOf('F'), 3]);
});

test('a map that is opened for reading stays as it is', async () => {
  const { page } = product;
  await openNewMap(page);
  await call(page, 'addTopic');
  await call(page, 'webSaveMap', 'true');
  await page.waitForURL('**/UserSpace/Index');
  await page.getByRole('listitem').getByRole('link').first().click();
  await waitUntilReady(page);
  // The reading address differs from the editing one in this segment alone, so it is taken while
  // the map is open for editing.
  const address = page.url().replace('/Edit/', '/Read/');
  await call(page, 'webCleanMap');
  await page.waitForURL('**/UserSpace/Index');
  await page.goto(address);
  await waitUntilReady(page);
  const topics = async () => (await call<{ topics: object[] }>(page, 'coreSaveMapJSON')).topics;
  const before = await topics();
  const { width, height } = page.viewportSize() ?? { width: 0, height: 0 };
  await page.mouse.dblclick(width / 2, height / 2);
  for (const key of ['a', 'Enter', 'Tab', 'Delete', 'Control+x', 'Control+v']) await page.keyboard.press(key);
  await page.mouse.move(width / 2, height / 2);
  await page.mouse.down();
  await page.mouse.move(300, 600, { steps: 4 });
  await page.mouse.up();
  expect(await topics()).toEqual(before);
  // An absent attribute would read as null, so this fails if the text box was opened by the double
  // click or by a key.
  expect(await page.locator('#userInputHolder').getAttribute('hidden')).toBe('');
});
