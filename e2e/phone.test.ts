import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { Point } from '../src/foundation/geometry/point.ts';
import { Finger } from './hands/finger.ts';
import { call, openNewMap, topicTexts, waitUntilReady } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

test('the text box stays on its topic when the phone is turned', async () => {
  const { page } = product;
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.setViewportSize({ width: 390, height: 844 });
  await openNewMap(page);
  await page.keyboard.type('Lisbon');
  await page.setViewportSize({ width: 844, height: 390 });
  const distance = async () => {
    const topic = await call<{ x: number; w: number }>(page, 'function', 'getSelectedItemGeometry', '');
    const box = await page.locator('#userInput').boundingBox();
    return box && Math.abs(topic.x + topic.w / 2 - (box.x + box.width / 2));
  };
  await expect.poll(distance).toBeLessThan(5);
  expect(await page.locator('#userInput').inputValue()).toBe('Lisbon');
});

/** Runs a test with a finger in place of a mouse. */
async function onPhone(work: (page: Page) => Promise<void>): Promise<void> {
  const viewport = { width: 844, height: 390 };
  const phone = await product.newContext({ viewport, hasTouch: true, isMobile: true });
  await work(await phone.newPage());
}

test('what is typed before anything was touched stands above the screen keyboard', () =>
  onPhone(async (page) => {
    await openNewMap(page);
    await page.keyboard.type('Lisbon');
    const box = await page.locator('#userInput').boundingBox();
    expect(box && box.y + box.height).toBeLessThan(390 / 2);
  }));

test('the line that one writes stays in sight in a text that is longer than its box when the phone is turned', () =>
  onPhone(async (page) => {
    await page.setViewportSize({ width: 390, height: 844 });
    await openNewMap(page);
    await page.keyboard.type('A place to stay that has a garden and allows dogs. '.repeat(5));
    await page.setViewportSize({ width: 844, height: 390 });
    const unseen = () =>
      page.locator('#userInput').evaluate((box) => box.scrollHeight - box.clientHeight - box.scrollTop);
    await expect.poll(unseen).toBeLessThan(5);
  }));

test('the box of a long text at the edge of the window does not cover its parent', () =>
  onPhone(async (page) => {
    await page.setViewportSize({ width: 390, height: 844 });
    await openNewMap(page);
    await call(page, 'addTopic');
    await page.keyboard.type('A place to stay that has a garden and allows dogs');
    const below = async () => {
      const central = await call<{ y: number }>(page, 'function', 'getCentralTopicGeometry', '');
      const box = await page.locator('#userInput').boundingBox();
      return box && central.y - box.y - box.height;
    };
    await expect.poll(below).toBeGreaterThan(0);
  }));

test('the line that one writes in a note stays in sight when the phone is turned, and above its keyboard', () =>
  onPhone(async (page) => {
    await page.setViewportSize({ width: 390, height: 844 });
    await openNewMap(page);
    await call(page, 'submitNotes', '<p>One of many lines</p>'.repeat(40));
    await page.tap('#icon_notes');
    const line = page.locator('.jodit-wysiwyg p').nth(25);
    await line.tap();
    await page.keyboard.type('wor');
    const edge = async () => {
      const text = await page.locator('.jodit-wysiwyg').boundingBox();
      return text ? text.y + text.height : Number.NaN;
    };
    // Letters are a little lower than their line.
    const distance = async () => {
      const box = await line.boundingBox();
      return box ? box.y + box.height - (await edge()) : Number.NaN;
    };
    // On a busy machine, the browser may report the cursor's place only after the resize.
    await page.evaluate(() => {
      window.addEventListener('resize', () => document.dispatchEvent(new Event('selectionchange')));
    });
    await page.setViewportSize({ width: 844, height: 390 });
    await expect.poll(distance).toBeLessThan(5);
    await page.evaluate(() => {
      Object.defineProperty(visualViewport, 'height', { value: 150 });
      visualViewport?.dispatchEvent(new Event('resize'));
    });
    await expect.poll(edge).toBeLessThan(150);
    await expect.poll(distance).toBeLessThan(5);
  }));

test.each([
  ['a phone', { width: 360, height: 740 }],
  ['half a tablet', { width: 507, height: 1024 }],
])('the tools of %s cover no part of the map, neither of a new one nor after "Fit"', async (_, size) => {
  const { page } = product;
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.setViewportSize(size);
  await openNewMap(page, 'Our trip to Lisbon');
  const tools = await page.locator('#menu').boundingBox();
  const distance = async () => {
    const { x } = await call<{ x: number }>(page, 'function', 'getSelectedItemGeometry', '');
    return x - (tools ? tools.x + tools.width : Number.NaN);
  };
  expect(await distance()).toBeGreaterThan(0);
  for (const key of ['Tab', 'Tab', 'Tab', 'Tab', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft'])
    await page.keyboard.press(key);
  await call(page, 'viewReset');
  expect(await distance()).toBeGreaterThan(0);
});

test('a topic that grows stays in sight of a phone, by its text and while a panel changes it', async () => {
  const { page } = product;
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.setViewportSize({ width: 390, height: 844 });
  await openNewMap(page, 'Party');
  const tools = await page.locator('#menu').boundingBox();
  const isInSight = async () => {
    const { x, w } = await call<{ x: number; w: number }>(page, 'function', 'getSelectedItemGeometry', '');
    return x > (tools ? tools.x + tools.width : Number.NaN) && x + w < 390;
  };
  await page.keyboard.type('Grandma turns eighty in June');
  await page.keyboard.press('Enter');
  expect(await isInSight()).toBe(true);
  await page.click('#icon_font');
  await page.selectOption('#combobox_font_size', '24');
  expect(await isInSight()).toBe(true);
  // The panel grows once more when the picture has loaded.
  await page.click('#icon_library');
  await page.locator('#topic_image_library_container button').first().click();
  const panel = await page.locator('#topic_image_library_panel').boundingBox();
  const isClear = async () => {
    const { y, h } = await call<{ y: number; h: number }>(page, 'function', 'getSelectedItemGeometry', '');
    return h > 100 && y + h < (panel?.y ?? Number.NaN);
  };
  await expect.poll(isClear).toBe(true);
});

test('the map moves aside for a panel, and comes back when a tap beside it closes it', async () => {
  const { page } = product;
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.setViewportSize({ width: 390, height: 844 });
  await openNewMap(page, 'Party');
  const top = async () => (await call<{ y: number }>(page, 'function', 'getCentralTopicGeometry', '')).y;
  const before = await top();
  await page.click('#icon_topic_shapes');
  await expect.poll(top).not.toBe(before);
  await page.getByRole('button', { name: 'Fill Color' }).click();
  const bottom = (await top()) + 60;
  for (const panel of await page.locator('#topic_shapes_panel, .color-panel').all()) {
    const { y, height } = (await panel.boundingBox()) ?? { y: Number.NaN, height: 0 };
    expect(bottom < y || (await top()) > y + height).toBe(true);
  }
  await page.mouse.click(100, 790);
  await expect.poll(top).toBe(before);
});

test('a panel that closes as the phone is turned gives the map its place back', async () => {
  const { page } = product;
  const [upright, level] = [
    { width: 390, height: 844 },
    { width: 844, height: 390 },
  ];
  await page.setViewportSize(upright);
  await openNewMap(page, 'Party');
  const top = async () => (await call<{ y: number }>(page, 'function', 'getCentralTopicGeometry', '')).y;
  const before = await top();
  await page.click('#icon_topic_shapes');
  await expect.poll(top).not.toBe(before);
  await page.setViewportSize(level);
  await expect.poll(top).toBeLessThan(level.height / 2);
  await page.setViewportSize(upright);
  await expect.poll(top).toBe(before);
});

test('a map opens whole, with what has been made of it since it was saved', async () => {
  const { page, context } = product;
  await openNewMap(page, 'Party');
  for (let i = 0; i < 12; i++) await call(page, 'addTopic');
  const another = await context.newPage();
  await another.setViewportSize({ width: 700, height: 500 });
  await another.goto(page.url());
  await waitUntilReady(another);
  const width = async (on: Page) =>
    (await call<{ w: number }>(on, 'function', 'getCentralTopicGeometry', '')).w;
  expect(await width(another)).toBeLessThan(0.9 * (await width(page)));
});

test('a button breaks the line of a text, as some phones have no key for that', () =>
  onPhone(async (page) => {
    await openNewMap(page);
    await page.keyboard.type('One');
    await page.tap('#new_line');
    await page.keyboard.type('two');
    await page.keyboard.press('Enter');
    await expect.poll(() => topicTexts(page)).toEqual(['One\ntwo']);
  }));

test('each cell of a table takes what is typed after a tap on it', () =>
  onPhone(async (page) => {
    await page.setViewportSize({ width: 390, height: 844 });
    await openNewMap(page);
    const rows = '<tr><td><br></td><td><br></td></tr>'.repeat(2);
    await call(page, 'submitNotes', `${'<p>Line</p>'.repeat(4)}<table><tbody>${rows}</tbody></table>`);
    await page.tap('#icon_notes');
    const cells = page.locator('.jodit-wysiwyg td');
    await cells.first().waitFor();
    // The keyboard opens.
    await page.evaluate(() => {
      Object.defineProperty(visualViewport, 'height', { value: 500 });
      visualViewport?.dispatchEvent(new Event('resize'));
    });
    const words = ['one', 'two', 'three', 'four'];
    for (const [index, word] of words.entries()) {
      await cells.nth(index).tap();
      await page.keyboard.type(word);
    }
    expect(await cells.allInnerTexts()).toEqual(words);
  }));

test('a finger scrolls a note by its table, and selects cells when it sets off sideways', () =>
  onPhone(async (page) => {
    await page.setViewportSize({ width: 390, height: 844 });
    await openNewMap(page);
    await call(
      page,
      'submitNotes',
      `<table><tbody>${'<tr><td>1</td><td>2</td></tr>'.repeat(40)}</tbody></table>`,
    );
    await page.tap('#icon_notes');
    await page.waitForSelector('.jodit-wysiwyg');
    const placeOf = async (cell: number) => {
      const { x = 0, y = 0 } = (await page.locator('.jodit-wysiwyg td').nth(cell).boundingBox()) ?? {};
      return new Point(x + 20, y + 12);
    };
    const finger = await Finger.on(page);
    const drag = async (from: number, to: number) => {
      await finger.drag(await placeOf(from), await placeOf(to));
      await finger.lift();
    };
    const top = (await placeOf(0)).y;
    await drag(10, 2);
    expect((await placeOf(0)).y).toBeLessThan(top - 50);
    expect(await page.locator('.jodit-popup').count()).toBe(0);
    await drag(14, 15);
    await page.tap('.jodit-toolbar-button_bold button');
    expect(await page.locator('td strong').count()).toBe(2);
  }));

test('who taps the size of a table goes on writing in it, not in the text below the list', () =>
  onPhone(async (page) => {
    await page.setViewportSize({ width: 390, height: 844 });
    await openNewMap(page);
    await call(page, 'submitNotes', '<p>One of many long lines</p>'.repeat(9));
    await page.tap('#icon_notes');
    await page.locator('.jodit-wysiwyg p').last().tap();
    // The keyboard opens.
    await page.evaluate(() => Object.defineProperty(visualViewport, 'height', { value: 330 }));
    await page.tap('.jodit-toolbar-button_table button');
    const list = await page.locator('.jodit-popup').boundingBox();
    expect(list && list.y + list.height).toBeLessThan(330);
    await page.tap('.jodit-form__table-creator-box [data-index="12"]');
    await page.keyboard.type('Cell');
    expect(await page.locator('.jodit-wysiwyg td').first().innerText()).toBe('Cell');
  }));

test('a phone does not zoom into a note or its forms: their text is as large as it wants', () =>
  onPhone(async (page) => {
    await openNewMap(page);
    await page.tap('#icon_notes');
    const sizeOf = (field: string) =>
      page.locator(field).evaluate((element) => Number.parseFloat(getComputedStyle(element).fontSize));
    expect(await sizeOf('.jodit-wysiwyg')).toBeGreaterThanOrEqual(16);
    await page.tap('.jodit-toolbar-button_link button');
    expect(await sizeOf('.jodit-popup [name=url]')).toBeGreaterThanOrEqual(16);
  }));
