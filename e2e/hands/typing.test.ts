import { expect, test } from 'vitest';
import { call, openNewMap, ready, topicTexts } from '../testing/editor.ts';
import { useProduct } from '../testing/service.ts';
import { MapOnPage } from './mapOnPage.ts';

const product = useProduct();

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
    if (key) await keyboard.press(key);
    await keyboard.type(text);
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
  expect((await outline()).trim().split('\r\n')).toEqual(lines);
});

test('an input method composes from the first key on', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, 'C\nF');
  const { x, y } = await map.placeOf('F');
  await page.mouse.click(x, y);
  const hand = await page.context().newCDPSession(page);
  const key = { key: 'Process', code: 'KeyN', windowsVirtualKeyCode: 229 };
  await hand.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
  await hand.send('Input.imeSetComposition', { text: 'に', selectionStart: 1, selectionEnd: 1 });
  await hand.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
  await hand.send('Input.insertText', { text: '日本' });
  await page.keyboard.press('Enter');
  expect(await topicTexts(page)).toEqual(['C', '日本']);
});

test('text that comes without a key begins a text too, and Ctrl+S saves with what is being typed', async () => {
  const { page } = product;
  await openNewMap(page);
  await page.keyboard.press('Tab');
  const hand = await page.context().newCDPSession(page);
  await hand.send('Input.insertText', { text: '🙂' });
  await page.keyboard.type(' Party');
  const isSaved = page.waitForResponse((response) => response.url().includes('/Editor/Save'));
  await page.keyboard.press('Control+s');
  await isSaved;
  await ready(page);
  await page.reload();
  await ready(page);
  expect(await topicTexts(page)).toContain('🙂 Party');
});
