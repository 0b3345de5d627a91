import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { call, openNewMap } from '../testing/editor.ts';
import { useProduct } from '../testing/service.ts';

const product = useProduct();

interface SavedTopic {
  link?: string;
  imageId?: string;
  iconIds: string[];
  note: { html?: string };
}

/** What the topics carry besides their texts, in the order in which they were made. */
async function contents(page: Page) {
  const { topics } = await call<{ topics: SavedTopic[] }>(page, 'coreSaveMapJSON');
  return topics.map(({ link, imageId, iconIds, note }) => ({ link, imageId, iconIds, note: note.html }));
}

const outline = (page: Page) => call<string>(page, 'coreExport', 'txt', 0, 0);

/** Identifier of a built-in picture. */
async function somePicture(page: Page, library: 'getGroupedIcons' | 'getGroupedImages'): Promise<string> {
  const [group] = await call<{ items: { value: string }[] }[]>(page, library);
  return group?.items[0]?.value ?? '';
}

beforeEach(async () => {
  await product.context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await openNewMap(product.page);
});

test('a copied topic keeps its links, icon, picture and note, also in another page', async () => {
  const { page, context } = product;
  const commands = [
    ['changeLinks', 'mailto:ada@example.org;file://notes.txt;http://example.org/a;'],
    ['submitNotes', '<p>Remember</p>'],
    ['changeTopicImage', await somePicture(page, 'getGroupedImages')],
    ['addIcon', await somePicture(page, 'getGroupedIcons')],
  ] as const;
  for (const [name, value] of commands) {
    await call(page, name, value);
    // Otherwise the next command would be ignored while pictures are still fading in.
    await call(page, 'render');
  }
  await page.keyboard.press('Control+C');
  await call(page, 'addFloating');
  await page.keyboard.press('Control+V');
  const [original, , copy, ...others] = await contents(page);
  expect(others).toEqual([]);
  expect(original).toMatchObject({ link: commands[0][1], note: commands[1][1], imageId: commands[2][1] });
  expect(original?.iconIds).toHaveLength(1);
  expect(copy).toEqual(original);

  const other = await context.newPage();
  await openNewMap(other, 'Other');
  await other.keyboard.press('Control+V');
  expect((await contents(other))[1]).toEqual(original);
});

test("the browser's own menu copies and pastes topics as the keys do", async () => {
  const { page, context } = product;
  const session = await context.newCDPSession(page);
  const choose = (entry: string) =>
    session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [entry] });
  await page.evaluate(() => navigator.clipboard.writeText('First\n\tSecond'));
  await choose('paste');
  expect(await outline(page)).toBe('Plan\r\n\tFirst\r\n\t\tSecond\r\n');
  await choose('copy');
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('Plan\r\n\tFirst\r\n\t\tSecond');
});

test('an outline goes in and out as text, each paste and cut as one step', async () => {
  const { page } = product;
  const paste = async (text: string) => {
    await page.evaluate((copied) => navigator.clipboard.writeText(copied), text);
    await page.keyboard.press('Control+V');
  };
  const [empty, full] = ['Plan\r\n', 'Plan\r\n\tPlan\r\n\t\tFirst\r\n\t\tSecond\r\n'];
  await paste('Plan\n\tFirst\n\tSecond');
  expect(await outline(page)).toBe(full);
  await page.keyboard.press('Control+C');
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(full.trim());
  await call(page, 'undo');
  await call(page, 'render');
  expect(await outline(page)).toBe(empty);
  await call(page, 'redo');
  await call(page, 'render');
  expect(await outline(page)).toBe(full);
});

test('other programs get copied topics as a list, one alone as its text, and nothing that is not seen', async () => {
  const { page, context } = product;
  const mail = await context.newPage();
  await mail.goto('/UserSpace/Index');
  const arrived = async () => {
    await page.bringToFront();
    await page.keyboard.press('Control+C');
    await mail.bringToFront();
    await mail.setContent('<div contenteditable></div>');
    await mail.focus('div');
    await mail.keyboard.press('Control+V');
    return mail.innerHTML('div');
  };
  await page.evaluate((text) => navigator.clipboard.writeText(text), 'a <b> & "c" ?>\n\tB\n\t\tC\nD');
  await page.keyboard.press('Control+V');
  await call(page, 'submitNotes', '<p>Secret</p>');
  const branch = '<li>a &lt;b&gt; &amp; "c" ?&gt;<ul><li>B<ul><li>C</li></ul></li></ul></li>';
  expect(await arrived()).toBe(`<ul><li>Plan<ul>${branch}<li>D</li></ul></li></ul>`);
  await call(page, 'addTopic');
  expect(await arrived()).toBe('Main Topic');
});

test('a list of a web page keeps its levels and links, from wherever it is copied', async () => {
  const { page, context } = product;
  const web = await context.newPage();
  await web.goto('/UserSpace/Index');
  await web.setContent(
    '<ul><li>Bags<ul><li>Shoes <b>x</b><ul><li>Laces</ul><li><img alt="Big" src="/favicon.ico"> Tent</ul><li>Get <a href="/Food">Food</a></ul><p>Bye',
  );
  for (const [from, lines] of [
    ['ul', 'Bags\r\n\t\tShoes x\r\n\t\t\tLaces\r\n\t\tBig Tent\r\n\tGet Food\r\n\tBye'],
    ['ul ul', 'Shoes x\r\n\t\tLaces\r\n\tBig Tent\r\n\tGet Food\r\n\tBye'],
  ] as const) {
    await web.bringToFront();
    await web.evaluate((list) => {
      const start = document.querySelector(list) ?? document.body;
      getSelection()?.setBaseAndExtent(start, 0, document.body, document.body.childNodes.length);
    }, from);
    await web.keyboard.press('Control+C');
    await page.bringToFront();
    await page.keyboard.press('Control+V');
    expect(await outline(page)).toBe(`Plan\r\n\t${lines}\r\n`);
    const links = (await contents(page)).flatMap(({ link }) => link ?? []);
    expect(links).toEqual([`${product.service.address}/Food`]);
    await call(page, 'undo');
    await call(page, 'render');
  }
});
