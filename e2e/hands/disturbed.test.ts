/** One person writes by mouse and keys, and is in the middle of a word whenever another one does something. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { gameSeeds, SeededRandom } from '../../src/history/testing/draw.ts';
import { mapOf } from '../../src/model/live/testing/outline.ts';
import { mapSchema } from '../../src/model/records/mapDocument.ts';
import { toJson } from '../../src/model/records/schema.ts';
import { idOf } from '../../src/model/records/testing/fullMap.ts';
import { call, waitUntilReady } from '../testing/editor.ts';
import { useProduct } from '../testing/service.ts';

const product = useProduct();

const seeds = gameSeeds(0, 1);

/**
 * The topics that both people draw from. C is not among them, since `nameLine` and `move` need it
 * as their second place.
 */
const NAMES = ['A', 'A1', 'B', 'B1'];
const ROUNDS = 8;

const select = (page: Page, name: string) => call(page, 'function', 'selectItemByID', idOf(name));

interface Tool {
  open(page: Page): Promise<unknown>;
  /** Where the typed letters have to appear. */
  readonly field: string;
  readonly end: string;
}

const TOOLS: readonly Tool[] = [
  // The first letter opens the text box, and replaces the old text.
  { open: async () => {}, field: '#userInput', end: 'Enter' },
  { open: (page) => page.click('#icon_link'), field: '#links_container input:focus', end: 'Escape' },
  {
    async open(page) {
      await page.click('#icon_notes');
      await page.waitForSelector('.jodit-wysiwyg:focus');
      // In a new line below the note's text.
      await page.keyboard.press('Enter');
    },
    field: '.jodit-wysiwyg',
    end: 'Escape',
  },
];

type Act = (page: Page, word: string, name: string) => Promise<unknown>;

/**
 * An earlier round may have deleted the topic. The act is then left out, as it would otherwise hit
 * whatever is still selected.
 */
const onTopic =
  (act: Act): Act =>
  async (page, word, name) => {
    const { ok } = (await select(page, name)) as { ok: number };
    if (ok === 1) await act(page, word, name);
  };

/** What the other person does, on the same topic or another one. */
const ACTS: Readonly<Record<string, Act>> = {
  write: onTopic((page, word) => call(page, 'changeText', word)),
  addNote: onTopic((page, word) => call(page, 'submitNotes', `<p>${word}</p>`)),
  addTopic: onTopic(async (page, word) => {
    await call(page, 'addTopic');
    await call(page, 'changeText', word);
  }),
  nameLine: onTopic(async (page, word) => {
    await call(page, 'addRelationship');
    await select(page, 'C');
    await call(page, 'changeText', word);
  }),
  delete: onTopic((page) => call(page, 'deleteSelected')),
  move: onTopic(async (page) => {
    await call(page, 'cutSelected');
    await select(page, 'C');
    await call(page, 'pasteSelected');
  }),
  fold: onTopic((page) => page.keyboard.press('Space')),
  undo: (page) => call(page, 'undo'),
  // Makes a number from the word, so that each round asks for another style: `ben12` has 5 letters
  // and ends in 12, which gives 17.
  style: (page, word) => call(page, 'changeMapStyle', String(word.length + Number(word.slice(3)))),
  save: (page) => page.keyboard.press('Control+S'),
  async reload(page) {
    await page.reload();
    await waitUntilReady(page);
  },
};

/**
 * Finds finished words only: the `ada` that is typed before its number arrives does not count.
 */
const wordsIn = (text: string) => new Set(text.match(/\b(ada|ben)\d+\b/g));
/**
 * Searches the whole saved map as text, so a word counts wherever it stands: in a topic, a note, a
 * link or a relationship.
 */
const wordsOn = async (page: Page) => wordsIn(JSON.stringify(await call(page, 'coreSaveMapJSON')));

/**
 * Opens the map in a browser context of its own, so that the two people share no page state or
 * storage. That context is closed along with the test's own one.
 */
async function join(key: string): Promise<Page> {
  const context = await product.context.browser()?.newContext({ baseURL: product.service.address });
  if (!context) throw new Error('The page belongs to no browser');
  product.context.once('close', () => void context.close());
  const page = await context.newPage();
  await page.goto(`/UserSpace/Open/${key}`);
  await waitUntilReady(page);
  return page;
}

test.each(seeds)(
  'whoever writes finds the next letter where it belongs, whatever somebody else does: seed %i',
  async (seed) => {
    // The seed fixes what is drawn, but not how the two pages overlap in time.
    const draw = new SeededRandom(seed);
    const data = toJson(mapSchema, mapOf('C\n  A\n    A1\n  B\n    B1', { name: 'Plan' }));
    const reply = await product.page.request.post('/Editor/FirstSave?close=true', { data });
    const { mapKey } = await reply.json();
    const [ada, ben] = [await join(mapKey), await join(mapKey)];
    const typed: string[] = [];
    const story: string[] = [];
    /** Words that somebody has removed after seeing them. */
    const known = new Set<string>();
    // Starts at 10 so that all numbers have two digits. Counted from 1, `ada1` would also be found
    // within `ada10`.
    for (let round = 10; round < 10 + ROUNDS; round++) {
      const [tool, name, act] = [draw.oneOf(TOOLS), draw.oneOf(NAMES), draw.oneOf(Object.keys(ACTS))];
      // Skips the round when nothing could be drawn, or when Ada's topic has gone from her map.
      if (!tool || !name || !act || ((await select(ada, name)) as { ok: number }).ok !== 1) continue;
      // Leans towards Ada's own topic, where the two are most likely to get in each other's way.
      const where = draw.below(2) ? name : (draw.oneOf(NAMES) ?? name);
      const what = `ada${round} in ${tool.field} of ${name}, ben: ${act} ${where}`;
      story.push(what);
      const { text: old } = await call<{ text: string }>(ada, 'function', 'getSelectedTopicText', '');
      // The text box replaces the old text, so Ada has seen the words that vanish there. The other
      // tools add to what is there.
      if (tool.end === 'Enter') for (const word of wordsIn(old)) known.add(word);
      await tool.open(ada);
      await ada.keyboard.type('ada');
      // Compares Ben's map before and after his act. A word that vanishes in between was in front
      // of him, so its loss is no fault of the editor.
      const before = await wordsOn(ben);
      await ACTS[act]?.(ben, `ben${round}`, where);
      const after = await wordsOn(ben);
      for (const word of before) if (!after.has(word)) known.add(word);
      // Ben's change may reach Ada before, between or after her last letters, depending on this
      // pause.
      await ada.waitForTimeout(draw.below(400));
      await ada.keyboard.type(String(round));
      const field = ada.locator(tool.field);
      const text = await field.evaluate((box) =>
        box instanceof HTMLElement && 'value' in box ? String(box.value) : (box.textContent ?? ''),
      );
      expect(text, what).toContain(`ada${round}`);
      await ada.keyboard.press(tool.end);
      // Ben's word is expected later only if his act has really put it on his map; folding or
      // undoing, for example, writes none.
      typed.push(`ada${round}`, ...[...after].filter((word) => word === `ben${round}`));
    }
    const missing = async () => {
      const pages = [ada, ben];
      const maps = await Promise.all(pages.map(wordsOn));
      const told = wordsIn((await Promise.all(pages.map((page) => page.locator('body').innerText()))).join());
      // A word is missing if it is not on both maps, no page tells of it, and nobody removed it
      // knowingly.
      return typed.filter(
        (word) => !maps.every((words) => words.has(word)) && !told.has(word) && !known.has(word),
      );
    };
    // Polls, because the two maps need time to become equal. The message lists all rounds played,
    // to retrace a failure.
    await expect.poll(missing, { message: story.join('; ') }).toEqual([]);
  },
);
