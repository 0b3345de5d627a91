import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { byId } from '../dom.ts';
import { click, isOpen } from '../testing/click.ts';
import { type OpenedPage, openPage } from '../testing/openPage.ts';

let { core, ui }: OpenedPage = {} as OpenedPage;
beforeEach(() => {
  ({ core, ui } = openPage());
});

const openPanels = () =>
  [...document.querySelectorAll('.panel')].filter((panel) => isOpen(panel.id)).map((panel) => panel.id);
const marked = (id: string) =>
  [...byId(id).querySelectorAll('[aria-checked=true]')].map((choice) => choice.ariaLabel);

test('every tool has a name and a picture', async () => {
  const bare = () =>
    [...document.querySelectorAll('.tool')]
      .filter((tool) => !tool.ariaLabel || !tool.querySelector('svg'))
      .map((tool) => tool.id);
  // The panels' icons load once the page is idle.
  await expect.poll(bare).toEqual([]);
});

test('the titles of all panels are written alike', () => {
  const titles = [...document.querySelectorAll('.panel :is(h2, h3)')].map((title) =>
    title.textContent.trim(),
  );
  expect(titles.filter((title) => !/^[A-Z]\w+( (a|and|to|[A-Z]\w+))*$/.test(title))).toEqual([]);
});

test('one panel and one list are open at a time, beside their openers', async () => {
  core.select({ topics: 1 });
  await click('icon_topic_shapes');
  expect(byId('topic_shapes_panel').offsetLeft).toBeGreaterThan(byId('menu').offsetWidth);
  expect(byId('icon_topic_shapes').ariaExpanded).toBe('true');

  await click('topic_ln_width');
  expect(openPanels()).toEqual(['topic_shapes_panel', 'lines_width_panel']);
  expect(byId('topic_ln_width').ariaExpanded).toBe('true');

  await click('icon_ties');
  expect(openPanels()).toEqual(['tie_style_panel']);
  expect(byId('topic_ln_width').ariaExpanded).toBe('false');
  await click('icon_ties');
  expect(openPanels()).toEqual([]);
});

test('a press on the map, a new selection and a resize close the panels', async () => {
  for (const close of [
    () => ui.touchDown(false),
    () => core.select({}),
    () => ui.closeAllPanelsColorpickers(false),
  ]) {
    core.select({ topics: 1 });
    await click('icon_font');
    expect(openPanels()).toEqual(['font_panel']);
    close();
    expect(openPanels()).toEqual([]);
  }
});

test('panels open although the host has taken away the controls of others', async () => {
  ({ core } = openPage({
    settings: { textToSpeech: false, imageEdit: false, hideUpload: true, standsAlone: true },
  }));
  core.select({ topics: 1 });
  await click('icon_link');
  expect(isOpen('link_panel')).toBe(true);
});

test('a panel moves up as the keyboard of the screen comes, and back as it goes', async () => {
  core.select({ topics: 1 });
  await click('icon_link');
  const { top } = byId('link_panel').getBoundingClientRect();
  const keyboard = vi.spyOn(visualViewport as VisualViewport, 'height', 'get').mockReturnValue(120);
  visualViewport?.dispatchEvent(new Event('resize'));
  expect(byId('link_panel').getBoundingClientRect().bottom).toBeLessThanOrEqual(120);
  keyboard.mockRestore();
  visualViewport?.dispatchEvent(new Event('resize'));
  expect(byId('link_panel').getBoundingClientRect().top).toBe(top);
});

test('a style panel marks the current shape, also one of its relatives, and sends another one once', async () => {
  core.values.ts = '13';
  core.select({ topics: 1 });
  await click('icon_topic_shapes');
  expect(marked('topic_shape_holder')).toEqual(['Rounded rectangle']);
  core.calls.length = 0;
  await click('topic_shape_holder', '[aria-checked=true]');
  expect(core.calls).toEqual([]);
  await click('topic_shape_holder', '[aria-label=Hexagon]');
  expect(core.calls).toEqual(['changeTopicShape 6']);
  expect(marked('topic_shape_holder')).toEqual(['Hexagon']);
  expect(openPanels()).toEqual(['topic_shapes_panel']);
});

test('several topics all get the value that the last one has already', async () => {
  core.values.imguid = 'img-1';
  core.select({ topics: 2 });
  await click('icon_topic_shapes');
  core.calls.length = 0;
  await click('topic_shape_holder', '[aria-checked=true]');
  await click('icon_font');
  const sizes = byId('combobox_font_size') as HTMLSelectElement;
  expect(sizes.selectedOptions[0]?.text).toBe('14');
  await userEvent.click(sizes);
  // WebKit lists it although it is hidden, and choosing it would change nothing.
  expect(sizes.selectedOptions[0]?.disabled).toBe(true);
  await userEvent.keyboard('{ArrowDown}{Enter}');
  // The next arrow key starts from the value just chosen.
  ui.onBackendEvent('onChangedHistory', { canUndo: true, canRedo: false });
  sizes.focus();
  await userEvent.keyboard('{ArrowDown}');
  await click('icon_library');
  await click('topic_image_library_tab', '.values [aria-checked=true]');
  expect(core.calls.filter((call) => call.startsWith('change'))).toEqual([
    'changeTopicShape 2',
    'changeFontSize 14',
    'changeFontSize 16',
    'changeImagePosition 2',
  ]);
});

test('an open panel and its list show what an undo has changed', async () => {
  core.select({ topics: 1 });
  await click('icon_topic_shapes');
  await click('topic_ln_width');
  Object.assign(core.values, { ts: '6', lineWidth: '4' });
  ui.onBackendEvent('onChangedHistory', { canUndo: false, canRedo: true });
  expect(marked('topic_shapes_panel')).toEqual(['Hexagon']);
  expect(marked('lines_width_panel')).toEqual(['3.00']);
  expect([byId('undo').ariaDisabled, byId('redo').ariaDisabled]).toEqual(['true', 'false']);
});

test('a shared list serves the row that opened it', async () => {
  core.select({ relationships: 1 });
  await click('icon_relationship_shapes');
  await click('relationship_ln_width');
  expect(marked('lines_width_panel')).toEqual(['2.25']);
  core.calls.length = 0;
  await click('lines_width_panel', '[aria-label="3.00"]');
  expect(core.calls).toEqual(['changeLineWidth 4']);
  expect(byId('relationship_ln_width').textContent).toBe('Width3.00');
  expect(openPanels()).toEqual(['relationship_shapes_panel']);

  await click('relationship_ln_end_style');
  await click('relationship_end_style_panel', '[aria-label=Arrow]');
  expect(core.calls.at(-1)).toBe('changeRelationshipRef2PointShape 5');
});

test('a screen reader tells the values that a panel shows as pictures', async () => {
  core.select({ relationships: 1 });
  await click('icon_relationship_shapes');
  await click('relationship_ln_pattern');
  await click('lines_pattern_panel', '[aria-label="Dot Pen"]');
  const row = page.getByRole('button', { name: 'Pattern' });
  await expect.element(row).toHaveAccessibleDescription('Dot Pen');
});

test('a panel without anything to act on stays closed', async () => {
  core.select({ boundaries: 1 });
  byId('icon_font').hidden = false;
  await click('icon_font');
  expect(openPanels()).toEqual([]);
});

test('the font panel shows the current font and sends each change', async () => {
  core.select({ topics: 1 });
  await click('icon_font');
  expect((byId('combobox_font_size') as HTMLSelectElement).value).toBe('14');
  expect((byId('font_clear_formatting') as HTMLButtonElement).disabled).toBe(true);
  core.calls.length = 0;
  await click('font_bold');
  await click('font_bold');
  await userEvent.selectOptions(byId('combobox_font_name'), 'Verdana');
  expect(core.calls).toEqual(['changeFontBold true', 'changeFontBold false', 'changeFontName Verdana']);
  await click('font_clear_formatting');
  expect(core.calls.at(-1)).toBe('clearTextFormating');
  expect(openPanels()).toEqual([]);
});

test('from a size that is not in the list, an arrow key goes to the next larger one', async () => {
  core.values.size = '13';
  core.select({ topics: 1 });
  await click('icon_font');
  byId('combobox_font_size').focus();
  await userEvent.keyboard('{ArrowDown}');
  expect(core.calls.at(-1)).toBe('changeFontSize 14');
});

test('after a list of sizes was opened by mouse, letters mean the map and choose no other one', async () => {
  core.select({ topics: 1 });
  await click('icon_font');
  const sizes = byId('combobox_font_size') as HTMLSelectElement;
  await userEvent.click(sizes);
  await userEvent.selectOptions(sizes, '24');
  expect(document.activeElement?.id).toBe('hidden-input');
  const onMap = new Promise<string>((tell) => {
    window.addEventListener('keydown', ({ key }) => tell(key), { once: true });
  });
  await userEvent.click(sizes);
  await userEvent.keyboard('{Escape}1');
  expect(await onMap).toBe('1');
  expect(sizes.value).toBe('24');
});

test("the theme panel follows the map's own style, whatever was chosen here before", async () => {
  const choose = async (name: string) => {
    await click('icon_themes');
    await click('theme_panel_container', `[role=radio]:has([alt="${name}"])`);
  };
  core.calls.length = 0;
  await choose('Style 3');
  expect(core.calls.at(-1)).toBe('changeMapStyle 2');
  expect(openPanels()).toEqual([]);
  // The change was undone: the same style can be chosen again.
  core.calls.length = 0;
  await choose('Style 3');
  expect(core.calls.at(-1)).toBe('changeMapStyle 2');
  core.calls.length = 0;
  await choose('Style 28');
  expect(core.calls).toEqual(['machinaQuit']);
});

test('a panel works by keyboard, and the map gets only the keys that the panel has no use for', async () => {
  const onMap: string[] = [];
  const listen = ({ key }: KeyboardEvent) => onMap.push(key);
  window.addEventListener('keydown', listen);
  core.select({ topics: 1 });
  await click('icon_topic_shapes');
  core.calls.length = 0;
  await userEvent.keyboard('{ArrowDown}{ArrowRight}{Enter}');
  expect(core.calls).toEqual(['changeTopicShape 6']);
  await userEvent.keyboard('{Escape}');
  expect(openPanels()).toEqual([]);
  expect(document.activeElement?.id).toBe('hidden-input');

  await click('icon_submenu_topic');
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(core.calls.at(-1)).toBe('addTopic');
  expect(onMap).toEqual([]);
  await click('icon_font');
  await userEvent.keyboard('x');
  expect(onMap).toEqual(['x']);
  window.removeEventListener('keydown', listen);
});

test('F6 leads from the map to the tools and Escape back; Tab stays on the map, which sees it unprevented', async () => {
  let seen: boolean | undefined;
  window.addEventListener(
    'keydown',
    (event) => {
      seen = event.defaultPrevented;
    },
    { once: true },
  );
  byId('hidden-input').focus();
  await userEvent.keyboard('{Tab}');
  expect(seen).toBe(false);
  expect(document.activeElement?.id).toBe('hidden-input');
  await userEvent.keyboard('{F6}{ArrowDown}{Enter}');
  expect(core.calls.at(-1)).toBe('addFloating');
  await userEvent.keyboard('{Escape}');
  expect(document.activeElement?.id).toBe('hidden-input');
});

test('Alt with the left or right arrow takes the browser to another page, also from a panel and its button', async () => {
  core.select({ topics: 1 });
  await click('icon_topic_shapes');
  const arrow = { key: 'ArrowLeft', altKey: true, bubbles: true, cancelable: true };
  const isLeftToBrowser = (target: Element) => target.dispatchEvent(new KeyboardEvent('keydown', arrow));
  expect([document.body, byId('icon_topic_shapes')].map(isLeftToBrowser)).toEqual([true, true]);
});
