/** The editor for people who use a screen reader, or have no pointer. */
import { expect, test } from 'vitest';
import { accessibilityFaults } from './testing/accessibility.ts';
import { call, openNewMap, topicTexts } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

/** Clicks that open a panel or dialog, which is checked when its last part is there. */
const STATES = [
  [['#icon_hamburger', '#hamb_export'], '#hamb_exports_panel'],
  [['#icon_hamburger', '#hamb_keys'], '#keys_panel'],
  [['#icon_submenu_topic'], '#topic_panel'],
  [['#icon_topic_shapes', '#topic_fill_color button'], '.color-area > *'],
  [['#icon_library', '#topic_li2'], '#topic_icon_library_container [title]'],
  [['#icon_notes'], '.jodit-wysiwyg'],
  [['#icon_link'], '#link_panel'],
  [['#icon_font'], '#font_panel'],
  [['#social_share'], '#overlay-shareFrame'],
  [['#icon_presentation', '#icon_speaker'], '#speech_panel'],
  [['#icon_presentation', '#icon_2d_presentation'], '#menu_presentation_2d'],
] as const;

test('the pages have no faults of accessibility in their main states', async () => {
  const { page } = product;
  // Colours that fade in are too pale at first.
  const expectNone = (state: string) =>
    expect.poll(() => accessibilityFaults(page), { message: state }).toEqual([]);
  await openNewMap(page, 'Garden');
  await expectNone('map');
  for (const [presses, lastPart] of STATES) {
    for (const press of presses) await page.click(press);
    await page.waitForSelector(lastPart);
    await expectNone(presses.join());
    for (const _ of presses) await page.keyboard.press('Escape');
    // Escape may also have deselected the topic.
    await page.keyboard.press('ArrowUp');
  }
  await page.goto('/UserSpace/Index');
  await expectNone('list');
});

/** Waits until a screen reader gets this text as the last one. Call it before the keys, since the text is soon removed. */
const said = (text: string) =>
  product.page.waitForFunction((end) => document.querySelector('#spoken')?.textContent?.endsWith(end), text);

test('a map is made by keys alone, and a screen reader is told of each step', async () => {
  const { page } = product;
  await openNewMap(page, 'Garden');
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
    ['Control+S', 'Saved'],
  ] as const;
  for (const [keys, words] of steps) {
    const isSaid = said(words);
    for (const key of keys.split(' ')) await page.keyboard.press(key);
    await isSaid;
  }
  expect((await topicTexts(page)).slice(1)).toEqual(['Soils', 'Seeds']);
  expect(await page.getByRole('tree').ariaSnapshot()).toContain('treeitem "Seeds" [level=2]');
});

test('icons and pictures are chosen by what they show, and resized by keys', async () => {
  const { page } = product;
  await openNewMap(page, 'Garden');
  await page.keyboard.press('Tab');
  await page.press('#icon_library', 'Enter');
  // The panel may still load, and its tabs cannot have the keyboard before they are seen.
  await page.press('#topic_li2:visible', 'Enter');
  const isSaid = said('Main Topic, under Garden, 1 of 1, yellow flag');
  await page.press('[title="yellow flag"]', 'Enter');
  await isSaid;
  await page.press('#topic_li1', 'Enter');
  await page.press('[title="Chemistry"]', 'Enter');
  for (const key of ['Escape', 'Escape']) await page.keyboard.press(key);
  // Keys can change the picture's size only when it has loaded.
  const begin = async () => {
    await page.keyboard.press('Shift+F2');
    return page.textContent('#next_step');
  };
  await expect.poll(begin).toContain('arrow keys');
  for (const key of ['ArrowRight', 'Enter']) await page.keyboard.press(key);
  const { topics } = await call<{ topics: { imageSize?: string }[] }>(page, 'coreSaveMapJSON');
  expect(topics[1]?.imageSize).toBe('110,110');
});

test('Tab leads through the panels: past long lists, and to what has just appeared', async () => {
  const { page } = product;
  await openNewMap(page, 'Garden');
  await page.keyboard.press('Tab');
  const focused = (name: string) =>
    page.waitForFunction((expected) => {
      const { activeElement: element } = document;
      return (element?.ariaLabel ?? element?.textContent) === expected;
    }, name);
  const ways = [
    ['#icon_topic_shapes', 'Rounded rectangle', 'Tab', 'Fill Color'],
    ['#icon_link', 'New link', 'a Tab', 'Open'],
    ['#icon_notes', 'Note', 'F6', 'Insert format block'],
  ] as const;
  for (const [tool, from, keys, to] of ways) {
    await page.press(tool, 'Enter');
    await focused(from);
    for (const key of keys.split(' ')) await page.keyboard.press(key);
    await focused(to);
    await page.keyboard.press('Escape');
  }
});

/** Presses these keys one after the other, wherever the focus is. */
const press = async (keys: string) => {
  for (const key of keys.split(' ')) await product.page.keyboard.press(key);
};

const goToTool = async (id: string) => {
  const focused = () => product.page.evaluate(() => document.activeElement?.id);
  while ((await focused()) !== id) await press('Tab');
};

test('undo and redo are pressed again and again, and then Escape leads to the map and to its own tools', async () => {
  const { page } = product;
  await openNewMap(page, 'Garden');
  await press('Tab S o i l Enter Enter S e e d s Enter F6 F6');
  await goToTool('undo');
  // Four steps: one press too many does nothing.
  await press('Enter Enter Enter Enter Enter');
  expect(await topicTexts(page)).toEqual(['Garden']);
  await goToTool('redo');
  await press('Enter Enter Enter Enter Enter');
  expect(await topicTexts(page)).toEqual(['Garden', 'Soil', 'Seeds']);

  // The tool for floating topics shows as long as nothing is selected, and the new topic gets the keyboard.
  await press('Escape Escape F6');
  await goToTool('icon_floating');
  await press('Enter R a i n Enter');
  expect(await topicTexts(page)).toContain('Rain');
});

test('a button that disappears when it is pressed leaves the focus in its panel, from which letters get to the map', async () => {
  const { page } = product;
  await openNewMap(page, 'Garden');
  await press('Tab F6');
  await goToTool('icon_library');
  await press('Enter');
  await page.press('[title="Chemistry"]', 'Enter');
  await page.press('#btnRemoveTopicImage:visible', 'Enter');
  await press('Enter Enter Tab S o i l Enter');
  const { topics } = await call<{ topics: { text?: string; imageId?: string }[] }>(page, 'coreSaveMapJSON');
  expect(topics.slice(1)).toMatchObject([{ text: 'Soil' }]);
  expect(topics[1]?.imageId).toBeUndefined();
});
