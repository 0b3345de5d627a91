/*
 * Writes into topics in the ways a user can, by keys, by composed words and by text that arrives
 * without keys, and checks which text ends up in which topic. Most tests open a map, select or
 * open a topic, send input and compare the texts of all topics. `writerOn` supplies the input that
 * the ordinary keyboard of the page object can't produce, through a protocol session on the same
 * page. Where a text is still open, the tests read the box `#userInput` instead, since its content
 * need not be in the map yet.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { dropPicture } from '../testing/drop.ts';
import { call, openNewMap, topicTexts, waitUntilReady } from '../testing/editor.ts';
import { useProduct } from '../testing/service.ts';
import { MapOnPage } from './mapOnPage.ts';

const product = useProduct();

/** Types without key events, as input methods, dictation and on-screen keyboards do. */
async function writerOn(page: Page) {
  // Such a session exists in Chromium-based browsers only, so tests that use it can't run in
  // others.
  const session = await page.context().newCDPSession(page);
  // Both ends of the selection lie behind the last character, so the caret follows the word: 'Foo'
  // gives 3 and 3.
  const at = (text: string) => ({ text, selectionStart: text.length, selectionEnd: text.length });
  return {
    session,
    /** The word that is being composed; an empty one takes it back. */
    compose: (word: string) => session.send('Input.imeSetComposition', at(word)),
    // Commits the text, which takes the place of a word still being composed.
    insert: (text: string) => session.send('Input.insertText', { text }),
  };
}

/** A place beside all topics. */
const BESIDE = [300, 650] as const;

const outline = () => call<string>(product.page, 'coreExport', 'txt', 0, 0);

test('ten topics are made without the mouse, as fast as they are typed', async () => {
  const { keyboard } = product.page;
  await openNewMap(product.page);
  for (const [key, text] of [
    ['', 'Trip'],
    ['Insert', 'Pack'],
    ['Tab', 'Shoes'],
    ['Enter', 'Tent 2'],
    ['Enter', '7 pegs'],
    ['ArrowLeft', ''],
    ['Enter', 'Travel'],
    ['Tab', 'Train'],
    ['ArrowLeft', ''],
    ['Enter', '-Food'],
    ['Tab', 'Bread'],
  ] as const) {
    // Insert and Tab lead to a topic one level deeper, Enter to one on the same level, and
    // ArrowLeft back to the parent. After '7 pegs', ArrowLeft selects 'Pack', so the next Enter
    // puts 'Travel' beside 'Pack'.
    if (key) await keyboard.press(key);
    await keyboard.type(text);
    // This Enter only ends the text. Without it the key of the next pair would go to the open text
    // instead of the map.
    if (text) await keyboard.press('Enter');
  }
  const lines = [
    'Trip',
    '\tPack',
    '\t\tShoes',
    '\t\tTent 2',
    '\t\t7 pegs',
    '\tTravel',
    '\t\tTrain',
    '\t-Food',
    '\t\tBread',
  ];
  // Trimming affects just the ends of the whole export, so the tabs within it still prove the
  // level of each topic.
  expect((await outline()).trim().split('\r\n')).toEqual(lines);
});

test('a text that is open takes the very next key after the search of the browser, also a space or Enter', async () => {
  const { page } = product;
  await openNewMap(page);
  await page.keyboard.press('Tab');
  // The search takes the focus away.
  for (const [text, key] of [
    ['Bread', 'Space'],
    ['rollsx', 'Backspace'],
    ['', 'Enter'],
  ] as const) {
    await page.keyboard.type(text);
    // With the focus gone, the next key reaches the page outside the text box, yet must act in the
    // text: 'Bread', a space, then 'rollsx' less its last letter make 'Bread rolls'.
    await page.evaluate(() => document.activeElement instanceof HTMLElement && document.activeElement.blur());
    await page.keyboard.press(key);
  }
  // Shows that the last key, Enter, ended the text although the box had lost the focus.
  await page.locator('#userInput').waitFor({ state: 'hidden' });
  expect(await topicTexts(page)).toContain('Bread rolls');
});

test('a word that is begun before its map shows is written whole', async () => {
  const { page } = product;
  const { keyboard } = page;
  await openNewMap(page, 'Party');
  // Holds back a request until the keys are pressed, so that they surely come before the answer.
  // The routes are set after the map was first opened, so they act on the reload.
  const typeBefore = (file: RegExp, keys: readonly string[]) =>
    page.route(file, async (route) => {
      // Keys pressed before this global exists could be lost, as nothing on the page would be
      // collecting them.
      await page.waitForFunction(() => 'earlyKeys' in globalThis);
      for (const key of keys) await keyboard.press(key);
      await route.continue();
    });
  await typeBefore(/assets\/editor.*js/, ['Tab', 'F', 'i']);
  // The word spans three phases: Tab, 'F' and 'i' before the editor script, Backspace and 'o'
  // before the map data, 'od' afterwards. So 'Fi' becomes 'F', 'Fo' and at last 'Food' in a new
  // topic.
  await typeBefore(/Editor\/Load/, ['Backspace', 'o']);
  await page.reload();
  await waitUntilReady(page);
  await keyboard.type('od');
  await keyboard.press('Enter');
  expect(await topicTexts(page)).toEqual(['Party', 'Food']);
});

test('letters that are typed before a new map shows leave the name that the user has given, and replace that of a template', async () => {
  const { page } = product;
  // The route stays for both maps, so each gets its 'F' while the first save is held back, and
  // `writeOn` adds the rest of 'Food'.
  await page.route(/Editor\/FirstSave/, async (route) => {
    await page.keyboard.press('F');
    await route.continue();
  });
  const writeOn = async () => {
    await page.keyboard.type('ood');
    await page.keyboard.press('Enter');
  };
  await openNewMap(page, 'Party');
  await writeOn();
  expect(await topicTexts(page)).toEqual(['Party', 'Food']);

  await page.goto('/UserSpace/New?template=project');
  await waitUntilReady(page);
  await writeOn();
  // Only the first text is compared, since a template may bring further topics.
  expect((await topicTexts(page))[0]).toBe('Food');
});

test('an input method composes from the first key on', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, 'C\nF');
  const { x, y } = await map.placeOf('F');
  await page.mouse.click(x, y);
  const { session, compose, insert } = await writerOn(page);
  // A key that an input method has taken reaches the page as 'Process' with code 229, so the page
  // can't tell the letter from it.
  const key = { key: 'Process', code: 'KeyN', windowsVirtualKeyCode: 229 };
  await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
  // The word starts between key down and key up, as with a real input method, so the text has to
  // be ready right after the key down.
  await compose('に');
  await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
  await insert('日本');
  await page.keyboard.press('Enter');
  expect(await topicTexts(page)).toEqual(['C', '日本']);
});

test('text that comes without a key begins a text too, and Ctrl+S saves what is being typed, which goes on', async () => {
  const { page } = product;
  await openNewMap(page);
  await page.keyboard.press('Tab');
  const { insert } = await writerOn(page);
  await insert('🙂');
  await page.keyboard.type(' Party');
  // The wait starts before the key is pressed and is awaited later; otherwise a quick request
  // could be missed.
  const isSaving = page.waitForRequest((request) => request.url().includes('/Editor/Save'));
  await page.keyboard.press('Control+s');
  await page.keyboard.type(' tonight');
  // The text is still open at this moment, so its unfinished state has to be part of what is sent.
  expect((await isSaving).postData()).toContain('🙂 Party');
  await waitUntilReady(page);
  await page.keyboard.type(', at home');
  await page.keyboard.press('Enter');
  expect(await topicTexts(page)).toContain('🙂 Party tonight, at home');
});

test('dictated words begin a text also beside a panel that keeps the keys from the map', async () => {
  const { page } = product;
  await openNewMap(page);
  const { insert } = await writerOn(page);
  await page.getByRole('button', { name: 'Images and icons' }).click();
  // Waits until the panel has loaded, before anything is dictated.
  await page.locator('#topic_image_library_panel').waitFor();
  // No topic is clicked after the panel opens, and the result is a single topic, so the words
  // replace the text of the one that is there.
  await insert('Party');
  await page.keyboard.press('Enter');
  expect(await topicTexts(page)).toEqual(['Party']);
});

test('an input method finds the map again after a dialog in which a text was selected', async () => {
  const { page } = product;
  await openNewMap(page);
  const { compose } = await writerOn(page);
  await page.getByRole('button', { name: 'Share' }).click();
  await page.getByLabel('Link for writing').waitFor();
  await page.keyboard.press('Escape');
  // The map isn't clicked first: closing the dialog must be enough for the composition to arrive
  // in the text box.
  await compose('に');
  expect(await page.locator('#userInput').inputValue()).toBe('に');
});

test('a word that an input method never commits, as on phones, stays when its text is opened again', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, 'C\nF');
  const { compose } = await writerOn(page);
  const { x, y } = await map.placeOf('F');
  await page.mouse.dblclick(x, y);
  // Each call replaces the composed word, so the box ends with 'Food' and not with the four words
  // in a row. None of them is committed.
  for (const word of ['F', 'Fo', 'Foo', 'Food']) await compose(word);
  await page.mouse.click(...BESIDE);
  await page.waitForTimeout(400);
  await page.mouse.dblclick(x, y);
  // Opening and leaving the text without typing must not bring back 'F'.
  await page.mouse.click(...BESIDE);
  expect(await topicTexts(page)).toEqual(['C', 'Food']);
  await page.waitForTimeout(400);
  await page.mouse.dblclick(x, y);
  // Replaces the whole reopened text, which is why 'Tea' is expected and not 'FoodTea'.
  await compose('Tea');
  // The input method has not used this key, so it ends the text.
  await page.keyboard.press('Enter');
  expect(await topicTexts(page)).toEqual(['C', 'Tea']);
});

// What counts is how the word vanishes. From 'Tea' to nothing in one step brings 'F' back, whereas
// shrinking from 'Te' to 'T' first counts as erasing and leaves the topic without text. The third
// row shrinks in the same way, but its Escape comes before the end, so 'F' returns.
test.each([
  ['goes at once', ['に', ''], 'F'],
  ['goes at once, though it was long', ['T', 'Te', 'Tea', ''], 'F'],
  ['is nearly erased, and cancelled by a key', ['T', 'Te', 'T', 'Escape', ''], 'F'],
  ['is erased letter by letter', ['T', 'Te', 'T', ''], ''],
])(
  'a text that an input method writes over comes back unless its word is erased: it %s',
  async (_, steps, text) => {
    const { page } = product;
    const map = await MapOnPage.open(page, 'C\nF');
    const { session, compose } = await writerOn(page);
    const { x, y } = await map.placeOf('F');
    await page.mouse.click(x, y);
    // Only the code names Escape here; the key itself is reported as taken by the input method.
    const key = { key: 'Process', code: 'Escape', windowsVirtualKeyCode: 229 };
    for (const step of steps) {
      if (step === 'Escape') await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
      else await compose(step);
    }
    await page.mouse.click(...BESIDE);
    expect(await topicTexts(page)).toEqual(['C', text]);
  },
);

test('undo ends at the text with which the box was opened, and redo brings back all that was typed', async () => {
  const { page } = product;
  const { keyboard } = page;
  const value = () => page.locator('#userInput').inputValue();
  await openNewMap(page);
  for (const text of ['Tea', 'Milk']) {
    await keyboard.press('F2');
    const before = await value();
    await keyboard.press('Shift+Enter');
    await keyboard.type(text);
    // More undos than needed must stop at the opened text. In the second round that text already
    // ends with 'Tea', which has to survive while 'Milk' goes.
    for (let times = 0; times < 5; times++) await keyboard.press('Control+z');
    expect(await value()).toBe(before);
    for (let times = 0; times < 5; times++) await keyboard.press('Control+Shift+z');
    expect(await value()).toBe(`${before}\n${text}`);
    await keyboard.press('Enter');
  }
});

test('a tool and a row of its panel that are clicked twice do their work once, and letters go to the new topic', async () => {
  const { page } = product;
  await openNewMap(page);
  await page.getByRole('button', { name: 'Insert' }).dblclick();
  await page.getByRole('button', { name: 'Sub Topic' }).dblclick();
  await page.keyboard.type('Shoes');
  await page.keyboard.press('Enter');
  // A second run of either click's work would show here as a further topic.
  expect(await topicTexts(page)).toEqual(['Plan', 'Shoes']);
});

test('letters that are typed on a boundary become a callout, which Escape or one undo takes back', async () => {
  const { page } = product;
  const { keyboard } = page;
  const map = await MapOnPage.open(page, 'C\nF');
  const { x, y } = await map.placeOf('F');
  await page.mouse.click(x, y);
  await keyboard.press('Control+Shift+B');
  await keyboard.type('Never');
  await keyboard.press('Escape');
  // The cancelled callout goes completely, while the boundary stays selected, so that the next
  // letters can begin another callout.
  expect(await topicTexts(page)).toEqual(['C', 'F']);
  await keyboard.type('Later');
  await keyboard.press('Enter');
  expect((await topicTexts(page)).sort()).toEqual(['C', 'F', 'Later']);
  // Making the callout and writing its text count as one step, so one undo removes both.
  await keyboard.press('Control+z');
  expect(await topicTexts(page)).toEqual(['C', 'F']);
});

test('whoever lets go of Ctrl too early while undoing, and cancels the letter, can still redo all', async () => {
  const { page } = product;
  const { keyboard } = page;
  await openNewMap(page);
  for (const text of ['Shoes', 'Tent']) {
    await keyboard.press('Tab');
    await keyboard.type(text);
    await keyboard.press('Enter');
  }
  const before = await topicTexts(page);
  // Two topics, each made and then named, are gone after four undos, which leaves the one the map
  // began with.
  for (let times = 0; times < 4; times++) await keyboard.press('Control+z');
  expect(await topicTexts(page)).toHaveLength(1);
  // Without Ctrl the letter begins a text. Once that is cancelled, the steps to redo must still be
  // there, or the redos below would bring nothing back.
  await keyboard.press('z');
  await keyboard.press('Escape');
  for (let times = 0; times < 4; times++) await keyboard.press('Control+y');
  expect(await topicTexts(page)).toEqual(before);
});

test.each(['Control+Shift+B', 'Escape'])(
  'what was made for the word of an input method goes when that is cancelled: after %s',
  async (keys) => {
    const { page } = product;
    const map = await MapOnPage.open(page, 'C\nF');
    const { compose } = await writerOn(page);
    const { x, y } = await map.placeOf('F');
    await page.mouse.click(x, y);
    await page.keyboard.press(keys);
    await compose('に');
    // After either key the word gets a topic of its own beside C and F, already while it is being
    // composed.
    expect(await topicTexts(page)).toHaveLength(3);
    await compose('');
    await page.mouse.click(...BESIDE);
    expect(await topicTexts(page)).toEqual(['C', 'F']);
  },
);

test('what a held key goes on writing after a text has ended joins no other text', async () => {
  const { page } = product;
  const { keyboard } = page;
  const map = await MapOnPage.open(page, 'C\nF\nG');
  const { compose } = await writerOn(page);
  const press = async (name: string) => {
    const { x, y } = await map.placeOf(name);
    await page.mouse.click(x, y);
  };
  await press('F');
  await keyboard.press('F2');
  // Pressing down again without a release counts as a repeat of a held key. The first Enter ends
  // the text; the repeats must not make topics or open a text.
  for (let times = 0; times < 3; times++) await keyboard.down('Enter');
  await keyboard.up('Enter');
  await compose('Food');
  await keyboard.down('!');
  await press('G');
  // The key is still held from the text of F, so this is a repeat and must not begin a text on G,
  // though G is now selected.
  await keyboard.down('!');
  await keyboard.up('!');
  await press('C');
  expect(await topicTexts(page)).toEqual(['C', 'Food!', 'G']);
});

test('a text is written on while a file passes over the map, and after one was dropped on its topic or beside it', async () => {
  const { page } = product;
  await openNewMap(page);
  const { session } = await writerOn(page);
  await page.keyboard.press('F2');
  await page.keyboard.type(' for dinner');
  const data = { items: [], files: ['menu.txt'], dragOperationsMask: 1 };
  await session.send('Input.dispatchDragEvent', { type: 'dragEnter', x: 300, y: 650, data });
  // The file leaves without being dropped, and the following letters must still reach the open
  // text.
  await session.send('Input.dispatchDragEvent', { type: 'dragCancel', x: 300, y: 650, data });
  await page.keyboard.type(' tonight');
  const box = await page.locator('#userInput').boundingBox();
  const { x, y, width, height } = box ?? { x: 0, y: 0, width: 0, height: 0 };
  // The second point is the middle of the text box, so the picture goes to the topic that is being
  // written.
  await dropPicture(session, { x: 300, y: 650 }, { x: x + width / 2, y: y + height / 2 });
  const topics = async () => (await call<{ topics: { imageId?: string }[] }>(page, 'coreSaveMapJSON')).topics;
  await expect.poll(async () => (await topics())[0]?.imageId).toBeTruthy();
  await page.keyboard.type(' at');
  await dropPicture(session, { x: 300, y: 650 });
  // Dropped beside the topics, the picture gets a topic of its own, the second in the list, while
  // the first one's text stays open.
  await expect.poll(async () => (await topics())[1]?.imageId).toBeTruthy();
  await page.keyboard.type(' eight');
  await page.keyboard.press('Enter');
  expect((await topicTexts(page))[0]).toBe('Plan for dinner tonight at eight');
});

test.each([
  ['right', 1],
  ['left', 4],
])(
  'on the %s, the text box is as large as its text, and grows away from what one continues',
  async (side, count) => {
    const { page } = product;
    await openNewMap(page);
    for (let i = 0; i < count; i++) {
      // The central topic is selected again before each addition, so the new topics become its
      // children and not children of each other. The fourth one lies on the left.
      await call(page, 'function', 'selectCentralTopic', '');
      await call(page, 'addTopic');
    }
    // While there is no box, the position is not a number, so the distance isn't one either and
    // the poll below goes on instead of passing by chance.
    const boxNow = async () =>
      (await page.locator('#userInput').boundingBox()) ?? { x: Number.NaN, width: 0, height: 0 };
    await page.keyboard.type('C');
    const old = await call<{ w: number }>(page, 'function', 'getSelectedItemGeometry', '');
    // The old text, which is being replaced, must not be visible beside the box.
    await expect.poll(async () => (await boxNow()).width).toBeGreaterThan(old.w - 1);
    await page.keyboard.type('all the plumber');
    const distance = async () => {
      const topic = await call<{ x: number; w: number }>(page, 'function', 'getSelectedItemGeometry', '');
      const { x, width } = await boxNow();
      // Compares the edges that must stay together: the right ones on the left side, the left ones
      // on the right. A box from 100 to 180 and a topic from 102 to 181 are 1 apart on the left
      // side.
      return Math.abs(side === 'left' ? x + width - topic.x - topic.w : x - topic.x);
    };
    await expect.poll(distance).toBeLessThan(8);
    const { width, height } = await boxNow();
    expect([width < 190, height < 40]).toEqual([true, true]);
  },
);
