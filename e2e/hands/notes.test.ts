/*
 * Writes notes in the rich text panel by keys, clipboard, tools and composed input, and checks
 * what reaches the map. A test usually selects a topic, opens its panel, types, and then reads the
 * note from the saved map. Where two people are needed, `openTogether` shows the same map on a
 * second page. Some tests look at the panel alone: its colours, its edges and how far it has
 * scrolled. A note is stored with a delay while it is written, which is why several checks poll.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { idOf } from '../../src/model/records/testing/fullMap.ts';
import { call, openNewMap, topicTexts, waitUntilReady } from '../testing/editor.ts';
import { useProduct } from '../testing/service.ts';
import { MapOnPage } from './mapOnPage.ts';

const product = useProduct();

/**
 * Waits for the editor itself, not just for the panel, so that what a test types next goes into
 * the note's real text.
 */
async function openNoteOf(page: Page, name: string): Promise<void> {
  await call(page, 'function', 'selectItemByID', idOf(name));
  await page.click('#icon_notes');
  await page.waitForSelector('.jodit-wysiwyg');
}

/** Puts a picture on the clipboard, as a screenshot does. */
const copyPicture = (page: Page) =>
  page.evaluate(async () => {
    // The picture is drawn on the page, so no file is needed. `convertToBlob` makes a PNG unless
    // told otherwise, which fits the type named below.
    const canvas = new OffscreenCanvas(40, 30);
    canvas.getContext('2d')?.fillRect(0, 0, 40, 30);
    const picture = await canvas.convertToBlob();
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })]);
  });

test('a pasted picture is kept by the service, and the note names it by its identifier', async () => {
  const { page, context } = product;
  // Without these rights the browser would refuse the clipboard, or ask a question that nobody
  // answers here.
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const map = await MapOnPage.open(page, 'C\n  A');
  await openNoteOf(page, 'A');
  await page.keyboard.type('Look: here');
  await copyPicture(page);
  // Selects the word `here`, so that the picture replaces it. The expected text therefore goes
  // from `Look:` to the picture at once.
  await page.keyboard.press('Control+Shift+ArrowLeft');
  await page.keyboard.press('Control+V');
  await page.keyboard.type('a house');
  const picture = page.locator('.jodit-wysiwyg img');
  await picture.waitFor();
  // A natural width of 40 tells that the picture has really loaded, and the equal width on the
  // page that it was not scaled.
  const sizes = ({ naturalWidth, width }: HTMLImageElement) => [naturalWidth, width];
  await expect.poll(() => picture.evaluate(sizes)).toEqual([40, 40]);
  // The note is stored now and then while it is written, maybe before the service has the picture.
  const note = async () => (await map.topic('A')).note?.html;
  // The source has to be 36 hexadecimal digits and hyphens, which neither a data URL nor an
  // address would match. The blank before the picture may be stored in either form.
  await expect.poll(note).toMatch(/Look:(&nbsp;| )<img src="[\da-f-]{36}"[^>]*>a house/);
});

test('a note belongs to the topic that it was opened for, whatever is selected by then', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, 'C\n  A\n  B');
  await openNoteOf(page, 'A');
  await page.keyboard.type('Mine');
  // The panel still belongs to A. Its text has to be in A's note as soon as B is selected, and
  // none of it in B's.
  await call(page, 'function', 'selectItemByID', idOf('B'));
  expect((await map.topic('A')).note?.html).toBe('<html><body><p>Mine</p></body></html>');
  expect((await map.topic('B')).note?.html).toBeFalsy();
  await call(page, 'undo');
  expect((await map.topic('A')).note?.html).toBeFalsy();
});

test('a note is with the map soon after each word, and one undo takes back all of it', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, 'C\n  A');
  await openNoteOf(page, 'A');
  // A topic without a note yields null, which `toContain` could not search.
  const html = async () => (await call<string | null>(page, 'getValueForNotes')) ?? '';
  // Waiting for each word makes sure that the note is stored several times over. Only then does
  // the single undo below prove that these stores count as one step.
  for (const word of ['first', 'second', 'third']) {
    await page.keyboard.type(` a ${word} thing to remember`);
    // The note gets into the map without a save.
    await expect.poll(html, { timeout: 20_000 }).toContain(word);
  }
  await page.keyboard.press('Control+A');
  // Bold changes no letter, but has to be stored like a change of the text.
  await page.keyboard.press('Control+B');
  await expect.poll(html, { timeout: 20_000 }).toContain('<strong>');
  await page.click('#notes_close');
  await call(page, 'undo');
  expect((await map.topic('A')).note?.html).toBeFalsy();
  await call(page, 'redo');
  expect((await map.topic('A')).note?.html).toContain('third');
});

test('what was just written in a note, and taken out by mistake, comes back by undo when its panel has closed', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, 'C\n  A');
  await openNoteOf(page, 'A');
  const html = async () => (await map.topic('A')).note?.html ?? '';
  await page.keyboard.type('What took an hour to write');
  await page.keyboard.press('Enter');
  await page.keyboard.type('and one more thought about it');
  await expect.poll(html, { timeout: 20_000 }).toContain('thought');
  // Selects the second line only. Its removal has to be stored before the rest is deleted, so that
  // there are two states to go back to.
  await page.keyboard.press('Shift+Home');
  await page.keyboard.press('Delete');
  await expect.poll(html, { timeout: 20_000 }).not.toContain('thought');
  await page.keyboard.press('Control+A');
  await page.keyboard.press('Delete');
  await page.click('#notes_close');
  expect(await html()).toBe('');
  // The first undo brings back the line that was deleted last, and the second one the thought that
  // was deleted before it. Deleting is thus not merged with the writing, unlike words that follow
  // each other.
  await call(page, 'undo');
  expect(await html()).toContain('an hour');
  await call(page, 'undo');
  expect(await html()).toContain('thought');
});

test('tools cut a text and paste it', async () => {
  const { page, context } = product;
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await MapOnPage.open(page, 'C\n  A');
  await openNoteOf(page, 'A');
  await page.keyboard.type('One');
  const press = (tool: string) => page.click(`.jodit-toolbar-button_${tool} button`);
  const text = () => page.locator('.jodit-wysiwyg').textContent();
  await press('selectall');
  await press('cut');
  // Polls here and after pasting, as the tools may need a moment for the clipboard.
  await expect.poll(text).toBe('');
  await press('paste');
  await expect.poll(text).toContain('One');
});

/** Two people have the same new map open. */
async function openTogether(): Promise<{ page: Page; other: Page }> {
  const { page, context } = product;
  await openNewMap(page);
  // The map is saved first, because the second page opens it by the address that the first one has
  // then.
  await call(page, 'webSaveMap', 'false');
  await waitUntilReady(page);
  // This page shares the browser context with the first one, and with it the cookies and the
  // clipboard rights.
  const other = await context.newPage();
  await other.goto(page.url());
  await waitUntilReady(other);
  return { page, other };
}

test('an open note shows what others write there, and keeps its topic from being taken away', async () => {
  const { page, other } = await openTogether();
  const texts = () => page.locator('.jodit-wysiwyg').innerText();

  await call(other, 'function', 'selectCentralTopic', 'false');
  await call(other, 'addTopic');
  const id = await call(other, 'getLastSelectedTopicID');
  const select = () => call<{ ok: number }>(page, 'function', 'selectItemByID', id);
  // Tries to select the topic until that works, since it takes a while to arrive from the other
  // page.
  await expect.poll(async () => (await select()).ok).toBe(1);
  await page.click('#icon_notes');
  await page.waitForSelector('.jodit-wysiwyg');
  await call(other, 'submitNotes', '<p>Ours</p>');
  await expect.poll(texts).toContain('Ours');

  // Takes back first the note and then the topic itself, while the first page has that note open.
  await call(other, 'undo');
  await call(other, 'undo');
  await page.keyboard.type('Mine');
  await page.click('#notes_close');
  // Two topics are left, the central one and the one with the open note. The words written there
  // have kept or restored it on the other page too.
  await expect.poll(() => topicTexts(other)).toHaveLength(2);
});

test('whoever takes back words of a closed note is told whose they were, as the map looks the same, and nobody else is', async () => {
  const { page, other } = await openTogether();
  for (const each of [page, other]) await call(each, 'function', 'selectCentralTopic', 'false');
  const [before, after] = ['<p>One</p>', '<p>One</p><p>Two</p>'];
  // Each state has to arrive at the other page before the next step. Otherwise the empty list of
  // news at the end could just mean that nothing had come yet.
  const isAtOther = (note: string) => expect.poll(() => call(other, 'getValueForNotes')).toBe(note);
  const news = (of: Page) => of.locator('#map_news p').allTextContents();
  // Two separate steps, so that the undo takes back `Two` and leaves `One`.
  for (const note of [before, after]) await call(page, 'submitNotes', note);
  await isAtOther(after);
  await call(page, 'undo');
  expect(await news(page)).toEqual(['Undone in the notes of “Plan”']);
  await isAtOther(before);
  await call(page, 'redo');
  expect(await news(page)).toEqual(['Redone in the notes of “Plan”']);
  await isAtOther(after);
  expect(await news(other)).toEqual([]);
});

test('the word on the button that changes a link keeps off its edges', async () => {
  const { page } = product;
  await MapOnPage.open(page, 'C\n  A');
  await call(page, 'function', 'selectItemByID', idOf('A'));
  await call(page, 'submitNotes', '<p><a href="http://a.example">This</a></p>');
  await openNoteOf(page, 'A');
  await page.click('.jodit-wysiwyg a');
  await page.keyboard.press('Control+K');
  const button = page.getByText('Update', { exact: true });
  expect(await button.evaluate((element) => getComputedStyle(element).paddingLeft)).toBe('8px');
});

test('a pressed tool is marked, and a field of a form shows that it has the focus', async () => {
  const { page } = product;
  await MapOnPage.open(page, 'C\n  A');
  await openNoteOf(page, 'A');
  await page.keyboard.press('Control+B');
  const tool = page.locator('.jodit-toolbar-button_bold button');
  const background = () => tool.evaluate((element) => getComputedStyle(element).backgroundColor);
  // This is how the browser reports a background that is fully transparent, hence a tool without
  // any mark.
  await expect.poll(background).not.toBe('rgba(0, 0, 0, 0)');
  await page.keyboard.press('Control+K');
  const field = page.locator('.jodit-popup input:focus');
  expect(await field.evaluate((element) => getComputedStyle(element).outline)).toContain('solid 2px');
});

test('in high contrast, one sees which colours the notes offer, and which tab they are on', async () => {
  const { page } = product;
  // With forced colours the browser replaces the page's own ones. A colour field that does not opt
  // out would lose the very colour it offers.
  await page.emulateMedia({ forcedColors: 'active' });
  await openNewMap(page);
  await page.click('#icon_notes');
  await page.click('.jodit-toolbar-button_brush .jodit-toolbar-button__trigger');
  const red = page.locator('[data-color="#FF0000"]').first();
  expect(await red.evaluate((color) => getComputedStyle(color).backgroundColor)).toBe('rgb(255, 0, 0)');
  const tab = page.getByRole('tab').getByText('Text');
  // Reads both colours in one go, so that they belong to the same moment.
  const [color, background] = await tab.evaluate((element) => {
    const { color, backgroundColor } = getComputedStyle(element);
    return [color, backgroundColor];
  });
  expect(color).not.toBe(background);
});

test.each(['Control+V', 'Control+Shift+V'])('%s brings a text as it is', async (keys) => {
  const { page, context } = product;
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const map = await MapOnPage.open(page, 'C\n  A');
  await openNoteOf(page, 'A');
  // Holds what pasting could spoil: two blanks at the start of a line, something that looks like a
  // tag, and a line break at the end.
  await page.evaluate(() => navigator.clipboard.writeText('cat page\n  <div>code</div>\n'));
  await page.keyboard.press(keys);
  // HTML would merge the two blanks, so one becomes `&nbsp;`. The tag stays visible as text, and
  // the last line break leaves no empty line.
  const text = 'cat page<br>&nbsp; &lt;div&gt;code&lt;/div&gt;';
  expect((await map.topic('A')).note?.html).toBe(`<html><body><p>${text}</p></body></html>`);
});

test('one sees where one goes on writing after a long text was pasted', async () => {
  const { page, context } = product;
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await MapOnPage.open(page, 'C\n  A');
  await openNoteOf(page, 'A');
  await page.evaluate(() => navigator.clipboard.writeText('line\n'.repeat(90)));
  await page.keyboard.press('Control+V');
  const bottom = async (selector: string) => {
    const box = await page.locator(selector).boundingBox();
    // An element without a box gives NaN, which is not less than anything, so the check fails
    // instead of passing by chance.
    return box ? box.y + box.height : Number.NaN;
  };
  // The end of the text is less than half a line below the edge.
  expect((await bottom('.jodit-wysiwyg p')) - (await bottom('.jodit-wysiwyg'))).toBeLessThan(9);
});

test.each(['Tab', 'ArrowDown'])('%s shows the row of a table that it leads to', async (key) => {
  const { page } = product;
  await MapOnPage.open(page, 'C\n  A');
  await call(page, 'function', 'selectItemByID', idOf('A'));
  await call(page, 'submitNotes', `<table><tbody>${'<tr><td>1</td></tr>'.repeat(40)}</tbody></table>`);
  await openNoteOf(page, 'A');
  await page.locator('.jodit-wysiwyg td').first().click();
  // The caret starts in row 1, and 29 presses lead to row 30. Each row has a single cell, so Tab
  // also goes one row down.
  for (let row = 1; row < 30; row++) await page.keyboard.press(key);
  const bottom = (selector: string) =>
    page.locator(selector).evaluate((element) => element.getBoundingClientRect().bottom);
  // Positive as long as the lower edge of row 30 is hidden below the visible part. Less than one
  // pixel is allowed for rounding.
  const distance = async () => (await bottom('tr:nth-child(30)')) - (await bottom('.jodit-wysiwyg'));
  await expect.poll(distance).toBeLessThan(1);
});

test('a page that is hidden hands in the note at once, also when others have written in it', async () => {
  const { page, other } = await openTogether();
  const note = () => call<string>(other, 'getValueForNotes');
  for (const each of [page, other]) await call(each, 'function', 'selectCentralTopic', 'false');
  await page.click('#icon_notes');
  await page.waitForSelector('.jodit-wysiwyg');
  // As on a busy page, which may draw nothing between their words and its own.
  await page.evaluate(async () => {
    // Keeps the real function for one last use. It has to be bound, since the browser refuses it
    // without its window. From the next line on, requested frames are never drawn.
    const nextFrame = window.requestAnimationFrame.bind(window);
    window.requestAnimationFrame = () => 0;
    // What was requested before is still drawn.
    await new Promise(nextFrame);
  });
  await call(other, 'submitNotes', '<html><body><p>Theirs</p></body></html>');
  // Their words are in this page's map by now, though its editor has had no frame in which to show
  // them.
  await expect.poll(() => call(page, 'getValueForNotes')).toContain('Theirs');
  await page.keyboard.type('Mine, all of it');
  // Chromium without a window never hides a page, so the test says that it is hidden.
  await page.evaluate(() => {
    // A property on the document itself hides the one it inherits, which could not be set. The
    // event then makes the page look at it.
    Object.defineProperty(document, 'hidden', { value: true });
    document.dispatchEvent(new Event('visibilitychange'));
  });
  // Both texts have to survive, although this editor never showed the other one. The last check
  // proves that: its own text still lacks `Theirs`, so the note was merged and not just copied
  // from the panel.
  await expect.poll(note).toBe('<html><body><p>Mine, all of it</p><p>Theirs</p></body></html>');
  expect(await page.locator('.jodit-wysiwyg').innerText()).not.toContain('Theirs');
});

/** Types as input methods do: the last word stays open, and a new line begins without a key event. */
async function inputMethod(): Promise<(word: string) => Promise<void>> {
  // The session belongs to the test's first page, so the returned function writes there and not on
  // a second page.
  const keyboard = await product.context.newCDPSession(product.page);
  return async (word) => {
    if (word === '\n') {
      // 229 is the key code that browsers report while an input method handles a key. The line
      // break itself comes from the command, not from the key.
      const key = { type: 'rawKeyDown', key: 'Unidentified', windowsVirtualKeyCode: 229 } as const;
      await keyboard.send('Input.dispatchKeyEvent', { ...key, commands: ['InsertNewline'] });
      return;
    }
    // Sends the word as it grows, with the caret at its end: `day` goes out as `d`, `da` and
    // `day`. Nothing commits it, so it is still open when the next step comes.
    for (let end = 1; end <= word.length; end++) {
      const caret = { selectionStart: end, selectionEnd: end };
      await keyboard.send('Input.imeSetComposition', { text: word.slice(0, end), ...caret });
    }
  };
}

test('no tool and no key takes away the word that an input method is still writing', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, 'C\n  A');
  await call(page, 'function', 'selectItemByID', idOf('A'));
  await call(page, 'submitNotes', '<ul><li>Sun</li></ul>');
  await openNoteOf(page, 'A');
  const compose = await inputMethod();
  await page.keyboard.press('Tab');
  await compose('day');
  // The first Enter comes while `day` is still being composed. The second one leads out of the
  // list, which is why `one` stands in a paragraph and no empty item remains.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await compose('one');
  await compose('\n');
  await compose('plain');
  // The tool is pressed while `plain` is open. That word has to stay as it is, and only what
  // follows becomes bold.
  await page.click('.jodit-toolbar-button_bold button');
  await compose('bold');
  await page.click('#notes_close');
  const text = '<ul><li>Sunday</li></ul><p>one</p><p>plain<strong>bold</strong></p>';
  expect((await map.topic('A')).note?.html).toBe(`<html><body>${text}</body></html>`);
});

test('an input method writes below the table that ends a note', async () => {
  const { page } = product;
  const map = await MapOnPage.open(page, 'C\n  A');
  await call(page, 'function', 'selectItemByID', idOf('A'));
  const table = '<table><tbody><tr><td>1</td></tr></tbody></table>';
  await call(page, 'submitNotes', table);
  await openNoteOf(page, 'A');
  const compose = await inputMethod();
  // Goes to the end of a note that has no paragraph behind its table. The word has to get one of
  // its own instead of landing in the cell.
  await page.keyboard.press('Control+End');
  await compose('below');
  await page.click('#notes_close');
  expect((await map.topic('A')).note?.html).toBe(`<html><body>${table}<p>below</p></body></html>`);
});

test('an input method writes its first letter once behind a pasted picture', async () => {
  const { page, context } = product;
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await MapOnPage.open(page, 'C\n  A');
  await openNoteOf(page, 'A');
  await page.keyboard.type('Look: ');
  await copyPicture(page);
  await page.keyboard.press('Control+V');
  await page.locator('.jodit-wysiwyg img').waitFor();
  const compose = await inputMethod();
  await compose('now');
  // Anchored at the end, so that a doubled first letter, as in `nnow`, does not match. The blank
  // may be a non-breaking one, which `\s` includes.
  expect(await page.locator('.jodit-wysiwyg').textContent()).toMatch(/Look:\snow$/);
});

test.each([
  ['comes late', 1],
  ['cannot be loaded', 0],
])('what is written while the editor of notes %s belongs to the note', async (_case, editors) => {
  const { page } = product;
  const map = await MapOnPage.open(page, 'C\n  A');
  // The promise's `resolve` is taken out, so that the test itself decides when the editor's script
  // gets its answer. The empty function only fills the variable until then.
  let bringEditor = () => {};
  const isAwaited = new Promise<void>((resolve) => {
    bringEditor = resolve;
  });
  await page.route(/richText/, async (route) => {
    await isAwaited;
    // The same wait ends in two ways: the script arrives late, or its request fails for good.
    await (editors > 0 ? route.continue() : route.abort());
  });
  // `openNoteOf` can't be used here, as it would wait for an editor that is held back until
  // `bringEditor` is called.
  await call(page, 'function', 'selectItemByID', idOf('A'));
  await page.click('#icon_notes');
  // The arrow keys have no text to move in until the panel has loaded.
  await page.locator('#notes_panel').waitFor();
  await page.keyboard.type('Bring chairs');
  // Three steps back from the end of `Bring chairs` put the caret before `irs`.
  for (let n = 0; n < 3; n++) await page.keyboard.press('ArrowLeft');
  bringEditor();
  await page.waitForSelector(editors > 0 ? '.jodit-wysiwyg' : '#notes_panel .problem');
  // Typed after the editor has come or failed. The letters have to land at the same caret, which
  // gives `chaMPirs`, so both the text and the place in it must outlast the change.
  await page.keyboard.type('MP');
  await page.click('#notes_close');
  const { note, text } = await map.topic('A');
  // The topic's own text is checked too, since keys that miss the note could end up there.
  expect([text, note?.html]).toEqual(['A', '<html><body><p>Bring chaMPirs</p></body></html>']);
});
