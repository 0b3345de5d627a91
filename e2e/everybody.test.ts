// The editor for people who don't see it, or have no pointer.
import { expect, test } from 'vitest';
import { openNewMap, topicTexts } from './testing/editor.ts';
import { hindrances } from './testing/hindrances.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

/** Presses that lead from one state of the page to the next, each checked. */
const STATES = [
  ['#icon_hamburger', '#hamb_export'],
  ['#icon_hamburger', '#hamb_keys'],
  ['#icon_submenu_topic'],
  ['#icon_topic_shapes', '#topic_fill_color button'],
  ['#icon_library', '#topic_li2'],
  ['#icon_notes'],
  ['#icon_link'],
  ['#icon_font'],
  ['#social_share'],
  ['#icon_presentation', '#icon_speaker'],
  ['#icon_2d_presentation'],
];

test('nothing on the main states of the pages keeps a screen reader out', async () => {
  const { page } = product;
  await openNewMap(page, 'Garden');
  const found: Record<string, string[]> = { map: await hindrances(page) };
  for (const presses of STATES) {
    for (const press of presses) await page.click(press);
    // Colours that fade in are too pale at first.
    await page.waitForTimeout(300);
    found[presses.join()] = await hindrances(page);
    for (const _ of presses) await page.keyboard.press('Escape');
  }
  await page.goto('/UserSpace/Index');
  found.list = await hindrances(page);
  expect(Object.entries(found).filter(([, problems]) => problems.length > 0)).toEqual([]);
});

test('a map is made by keys alone, and each step is told', async () => {
  const { page } = product;
  await openNewMap(page, 'Garden');
  const said = (text: string) =>
    page.waitForFunction((end) => document.querySelector('#spoken')?.textContent?.endsWith(end), text);
  const steps = [
    ['Tab', 'Main Topic, under Garden, 1 of 1'],
    ['S o i l Enter', 'Soil, under Garden, 1 of 1'],
    ['F2 s Enter', 'Soils, under Garden, 1 of 1'],
    ['Enter', 'Main Topic, under Garden, 2 of 2'],
    ['S e e d s Enter', 'Seeds, under Garden, 2 of 2'],
    ['ArrowUp', 'Soils, under Garden, 1 of 2'],
    ['Shift+ArrowDown', '2 selected, the last one: Seeds, under Garden, 2 of 2'],
    ['Control+Shift+B', 'Boundary around Soils, Seeds'],
    ['ArrowLeft', 'Garden, central topic'],
    ['Space', 'Garden, central topic, folded'],
    ['Space', 'Garden, central topic'],
    ['Delete', 'Deleted, 3 topics, 1 boundary. Nothing selected'],
    ['Control+Z', 'Restored, 3 topics, 1 boundary'],
  ] as const;
  for (const [keys, words] of steps) {
    for (const key of keys.split(' ')) await page.keyboard.press(key);
    await said(words);
  }
  expect((await topicTexts(page)).slice(1)).toEqual(['Soils', 'Seeds']);
  expect(await page.getByRole('tree').ariaSnapshot()).toContain('treeitem "Seeds" [level=2]');
});
